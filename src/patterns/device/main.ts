/*
 * Draws a small page around the device functions: a push card, a total, a theme switch, a sign-out
 * button and a log. The page is rendered first, because the push card and the log are looked up in
 * it. What push reports, from being ready to an opened conversation, ends as a line in the log.
 */
import '../../shared/ui/page/theme.css'
import { html, render } from 'lit-html'
import * as TovrenaMoney from '../../shared/business/money.ts'
import { connect } from '../../shared/platform/client.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import * as TovrenaNative from '../../shared/platform/native.ts'
import '../../shared/platform/pwa.ts'
import * as TovrenaPush from '../../shared/platform/push.ts'
import * as TovrenaTheme from '../../shared/ui/page/theme.ts'

/** For developers and journeys: what a page does with the device it runs on, without an app around it. */

Object.assign(window, { TovrenaNative, TovrenaTheme })

/**
 * Adds to the log and keeps the earlier lines. It looks the element up at each call, so it works
 * only once the page is rendered.
 */
const say = (text: string) => {
  document.getElementById('log')!.textContent += `${text}\n`
}

render(
  html`<div style="display: grid; gap: var(--s4); max-width: 480px; margin: 0 auto; padding: var(--s5)">
    <div id="push-card"></div>
    <div class="card" style="display: flex; align-items: center; justify-content: space-between">
      <span>Total ${TovrenaMoney.fmt(1234.5)}</span>${TovrenaMoney.button()}
    </div>
    <button type="button" class="btn" @click=${TovrenaTheme.toggle}>Switch theme</button>
    <button type="button" class="btn" @click=${async () => say(await TovrenaPush.signOut().then(() => 'signed out'))}>Sign out</button>
    <pre id="log" role="log"></pre>
  </div>`,
  document.getElementById('device')!,
)

// Fills an element that the render above has just created.
TovrenaPush.renderCard(document.getElementById('push-card')!)
// Not awaited; `ready` appears in the log when it is done.
void TovrenaPush.init({
  db: connect(APP_CONFIG.businessId),
  app: 'admin',
  onOpen: (thread) => say(`conversation ${thread}`),
  onOpenItem: ({ entity, id }) => say(`${entity} ${id}`),
}).then(() => say('ready'))
