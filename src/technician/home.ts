import './home.css'
import { html, render } from 'lit-html'
import type { Db } from '../shared/platform/client.ts'
import { APP_CONFIG, ownSettings } from '../shared/platform/config.ts'
import { signOut } from '../shared/sign-in/sign-out.ts'
import * as TovrenaBusinessSwitch from '../shared/ui/business-switch.ts'
import { icon } from '../shared/ui/icons.ts'
import { seal } from '../shared/ui/seal.ts'

interface Person {
  first_name: string
  last_name: string
  role: string
}

/** Where the team arrives: their business and themselves. The day's jobs are still to come. */
export function showHome(db: Db, { first_name, last_name, role }: Person): void {
  const host = document.getElementById('app')!
  const own = ownSettings()
  const leave = () => {
    host.hidden = true
    void signOut(db, document.getElementById('login-screen')!)
  }
  render(
    html`<header class="home-head">
        ${seal(own?.name, own?.logo_url)}
        <h1>${own?.name}</h1>
      </header>
      <section class="card home-card">
        <div class="home-who">
          <p class="row-title">${`${first_name} ${last_name}`.trim()}</p>
          <p class="row-sub">${role}</p>
        </div>
        <div id="home-bizswitch" hidden></div>
      </section>
      <section class="card empty">
        ${icon('calcheck')}<strong>You are signed in</strong>
        <p>Your jobs of the day will appear here with the next version of the app.</p>
      </section>
      <button type="button" class="btn btn-block" @click=${leave}>${icon('out')}Log out</button>`,
    host,
  )
  host.hidden = false
  const slot = document.getElementById('home-bizswitch')
  void TovrenaBusinessSwitch.mount(slot, { db, currentId: APP_CONFIG.businessId })
}
