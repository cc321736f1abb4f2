/*
 * Draws a customer's contacts as cards with fields into a host element. The caller's form object
 * is the shared state: adding, removing and choosing the main contact change it in place and then
 * draw the whole editor again, so the caller finds the result in its own form and gets no
 * callback. The error check is a separate function without state. Its keys are the ids of the
 * fields that the cards render, so both sides must build those ids alike.
 */
import './contacts-editor.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { repeat } from 'lit-html/directives/repeat.js'
import { mailFault } from '../../shared/rules/values/text.ts'
import { announce } from '../../shared/ui/layers/announce.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { type FieldOptions, field, typedInto } from '../../shared/ui/sheet/edit-sheet.ts'
import { type Contact, type ContactsForm, isUnnamed, mainOf, newContact } from './contact-list.ts'

/** The people of a company, or those who booked for a person, as cards. Edits the caller's form in place. */
export function mount(host: HTMLElement, form: ContactsForm, isCompany: boolean): void {
  // Rendering into the same host updates what is there instead of replacing it, so handlers may
  // call this as often as they like.
  const draw = () => render(editor({ form, isCompany, draw }), host)
  draw()
}

interface Editor {
  form: ContactsForm
  isCompany: boolean
  draw: () => void
}

const nameId = ({ id }: Contact) => `ce-name-${id}`

/** For the form's check: a message for each contact that nobody could call by name, or write to. */
export function contactErrors(
  contacts: readonly Contact[],
  stored: readonly { id: string; email: string | null }[] = [],
): Record<string, string> {
  // Each contact yields both keys, with '' under the name's key when nothing is wrong there.
  // Whoever reads the result has to look at the messages, not at the number of keys.
  return Object.fromEntries(
    contacts.flatMap((contact) => {
      // A contact added in this form has no stored counterpart; its mail is then checked without
      // an earlier address.
      const before = stored.find(({ id }) => id === contact.id)
      return [
        [nameId(contact), isUnnamed(contact) ? 'Name each contact (or remove it).' : ''],
        [`ce-email-${contact.id}`, mailFault(contact.email, before?.email)],
      ]
    }),
  )
}

function editor(options: Editor): TemplateResult {
  const { form, isCompany, draw } = options
  const { contacts } = form
  const add = () => {
    const contact = newContact()
    contacts.push(contact)
    draw()
    // The field exists only once the new card is drawn, so the focus has to come after `draw()`.
    document.getElementById(nameId(contact))?.focus()
  }
  // Cards are keyed by the contact's id: removing one from the middle takes away its own elements,
  // and the fields of the others keep their content and focus.
  return html`<div class="stack-3 ce">
    ${
      contacts.length
        ? repeat(
            contacts,
            ({ id }) => id,
            (contact) => card(contact, options),
          )
        : html`<p class="fld-help">No contacts yet. Texts and emails go to the ${isCompany ? "company's" : "customer's"} own phone and email.</p>`
    }
    <button type="button" class="btn ce-add" @click=${add}>${icon('plus', 'sm')} Add contact</button>
  </div>`
}

function card(contact: Contact, { form, isCompany, draw }: Editor): TemplateResult {
  const { contacts, mainId } = form
  const text = (key: 'name' | 'role' | 'phone' | 'email', options: Omit<FieldOptions, 'id'>) =>
    field({
      ...typedInto(contact, 'ce')(key),
      ...options,
      id: `ce-${key}-${contact.id}`,
      attrs: { autocomplete: 'off', ...options.attrs },
    })
  const name = contact.name.trim()
  const remove = (event: Event) => {
    // Looked up before the redraw, because the pressed button leaves the page together with its
    // card and would no longer find the list. If the main contact goes, `mainId` stays as it was
    // and `mainOf` falls back to the first card.
    const list = (event.currentTarget as Element).closest('.ce')
    contacts.splice(contacts.indexOf(contact), 1)
    draw()
    list?.querySelector<HTMLElement>('.ce-add')?.focus()
    announce(`${name || 'Contact'} removed`)
  }
  const choose = () => {
    form.mainId = contact.id
    draw()
  }
  // `live` compares with what the page really shows. A click has already changed the radio or
  // checkbox by itself, and a comparison with the last drawn value could miss that.
  return html`<div class="ce-card" role="group" aria-label=${contact.name.trim() || 'New contact'}>
    <div class="es-grid2">
      ${text('name', { label: 'Name', attrs: { maxlength: 100, autocapitalize: 'words' } })}
      ${text('role', { label: 'Role', optional: true, attrs: { maxlength: 60, placeholder: 'e.g. Fleet manager' } })}
      ${text('phone', { label: 'Phone', type: 'tel', attrs: { maxlength: 30 } })}
      ${text('email', { label: 'Email', type: 'email', attrs: { maxlength: 254 } })}
    </div>
    <div class="ce-choices">
      ${
        isCompany
          ? html`<label>
              <input type="radio" name="ce-main" .checked=${live(contact === mainOf(contacts, mainId))} @change=${choose} />
              Main contact
            </label>`
          : nothing
      }
      <label>
        <input
          type="checkbox"
          .checked=${live(contact.no_texts)}
          @change=${({ target }: Event) => {
            contact.no_texts = (target as HTMLInputElement).checked
          }}
        />
        No texts (email only)
      </label>
      <button
        type="button"
        class="btn btn-danger-text"
        aria-label=${name ? `Remove ${name}` : 'Remove contact'}
        @click=${remove}
      >
        Remove
      </button>
    </div>
  </div>`
}
