/*
 * Draws the tag part of the event form and turns typing, key presses and taps into changes of the
 * form's tags. The text being typed lives in form.tagDraft until Enter, a comma or leaving the
 * field turns it into tags through addTypedTags, which also empties the draft. Handlers change the
 * form first and then call refresh, because the drawing reads both the chips and the input's value
 * from it.
 */
import { html, type TemplateResult } from 'lit-html'
import { removes } from '../ui/lists/removes.ts'
import { icon } from '../ui/page/icons.ts'
import { addTypedTags } from './form-edits.ts'
import type { FormView } from './form-view.ts'

/** Long enough for the tap that left the field to meet its target before a new tag moves everything down. */
const TAP_MS = 150

/** Free labels: typed into a field, shown as chips that a tap removes. */
export function tagFields({ form, disabled, refresh }: FormView): TemplateResult {
  // A disabled form gets plain chips without input or buttons, so no handler below is attached.
  if (disabled) {
    return html`<div class="fld">
      <span class="fld-label">Tags</span>
      <div class="flow">${form.tags.length ? form.tags.map((tag) => html`<span class="chip">${tag}</span>`) : 'None'}</div>
    </div>`
  }
  const addTyped = () => {
    // Leaving the field after Enter runs this again with an empty draft; nothing is left to add,
    // so nothing is redrawn.
    if (!form.tagDraft) return
    addTypedTags(form)
    refresh()
  }
  const onKey = (event: KeyboardEvent) => {
    if (event.key === 'Enter') {
      // Keeps the browser from also doing what Enter does by default in a field, such as
      // submitting a form.
      event.preventDefault()
      addTyped()
    } else if (event.key === 'Backspace' && !form.tagDraft) {
      // Backspace in an empty field takes off the last tag; with no tags, slice gives an empty
      // list again.
      form.tags = form.tags.slice(0, -1)
      refresh()
    }
  }
  const onInput = (event: Event) => {
    form.tagDraft = (event.currentTarget as HTMLInputElement).value
    // The whole draft is split, so pasting "red,blue" hands over both words at once and not just
    // the part before the comma.
    if (form.tagDraft.includes(',')) addTypedTags(form)
    refresh()
  }
  const remove = (tag: string) => {
    form.tags = form.tags.filter((other) => other !== tag)
    // The tapped chip disappears with the redraw, so focus goes to the input.
    refresh('ev-tags')
  }
  return html`<div class="fld">
    <label for="ev-tags">Tags<span class="es-opt"> (optional)</span></label>
    <div class="flow" id="ev-tag-list" ?hidden=${!form.tags.length}>
      ${form.tags.map(
        (
          tag,
        ) => html`<button type="button" class="chip" aria-label="Remove tag ${tag}" @click=${removes(`Tag ${tag}`, () => remove(tag))}>
          ${tag}${icon('x', 'sm')}
        </button>`,
      )}
    </div>
    <input
      id="ev-tags"
      autocomplete="off"
      enterkeyhint="done"
      aria-describedby="ev-tags-help"
      .value=${form.tagDraft}
      @input=${onInput}
      @keydown=${onKey}
      @blur=${() => setTimeout(addTyped, TAP_MS)}
    />
    <p class="fld-help" id="ev-tags-help">Press Enter or a comma to add a tag.</p>
  </div>`
}
