import './notice.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { type IconName, icon } from '../page/icons.ts'

interface Action {
  label: string
  onPress: (event: Event) => unknown
}

export interface NoticeOptions {
  tone?: 'info' | 'warn' | 'danger' | 'ok'
  icon?: IconName
  text: unknown
  action?: Action
  /** Where there are several. */
  actions?: Action[]
  /** Its presence makes the button that takes the notice away. */
  onClose?: () => void
}

const ICONS = { info: 'info', warn: 'warn', danger: 'warn', ok: 'check' } as const

/** Something about the page that people should know, and what they can do about it. */
export function noticeBar(options: NoticeOptions): TemplateResult {
  const { tone = 'info', icon: name = ICONS[tone], text, action, actions = action ? [action] : [], onClose } = options
  return html`<div class="notice notice-${tone}">
    ${icon(name)}
    <div>
      <p>${text}</p>
      ${actions.map(({ label, onPress }) => html`<button type="button" class="btn" @click=${onPress}>${label}</button>`)}
    </div>
    ${
      onClose
        ? html`<button type="button" class="btn btn-icon" aria-label="Close notice" @click=${onClose}>${icon('x')}</button>`
        : nothing
    }
  </div>`
}

/** Says in its element that the device is offline, for as long as it is. */
export function mountOfflineNotice(host: HTMLElement): void {
  const draw = () =>
    render(
      navigator.onLine
        ? nothing
        : noticeBar({ tone: 'warn', text: 'You are offline. What you see may be out of date.' }),
      host,
    )
  // Readers follow only a live region that stood there before its text.
  host.role = 'status'
  for (const change of ['online', 'offline']) window.addEventListener(change, draw)
  draw()
}
