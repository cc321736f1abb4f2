/*
 * Edits the four brand colours and the logo, with a live sample drawn from the unsaved draft. Each
 * colour has a picker and a text input that write the same draft field, so one follows the other.
 * An upload stores the picture at once but puts its link merely in the draft, so the settings row
 * gets it when the pane is saved. The flag uploading is shared by all draws and keeps the file
 * input disabled meanwhile. The pane's stored step then gives the shell its identity anew.
 */
import './branding.css'
import { html, noChange, type TemplateResult } from 'lit-html'
import { keyed } from 'lit-html/directives/keyed.js'
import { styleMap } from 'lit-html/directives/style-map.js'
import { APP_CONFIG } from '../../../shared/platform/config.ts'
import { messageOf } from '../../../shared/platform/rows.ts'
import { BACKEND_URL } from '../../../shared/platform/settings.ts'
import { FIRST_COLOURS, inkOn, isColour } from '../../../shared/rules/settings/brand.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import * as TovrenaShell from '../../../shared/shell/shell.ts'
import { labelled } from '../../../shared/ui/fields/labelled.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { transparentPng } from '../../../shared/ui/pictures/picture.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import { storePicture } from '../../core/public-picture.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'

/**
 * The keys are draft fields and column names at once, so a new entry adds an input, a check and a
 * saved column, and needs a colour in FIRST_COLOURS. The const assertion keeps the keys literal,
 * which Colours is built from.
 */
const COLOURS = [
  { key: 'primary_color', id: 'set-color-primary', label: 'Primary Color' },
  { key: 'secondary_color', id: 'set-color-secondary', label: 'Secondary Color' },
  { key: 'accent_color', id: 'set-color-accent', label: 'Accent Color' },
  { key: 'background_color', id: 'set-color-bg', label: 'Background Color' },
] as const

type Colours = Record<(typeof COLOURS)[number]['key'], string>
type BrandingDraft = Colours & { logo_url: string }

/** What customers and the team know the business by. */
export const brandingPane: Pane<BrandingDraft> = {
  saveLabel: 'Save & Apply Branding',
  // A colour that is null or empty in the row starts as the one in FIRST_COLOURS, so saving an
  // untouched pane writes that colour down.
  read: (row) => ({
    ...(Object.fromEntries(COLOURS.map(({ key }) => [key, row[key] || FIRST_COLOURS[key]])) as Colours),
    logo_url: row.logo_url ?? '',
  }),
  // The problem is filed under the text input, such as set-color-bg-hex, because that is where an
  // unfinished colour can be typed.
  check: (draft) =>
    Object.fromEntries(
      COLOURS.map(({ key, id }) => [
        `${id}-hex`,
        isColour(draft[key]) ? '' : 'Pick a color, or enter one like #FFAA00.',
      ]),
    ),
  // A blank link is stored as null, which read turns back into an empty text.
  columns: (draft) => ({ ...draft, logo_url: draft.logo_url.trim() || null }),
  stored() {
    TovrenaShell.setIdentity(shellIdentity())
    return 'Saved & applied ✓'
  },
  draw,
}

function draw(form: Form<BrandingDraft>): TemplateResult {
  return html`${card(
    { title: 'Colors' },
    html`<div class="brand-colours">${COLOURS.map((colour) => colourField(form, colour))}</div>`,
  )}
  ${card({ title: 'Logo' }, logoFields(form))} ${card({ title: 'Live Preview' }, sample(form.draft))}`
}

function colourField({ draft, set }: Form<BrandingDraft>, { key, id, label }: (typeof COLOURS)[number]) {
  // The text input keeps what was typed, while the picker gets it in lower case: #FFAA00 becomes
  // #ffaa00 there.
  const text = draft[key]
  // Serves both inputs; currentTarget is the one that was used.
  const pick = (event: Event) => set({ [key]: (event.currentTarget as HTMLInputElement).value })
  // While a colour is being typed, the picker stays at the last whole one.
  const whole = isColour(text) ? text.toLowerCase() : noChange
  // The label belongs to the text input, so the picker carries an aria-label of its own.
  return labelled(
    { id: `${id}-hex`, label },
    html`<div class="brand-colour">
      <input type="color" id=${id} aria-label="Pick: ${label}" .value=${whole} @input=${pick} />
      <input id="${id}-hex" maxlength="7" autocomplete="off" spellcheck="false" .value=${text} @input=${pick} />
    </div>`,
  )
}

/**
 * Used for the file dialog and again in upload, because accept is a hint and another type can
 * still be picked.
 */
const LOGO_TYPES = ['image/png', 'image/jpeg', 'image/webp', 'image/svg+xml']

/**
 * Kept outside the draft, so it is never saved. Changing it redraws nothing by itself; upload
 * calls set for that.
 */
let uploading = false

function logoFields(form: Form<BrandingDraft>): TemplateResult {
  const { draft, set } = form
  return html`${logoPreview(draft.logo_url.trim())}
    <label class="btn" id="set-logo-upload" aria-busy=${uploading}>
      ${icon('camera')}${uploading ? 'Uploading…' : 'Upload logo'}
      <input
        type="file"
        id="set-logo-file"
        class="sr-only"
        accept=${LOGO_TYPES.join()}
        ?disabled=${uploading}
        @change=${(event: Event) => upload(form, event)}
      />
    </label>
    ${field({
      id: 'set-logo-url',
      label: 'Logo link',
      type: 'url',
      value: draft.logo_url,
      help: 'Best: PNG with a transparent background, at least 400 px wide. JPG, WEBP and SVG also work (saved as PNG).',
      attrs: { placeholder: 'Or paste a logo link: https://...', autocomplete: 'off' },
      onInput: (logo_url) => set({ logo_url }),
    })}`
}

/** Only what pages of customers would load as well, and nothing while the link is still being typed. */
function logoPreview(link: string): TemplateResult {
  // A path such as /logo.png passes and a bare logo.png does not. Links under BACKEND_URL pass
  // whatever their scheme.
  const isLink = /^(https:\/)?\//.test(link) || link.startsWith(`${BACKEND_URL}/`)
  // Handles both events: the picture shows after a load and hides after an error, so no broken
  // image appears.
  const show = ({ type, currentTarget }: Event) => {
    ;(currentTarget as HTMLElement).hidden = type !== 'load'
  }
  // keyed builds a new image for a new link, and that one starts hidden. A reused image would keep
  // the visible state of the picture before it.
  return html`${
    isLink
      ? keyed(
          link,
          html`<div class="brand-logo">
            <img id="set-logo-preview" src=${link} alt="Your logo" hidden @load=${show} @error=${show} />
          </div>`,
        )
      : ''
  }`
}

async function upload({ set }: Form<BrandingDraft>, event: Event): Promise<void> {
  // Taken before the first await, as the browser clears currentTarget once the event has been
  // dispatched.
  const input = event.currentTarget as HTMLInputElement
  const file = input.files?.[0]
  // The same file can then be chosen again.
  input.value = ''
  if (!file) return
  if (!LOGO_TYPES.includes(file.type)) return showToast('Choose a PNG, JPG, WEBP or SVG image.', 'error')
  uploading = true
  // The empty patch changes no field and serves to redraw the button as busy.
  set({})
  // Stays empty on failure, so the last set leaves the old logo link in place.
  let stored: Partial<BrandingDraft> = {}
  try {
    // The picture goes through transparentPng whatever type was chosen, hence the fixed ending.
    // The time in the name keeps uploads apart.
    stored = { logo_url: await storePicture(`logo-${Date.now()}.png`, await transparentPng(file)) }
    showToast('Logo uploaded — press Save to apply.', 'success')
  } catch (error) {
    showToast(`Upload failed: ${messageOf(error)}`, 'error')
  }
  // Has to come before set, or the redraw would still show the button as busy. A failure gets here
  // too, because the catch does not throw again.
  uploading = false
  set(stored)
}

function sample(draft: BrandingDraft): TemplateResult {
  const { primary_color, secondary_color, accent_color, background_color } = draft
  // The ink is chosen for the accent colour, where the gradient starts.
  const button = {
    background: `linear-gradient(135deg, ${accent_color}, ${secondary_color})`,
    color: inkOn(accent_color),
  }
  return html`<div
    id="branding-preview"
    class="beside apart brand-sample"
    role="img"
    aria-label="Your name and a button in these colors"
    style=${styleMap({ background: background_color, borderColor: primary_color })}
  >
    <strong>${APP_CONFIG.settings?.name || 'Business Name'}</strong><span style=${styleMap(button)}>Book Now</span>
  </div>`
}
