import { html } from 'lit-html'
import { APP_CONFIG } from '../platform/config.ts'
import { type CardForm, mountCardForm, ready } from '../platform/square-web.ts'
import { formatMoney } from '../rules/values/locale.ts'
import { noticeBar } from '../ui/layers/notice.ts'
import { begin, openFor } from './attempts.ts'
import { type Charged, chargeCard, lookForCharge } from './card-charge.ts'
import { type Collecting, OpenCharge, type PanelForm } from './collecting.ts'
import type { MoneyError } from './write.ts'

/** Why there is no card form. */
interface Reasons {
  notConnected: string
  notLoaded: string
}

/** For so long the server may say that it still waits, before the person decides. */
const UNDECIDED_MS = 60_000

/** Charges a card through the business's own account. */
export function cardPanel(collecting: Collecting, { notConnected, notLoaded }: Reasons): PanelForm {
  // Made once, because the card form empties itself when its box is drawn again.
  const box = document.createElement('div')
  box.className = 'rp-card'
  let card: CardForm | null = null
  let undecidedSince = 0

  async function mount(): Promise<void> {
    if (!ready(APP_CONFIG.settings)) return
    const mounted = mountCardForm(box)
    card = mounted
    collecting.redraw()
    try {
      await mounted.ready
    } catch (error) {
      console.warn('[Square] Card init failed:', error)
      if (card !== mounted) return
      card = null
      collecting.redraw()
    }
  }

  function took(id: string, { amount, reference }: Charged): string {
    collecting.took?.({ id, amount, reference, method: 'Square' })
    return `Charged ${formatMoney(amount)} with Square.`
  }

  /** An answer may still come; without one the next press repeats the charge. */
  function watch(id: string): void {
    void lookForCharge(collecting.jobId, id).then((found) => found && collecting.finish(took(id, found)))
  }

  return {
    get submitLabel() {
      return card && 'Charge with Square'
    },
    draw() {
      if (!ready(APP_CONFIG.settings)) return noticeBar({ text: notConnected })
      if (card) return html`${box}`
      return noticeBar({ tone: 'warn', text: notLoaded, action: { label: 'Try again', onPress: mount } })
    },
    shown() {
      const open = openFor(collecting.jobId)
      if (open && !open.unrecorded) watch(open.id)
      return mount()
    },
    left() {
      card?.destroy()
      card = null
    },
    async submit() {
      const { jobId, past, added = 0 } = collecting
      const cents = Number(collecting.cents)
      const token = await card!.token()
      await collecting.checkAmounts()
      const attempt = begin(jobId, cents, past)
      if ('ask' in attempt) throw new OpenCharge(attempt.ask)
      const { id } = attempt
      try {
        const charged = await chargeCard(jobId, { id, token, cents, added, receipt: collecting.receipt?.() })
        if (charged.recorded) return took(id, charged)
        collecting.resume({ id, jobId, cents, at: Date.now(), unrecorded: charged.reference || 'in Square' })
        return null
      } catch (error) {
        const { answered, status } = error as MoneyError
        if (answered) throw error
        watch(id)
        if (status !== 409) undecidedSince = 0
        else undecidedSince ||= Date.now()
        const open = openFor(jobId)
        if (open && undecidedSince && Date.now() - undecidedSince > UNDECIDED_MS) throw new OpenCharge(open)
        throw error
      }
    },
  }
}
