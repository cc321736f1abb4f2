/*
 * Builds the desktop's top bar from the identity, the sections that the role may open and the
 * number of pending bookings. Like the side menu it is drawn anew by the frame, so a new booking
 * or another view shows with the next draw. The add button leaves itself out when the person may
 * create nothing.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { pendingBookings } from '../../../shared/business/store.ts'
import { counted } from '../../../shared/rules/values/text.ts'
import { shellIdentity } from '../../../shared/shell/identity.ts'
import { stepped } from '../../../shared/ui/lists/stepped.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { logo } from '../../../shared/ui/page/logo.ts'
import { doLogout } from '../log-out.ts'
import { addButton } from './add-actions.ts'
import { canGoTo, goToView, isCurrent, SECTIONS } from './navigation.ts'

/** The desktop bar: whose console it is, the main sections, and the way out. */
export function topBar(): TemplateResult {
  const pending = pendingBookings().length
  // Serves as both the spoken label and the tooltip, as the badge itself shows only an icon and a
  // number. With no pending booking the badge stays in the page but is hidden.
  const waiting = counted(pending, 'new booking request')
  return html`<div class="fr-brand">${brand()}</div>
    <nav class="fr-sections" aria-label="Sections" ${stepped()}>
      ${SECTIONS.filter(({ view }) => canGoTo(view)).map(
        ({ view, label }) =>
          html`<button
            type="button"
            data-view=${view}
            aria-current=${isCurrent(view) ? 'page' : nothing}
            @click=${() => goToView(view)}
          >
            ${label}
          </button>`,
      )}
    </nav>
    <span id="booking-badge" class="badge badge-accent" role="img" aria-label=${waiting} title=${waiting} ?hidden=${!pending}>
      ${icon('calcheck', 'sm')}${pending}
    </span>
    <span class="fr-gap"></span>
    ${addButton()}
    <button type="button" id="logout-btn" class="btn btn-text fr-out" @click=${doLogout}>${icon('out')}Log out</button>`
}

/** A business without a logo, or with one that does not load, shows the product's. */
function brand(): TemplateResult {
  const { businessLogoUrl, businessName } = shellIdentity()
  if (!businessLogoUrl) return html`<span id="brand-name-text">${logo()}</span>`
  // Relies on the order in the template below: the product's logo must directly follow the image,
  // since it is found as the next sibling. Putting anything between the two would reveal the wrong
  // element.
  const fallBack = (event: Event) => {
    const image = event.currentTarget as HTMLElement
    image.hidden = true
    ;(image.nextElementSibling as HTMLElement).hidden = false
  }
  return html`<img id="brand-logo-img" src=${businessLogoUrl} alt=${businessName || 'Business logo'} @error=${fallBack} />
    <span id="brand-name-text" hidden>${logo()}</span>`
}
