import './sign-in.css'
import { html, render } from 'lit-html'
import { type Db, forgetSession } from '../platform/client.ts'
import { logOut } from '../platform/page-person.ts'
import { within } from '../platform/within.ts'
import { inBackground } from '../ui/layers/on-demand.ts'
import { giveUpTyped } from '../ui/layers/typed.ts'
import { logo } from '../ui/page/logo.ts'

const LIMIT_MS = 4000

const push = inBackground(() => import('../platform/push.ts'))

/** Always ends on the sign-in page, signed out on this device, also when the server cannot be told. */
export async function signOut(db: Db, host: HTMLElement): Promise<void> {
  render(
    html`<section class="si-card">
      ${logo()}
      <p class="loading" role="status">Signing you out…</p>
    </section>`,
    host,
  )
  host.hidden = false
  logOut()
  await within(LIMIT_MS, () => tellServer(db))
  forgetSession()
  giveUpTyped()
  location.replace('/app/')
}

async function tellServer(db: Db): Promise<void> {
  // The device can only be taken off the list of notifications while there is a session.
  await (await push())?.signOut().catch(() => undefined)
  await db.auth.signOut({ scope: 'local' })
}
