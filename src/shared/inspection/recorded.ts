/*
 * Shows a finished record without letting anybody change it: drawing and marks, then the
 * condition, the photos and the signature. Photos of marks and of the whole car both pass through
 * storedPhoto, which leaves out placeholders and takes the link from photoLinks. Parts with
 * nothing to show are left out or replaced by a short line.
 */
import './recorded.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { isSignature } from '../rules/invoices/signature.ts'
import {
  CHECKLIST,
  type DamageMark,
  type InspectionRecord,
  isPlaceholder,
  type PhotoEntry,
} from '../rules/jobs/inspect.ts'
import { type Photo, photoGrid } from '../ui/pictures/photo-grid.ts'
import { openPhotoViewer } from '../ui/pictures/photo-viewer.ts'
import { markList } from './marks.ts'
import { photoLinks } from './photo-links.ts'
import * as TovrenaVehicle from './vehicle-drawing.ts'

/** What an inspection found, to look at. */
export function recorded(record: InspectionRecord, prevMarks: readonly DamageMark[] = []): TemplateResult {
  const { marks, photos } = record
  // flatMap drops the photos that storedPhoto answers with null. Grid and viewer share this
  // filtered list, so the position of a tapped photo is right in both.
  const shown = photos.flatMap((photo) => storedPhoto(photo) ?? [])
  return html`<div class="insp-found">
      <div>
        ${TovrenaVehicle.svg({ marks, prevMarks })}
        ${markList({ marks, photoOf: storedPhoto, onOpen: (photo) => openPhotoViewer([photo]) })}
      </div>
    </div>
    <p class="insp-part">Condition</p>
    ${condition(record)}
    ${
      shown.length
        ? html`<p class="insp-part">Photos</p>
            ${photoGrid({ label: 'Photos', photos: shown, onOpen: (_, at) => openPhotoViewer(shown, at) })}`
        : nothing
    }
    ${signature(record)}`
}

/** Photos that are still on their way show on the device that took them alone. */
const storedPhoto = (photo: PhotoEntry): Photo | null =>
  photo && !isPlaceholder(photo) ? { id: photo, url: photoLinks.get(photo) } : null

/**
 * Lists the issues and adds a line on the rest. With 10 points, 8 answered and one of them an
 * issue, it shows that issue and "8 of 10 answered".
 */
function condition({ checklist }: InspectionRecord): TemplateResult {
  // A point without an answer is no issue; it only lowers the count below.
  const issues = CHECKLIST.filter(({ key }) => checklist[key]?.ok === false)
  const answered = CHECKLIST.filter(({ key }) => typeof checklist[key]?.ok === 'boolean').length
  // "Everything OK." is chosen whenever all points are answered, so the template drops this line
  // if there are issues as well.
  const rest = answered < CHECKLIST.length ? `${answered} of ${CHECKLIST.length} answered` : 'Everything OK.'
  return html`<ul class="stack-2 plain-list insp-issues" role="list">
      ${issues.map(
        ({ key, label }) =>
          html`<li><span class="badge badge-warn">Issue</span> <b>${label}</b> <span>${checklist[key]?.note}</span></li>`,
      )}
    </ul>
    ${issues.length && answered === CHECKLIST.length ? nothing : html`<p class="insp-quiet">${rest}</p>`}`
}

function signature({ customer_present, signature_png, signed_name }: InspectionRecord) {
  // Comes first, so a signature or name in the record isn't shown when the customer was away.
  if (!customer_present) return html`<p class="insp-part">Customer not present</p>`
  if (!signature_png && !signed_name) return nothing
  // Either part may be missing: the name can stand without an image, and an image is drawn only if
  // isSignature accepts it.
  return html`<p class="insp-part">Customer</p>
    <figure class="insp-signed">
      ${isSignature(signature_png) ? html`<img src=${signature_png} alt="Customer signature" />` : nothing}
      ${signed_name ? html`<figcaption>${signed_name}</figcaption>` : nothing}
    </figure>`
}
