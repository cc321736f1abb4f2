/*
 * Makes a new gift card or edits the plain fields of an existing one, in the same sheet. Fields
 * write into one form object, errorsOf checks it, and columnsOf turns it into what is stored. An
 * edit writes through RecordForm's columns; a new card is inserted, the list is read again, and
 * only then does closing the sheet lead to the offer to send it.
 */
import { newId } from '../../../shared/rules/values/new-id.ts'
import './gift-cards.css'
import { html, type TemplateResult } from 'lit-html'
import { BUSINESS_ID, db } from '../../../shared/business/backend.ts'
import { chosenCustomer, customerSearch } from '../../../shared/business/customer-search.ts'
import { customerName } from '../../../shared/business/customers.ts'
import { myEmployee } from '../../../shared/business/person.ts'
import { RecordForm } from '../../../shared/business/record-form.ts'
import { employeeFullName } from '../../../shared/business/records/employee.ts'
import { awaitMove, moving } from '../../../shared/money/money-sheet.ts'
import { insert } from '../../../shared/money/write.ts'
import { writeChanges } from '../../../shared/platform/rows.ts'
import { THEMES } from '../../../shared/rules/money/gift.ts'
import * as TovrenaTZ from '../../../shared/rules/time/tz.ts'
import { moneyField } from '../../../shared/ui/fields/amount-fields.ts'
import { datePicker } from '../../../shared/ui/fields/date-time-fields.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { cards, findCard, type GiftCard } from './cards.ts'
import { columnsOf, errorsOf, formOf, type GiftCardForm } from './form-state.ts'
import { giftPicture } from './picture.ts'
import { openSend } from './send.ts'

/** Of the cards that are being made, none is made twice. */
const NEW = 'new gift card'

/** A new card, which costs its customer nothing, or the plain fields of one that is there. */
export function openGiftCardForm(card?: GiftCard): void {
  // A new card has its id from the moment the sheet opens, so saving again after a lost answer
  // names the same row and not a second one.
  const id = card?.id ?? newId()
  // The columns under together all come from the one chosen customer; mixing them from two
  // versions could leave a card with one person's id and another's email. A new card has no stored
  // row, so it gives nothing to find or read.
  const edit = new RecordForm({
    find: () => card && findCard(id),
    form: formOf,
    columns: columnsOf,
    together: [['customer_id', 'recipient_name', 'recipient_email']],
    read: card && cards.readAgain,
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  let query = ''
  // Set only at the end of create. Closing the sheet without a finished card, or after an edit,
  // offers nothing to send.
  let isCreated = false
  // Assigns into the form and never replaces it, because the fields, the check and create hold on
  // to this same object. It also redraws, for choices that change what is shown; typing a name or
  // an amount doesn't need that.
  const change = (changes: Partial<GiftCardForm>) => {
    Object.assign(form, changes)
    sheet.redraw()
  }
  const sheet = TovrenaEditSheet.open({
    title: card ? 'Edit eGift Card' : 'New eGift Card',
    saveLabel: card ? 'Save' : 'Create eGift Card',
    className: 'gc-sheet',
    body: () => html`
      ${card ? '' : html`<p class="fld-help">Use this to give a card without charging. To sell a card, add it as a product in Products & Services.</p>`} ${customerField()}
      ${TovrenaEditSheet.field({
        id: 'gc-name',
        label: 'Name',
        value: form.name,
        attrs: { maxlength: 80, autocomplete: 'off' },
        onInput: (name) => {
          form.name = name
        },
      })}
      ${moneyField({
        id: 'gc-amount',
        label: 'Amount',
        cents: form.cents,
        disabled: Boolean(card),
        onInput: (cents) => {
          form.cents = cents
        },
      })}
      ${designs(form.theme, (theme) => change({ theme }))} ${expiration()}
    `,
    // The day is asked for at each check, so a sheet that stays open past midnight is judged by
    // the new one.
    validate: () => errorsOf(form, TovrenaTZ.businessDay()),
    isDirty: () => edit.isDirty,
    onSave: card ? save : moving(NEW, create),
    // A question that comes before the sheet has gone loses the focus to what is behind it.
    onClose: () => {
      edit.close()
      // Also for whoever gives up after a lost answer.
      void cards.readAgain()
      if (isCreated) void offerToSend(id, form.customer ? customerName(form.customer) : '')
    },
  })

  // Uses the same key as the moving call above, which ties this sheet to a creation that is still
  // under way. An edit moves no money and needs neither.
  if (!card) awaitMove(NEW, sheet)

  // A chosen customer takes the place of the search, and removing them brings it back.
  function customerField(): TemplateResult {
    if (form.customer) return chosenCustomer(form.customer, () => change({ customer: null }))
    return customerSearch({
      id: 'gc-customer',
      query,
      optional: form.isOnline,
      onQuery: (typed) => {
        query = typed
        sheet.redraw()
      },
      // The query is emptied as well, or removing the customer later would bring back the old
      // search.
      onChoose: (customer) => {
        query = ''
        change({ customer })
      },
    })
  }

  function expiration(): TemplateResult {
    // columnsOf leaves the expiration of such a card alone, so a picker here would have no effect.
    if (form.isOnline) return html`<p class="fld-help">Cards sold online never expire.</p>`
    const picker = datePicker({ id: 'gc-expires', value: form.expires, onPick: (expires) => change({ expires }) })
    return labelled({ id: 'gc-expires', label: 'Expiration', optional: true }, picker)
  }

  async function save(): Promise<void> {
    // Asking for the id back makes the update answer with the rows it reached; otherwise one that
    // matched no row would look like a success.
    await writeChanges(edit.columns(), (changed) => db.from('gift_cards').update(changed).eq('id', id).select('id'))
    showToast('eGift card saved.', 'success')
  }

  async function create(): Promise<void> {
    const me = myEmployee()
    // The amount is added only here, from cents: 5000 is stored as 50. columnsOf doesn't contain
    // it, so an edit can't change it, in line with the disabled field.
    const row = {
      ...columnsOf(form),
      id,
      business_id: BUSINESS_ID,
      initial_amount: Number(form.cents) / 100,
      created_by: me && employeeFullName(me),
    }
    await insert(db.from('gift_cards').insert(row))
    // Awaited, because offerToSend looks the new card up in this list as soon as the sheet closes.
    await cards.readAgain()
    isCreated = true
  }
}

async function offerToSend(id: string, name: string): Promise<void> {
  const card = findCard(id)
  // The card is stored even if the list doesn't have it yet, so this still reports success; there
  // is just nothing to open for sending.
  if (!card) return showToast('eGift card created. Reload to see it.', 'success')
  const wantsTo = await TovrenaEditSheet.confirm({
    title: 'eGift card created.',
    message: `Send it to ${name} now?`,
    confirmLabel: 'Send now',
    cancelLabel: 'Later',
  })
  if (wantsTo) openSend(card)
}

/**
 * The pictures get only a theme, so they show the design without this card's name, amount or code.
 */
function designs(theme: string, onPick: (theme: string) => void): TemplateResult {
  return html`<div class="fld">
    <span class="fld-label">Design</span>
    ${segmented({
      label: 'Design',
      className: 'gc-designs',
      value: theme,
      segments: THEMES.map(({ key, label }) => ({ value: key, label, picture: giftPicture({ theme: key }) })),
      onPick,
    })}
  </div>`
}
