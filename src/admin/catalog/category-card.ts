/*
 * Draws a category of the catalog with its name, visibility, order buttons and packages. Changes
 * go to the draft in the shared editor state, which also remembers the packages that are open,
 * those newly added and how many are drawn for each category. The packages to show are passed in
 * separately from the category, so the list may differ from what the category holds. Focus moves
 * in the frame after a change, once the wrapper has asked for the redraw.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import { BUSINESS_ID } from '../../shared/business/backend.ts'
import { VEHICLE_TYPES } from '../../shared/business/store.ts'
import type { DraftCategory, DraftPackage, Visibility } from '../../shared/rules/catalog/catalog.ts'
import { bookingUrl } from '../../shared/rules/settings/prefs-booking-page.ts'
import { counted } from '../../shared/rules/values/text.ts'
import { segmented } from '../../shared/ui/fields/segmented.ts'
import { showMore } from '../../shared/ui/lists/show-more.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { copyLink } from '../../shared/ui/sheet/copy-link.ts'
import { deleteMenu, edit, focusOn, nameField } from './controls.ts'
import { addPackage, moveCategory, removeCategory } from './edits.ts'
import { canEdit, editor } from './load.ts'
import { packageCard } from './package-card.ts'

/**
 * The order here is the order of the segments, and the help text below them changes with the
 * choice.
 */
const VISIBILITIES: Record<Visibility, { label: string; help: string }> = {
  public: { label: 'Public', help: 'Shown on your booking page.' },
  private: { label: 'Private', help: "Only customers with this category's link can book it." },
  hidden: { label: 'Hidden', help: 'Not online — only you and your team can use it.' },
}

/** So many are drawn at first, and whenever somebody comes to their end. */
const PACKAGES = 20

export function categoryCard(category: DraftCategory, packages: readonly DraftPackage[]): TemplateResult {
  const id = `cat-${category.id}`
  const name = category.name || 'New category'
  // Counts the category's own packages and not the list passed in, because deleting the category
  // takes all of them along.
  const count = category.packages.length
  const remove = edit(() => {
    removeCategory(editor.edit.form, category)
    requestAnimationFrame(() => focusOn('cat-add'))
  })
  const add = edit(() => {
    // The new key goes into two sets: one has the package drawn even beyond the limit, the other
    // opens its form. Without both, the name field that gets the focus might not be on the page.
    const pack = addPackage(category, VEHICLE_TYPES)
    editor.added.add(pack.key)
    editor.open.add(pack.key)
    requestAnimationFrame(() => focusOn(`pkg-${pack.key}-name`))
  })
  // Kept by category id, so one category can show more without the others growing. Each call for
  // more adds 20 to it: 20, 40, 60.
  const length = editor.drawn.get(category.id) ?? PACKAGES
  // With 25 packages and a limit of 20, the first 20 are drawn. A package added as the 26th is
  // drawn too, which makes 21, while those in between stay out.
  const drawn = packages.filter(({ key }, at) => at < length || editor.added.has(key))
  return html`<section class="card stack-4 cat-card" aria-label="Category ${name}">
    <header class="cat-name cat-head">
      ${nameField(`${id}-name`, 'Category name', category, 60)}
      ${
        canEdit()
          ? html`${moveButton(category, name, -1)}${moveButton(category, name, 1)}
            ${deleteMenu(name, 'Delete category', {
              title: count ? `Delete “${name}” and its ${counted(count, 'package')}?` : undefined,
              onDelete: remove,
            })}`
          : nothing
      }
    </header>
    <div class="cat-visibility">
      ${segmented({
        label: `Online visibility of ${name}`,
        value: category.visibility,
        segments: Object.entries(VISIBILITIES).map(([value, { label }]) => ({ value: value as Visibility, label })),
        onPick: edit((visibility) => {
          category.visibility = visibility
        }),
      })}
      <p class="fld-help">${VISIBILITIES[category.visibility].help}${privateLink(category)}</p>
    </div>
    <div class="if-any cat-packages">
      ${repeat(
        drawn,
        (pack) => pack.key,
        (pack) => packageCard(category, pack),
      )}
    </div>
    ${
      packages.length > PACKAGES
        ? showMore({
            shown: drawn.length,
            total: packages.length,
            things: 'packages',
            // What comes in between would push away the package that is being typed.
            byScrolling: !drawn.some(({ key }) => editor.added.has(key)),
            onMore: edit(() => editor.drawn.set(category.id, length + PACKAGES)),
          })
        : nothing
    }
    ${canEdit() ? html`<button type="button" class="btn" id="${id}-add" @click=${add}>${icon('plus')}Add package</button>` : nothing}
  </section>`
}

/**
 * Gives the end of the help text: nothing unless the category is private and the user may edit,
 * then either a hint to save or the button that copies the link.
 */
function privateLink({ id, slug, visibility }: DraftCategory) {
  if (visibility !== 'private' || !canEdit()) return nothing
  // Looks in the stored rows and not in the draft, since a new category gets its slug only at the
  // save and a link needs that slug.
  if (!editor.edit.rows.categories.some((stored) => stored.id === id)) return ' Save to get its link.'
  const link = `${bookingUrl(BUSINESS_ID)}&cat=${encodeURIComponent(slug)}`
  return html`<button type="button" class="btn btn-text" @click=${() => copyLink(link, 'Private link copied')}>
    ${icon('copy')}Copy link
  </button>`
}

/**
 * The button is disabled where the new index would fall outside the list. Of three categories, the
 * first can't go to -1 and the last can't go to 3.
 */
function moveButton(category: DraftCategory, name: string, by: 1 | -1): TemplateResult {
  const { categories } = editor.edit.form
  const direction = by < 0 ? 'up' : 'down'
  // Made from the category and the direction, not from the position, so after a move it still
  // finds the button of the same category.
  const id = `cat-${category.id}-${direction}`
  const move = edit(() => {
    moveCategory(editor.edit.form, category, by)
    // Elements that change places lose the focus.
    requestAnimationFrame(() => focusOn(id))
  })
  return html`<button
    type="button"
    class="btn btn-icon"
    id=${id}
    aria-label="Move ${name} ${direction}"
    ?disabled=${!(categories.indexOf(category) + by in categories)}
    @click=${move}
  >
    ${icon(by < 0 ? 'chevu' : 'chev')}
  </button>`
}
