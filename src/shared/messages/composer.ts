/*
 * Draws the message form from its options and keeps no state of its own: text, photo and the
 * sending flag belong to the caller, which hears of changes through the callbacks and has to draw
 * again. Photos come through two hidden file inputs, which the camera button's menu clicks. The
 * box is found by its id when it gets the focus back, so that id must be unique on the page.
 */
import './composer.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import { toggleMenu } from '../ui/layers/menu.ts'
import { removes } from '../ui/lists/removes.ts'
import { icon } from '../ui/page/icons.ts'

export interface ComposerOptions {
  id: string
  /**
   * Has to hold what onText last reported: `live` compares it with what really stands in the box,
   * so an older text would overwrite what was just typed.
   */
  text: string
  /** The most characters that can be typed. */
  limit: number
  /** Says below the box how long the text is, or where it goes. */
  line: unknown
  /** What will go out with the text. */
  photo?: { url: string; note?: string } | null
  isSending: boolean
  onText: (text: string) => void
  onPhoto: (file: File) => void
  onRemovePhoto: () => void
  onSend: () => void
}

/** Where people write a message, with a photo if they like. */
export function composer(options: ComposerOptions): TemplateResult {
  const { id, text, limit, line, photo, isSending, onSend } = options
  const send = () => {
    // The button stays enabled while a message goes out and is only marked busy, so this line is
    // what stops a second press.
    if (isSending) return
    onSend()
    // People write on, and an empty box leaves the button without use.
    document.getElementById(id)?.focus()
  }
  // Outside of sending, Send is disabled for a text of nothing but spaces without a photo; a photo
  // alone can go out.
  return html`<div class="cm">
    ${photo ? attached(photo, options) : nothing}
    <textarea
      class="control cm-text"
      id=${id}
      rows="2"
      maxlength=${limit}
      aria-label="Message"
      aria-describedby="${id}-line"
      placeholder="Write your message here"
      .value=${live(text)}
      @input=${({ target }: Event) => options.onText((target as HTMLTextAreaElement).value)}
    ></textarea>
    <div class="flow line cm-foot">
      <button
        type="button"
        class="btn btn-icon"
        aria-label="Add photo"
        aria-haspopup="menu"
        aria-expanded="false"
        @click=${choosePhoto}
      >
        ${icon('camera')}
      </button>
      ${picker('cm-camera', options)}${picker('cm-library', options)}
      <p class="muted small cm-line" id="${id}-line">${line}</p>
      <button
        type="button"
        class="btn btn-primary"
        aria-busy=${isSending ? 'true' : nothing}
        ?disabled=${!isSending && !text.trim() && !photo}
        @click=${send}
      >
        ${icon('send', 'sm')}Send
      </button>
    </div>
  </div>`
}

function attached({ url, note }: NonNullable<ComposerOptions['photo']>, { id, onRemovePhoto }: ComposerOptions) {
  const remove = () => {
    onRemovePhoto()
    // The pressed button goes away with the photo, and the keyboard focus would be lost with it.
    document.getElementById(id)?.focus()
  }
  return html`<div class="line muted small cm-photo">
    <img src=${url} alt="Photo to send" />
    <button type="button" class="btn btn-icon" aria-label="Remove photo" @click=${removes('Photo', remove)}>${icon('x')}</button>
    ${note ? html`<p>${note}</p>` : nothing}
  </div>`
}

function picker(name: 'cm-camera' | 'cm-library', { onPhoto }: ComposerOptions): TemplateResult {
  const take = (event: Event) => {
    const input = event.currentTarget as HTMLInputElement
    // Taken before the input is cleared, since clearing empties its list of files.
    const file = input.files?.[0]
    // So that the same file can be chosen again.
    input.value = ''
    if (file) onPhoto(file)
  }
  return html`<input
    type="file"
    class=${name}
    hidden
    accept="image/*"
    capture=${name === 'cm-camera' ? 'environment' : nothing}
    @change=${take}
  />`
}

function choosePhoto(event: Event): void {
  const button = event.currentTarget as HTMLElement
  // Looks beside the button, not in the whole page: both inputs must stay in the same parent and
  // keep these class names, or the click throws.
  const choose = (name: string) => () => button.parentElement!.querySelector<HTMLInputElement>(`.${name}`)!.click()
  toggleMenu(button, [
    { label: 'Take photo', icon: 'camera', onPick: choose('cm-camera') },
    { label: 'Photo library', icon: 'image', onPick: choose('cm-library') },
  ])
}
