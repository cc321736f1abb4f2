/*
 * Registers the Square card panel and runs its charge. Showing the panel mounts the card form and
 * looks for a charge left open earlier; submitting turns the card into a token, checks the
 * amounts, begins an attempt and charges under that attempt's id. When no clear answer comes, the
 * attempt is watched, and after a minute of waiting the person is asked to decide.
 */
import { html } from 'lit-html'
import { begin, openFor } from '../../shared/money/attempts.ts'
import { chargeCard, lookForCharge } from '../../shared/money/card-charge.ts'
import type { MoneyError } from '../../shared/money/write.ts'
import { APP_CONFIG } from '../../shared/platform/config.ts'
import { type CardForm, mountCardForm, ready } from '../../shared/platform/square-web.ts'
import { formatMoney } from '../../shared/rules/locale.ts'
import { noticeBar } from '../../shared/ui/notice.ts'
import { type Collecting, OpenCharge, type PanelForm, providePanel } from './panels.ts'

providePanel({ key: 'Square', label: 'Square', icon: 'card', order: 10, open: byCard })

const NOT_CONNECTED =
  "Square isn't connected yet — the Owner can connect it in Preferences → Payments. Cash, Zelle, Check and Other still work."
const NOT_LOADED = 'Unable to load the card form (requires HTTPS). Please try again on the live site.'

/** For so long the server may say that it still waits, before the person decides. */
const UNDECIDED_MS = 60_000

const charged = (amount: number) => `Charged ${formatMoney(amount)} with Square.`

function byCard(collecting: Collecting): PanelForm {
  // Made once, because the card form empties itself when its box is drawn again.
  const box = document.createElement('div')
  box.className = 'rp-card'
  // Null means there is no form to charge with: draw then shows a notice, and submitLabel is null.
  let card: CardForm | null = null
  // The time of the first "still waiting" answer in a row, or 0 when there is none.
  let undecidedSince = 0

  async function mount(): Promise<void> {
    if (!ready(APP_CONFIG.settings)) return
    const mounted = mountCardForm(box)
    // Set before the redraw, since draw puts the box on the page only when there is a card.
    card = mounted
    collecting.redraw()
    try {
      await mounted.ready
    } catch (error) {
      console.warn('[Square] Card init failed:', error)
      // The panel may have been left or mounted again meanwhile; an old failure must not clear a
      // newer form.
      if (card !== mounted) return
      card = null
      collecting.redraw()
    }
  }

  /** An answer may still come; without one the next press repeats the charge. */
  function watch(id: string): void {
    void lookForCharge(collecting.jobId, id).then((found) => found && collecting.finish(charged(found.amount)))
  }

  return {
    get submitLabel() {
      return card && 'Charge with Square'
    },
    draw() {
      if (!ready(APP_CONFIG.settings)) return noticeBar({ text: NOT_CONNECTED })
      if (card) return html`${box}`
      return noticeBar({ tone: 'warn', text: NOT_LOADED, action: { label: 'Try again', onPress: mount } })
    },
    shown() {
      const open = openFor(collecting.jobId)
      // A charge already known to be unrecorded needs no search.
      if (open && !open.unrecorded) watch(open.id)
      return mount()
    },
    left() {
      card?.destroy()
      card = null
    },
    async submit() {
      const { jobId, past } = collecting
      const cents = Number(collecting.cents)
      const token = await card!.token()
      // Comes before begin, so that amounts which fail the check leave no attempt open.
      await collecting.checkAmounts()
      const attempt = begin(jobId, cents, past)
      // An earlier attempt needs a decision first, so nothing is charged now.
      if ('ask' in attempt) throw new OpenCharge(attempt.ask)
      const { id } = attempt
      try {
        const { amount, reference, recorded } = await chargeCard(jobId, { id, token, cents })
        if (recorded) return charged(amount)
        // The money was taken but not recorded, so the attempt is handed on with its reference
        // instead of a success message.
        collecting.resume({ id, jobId, cents, at: Date.now(), unrecorded: reference || 'in Square' })
        return null
      } catch (error) {
        const { answered, status } = error as MoneyError
        // A definite answer settles the matter; below this line the outcome is unknown.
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
