/*
 * Draws the page of categories, packages, add-ons and gift cards, and connects its buttons to the
 * edits, the save and the search. What it shows comes from the shared editor: its draft, its
 * state, the search text and the last error. Each draw first takes in what was stored elsewhere,
 * then builds the whole page anew. Typing in the search changes only the editor's query and asks
 * for a redraw a little later; it leaves the draft alone.
 */
import './catalog.css'
import { html, nothing, render, type TemplateResult } from 'lit-html'
import { repeat } from 'lit-html/directives/repeat.js'
import type { DraftCategory } from '../../shared/rules/catalog/catalog.ts'
import { debounce } from '../../shared/ui/fields/debounce.ts'
import { searchField } from '../../shared/ui/fields/search-field.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { pageHead } from '../../shared/ui/page/page-head.ts'
import { confirm } from '../../shared/ui/sheet/edit-sheet.ts'
import { saveBar, saveByEnter } from '../../shared/ui/sheet/save-bar.ts'
import { redraw, type View } from '../core/views.ts'
import { addonCard } from './addon-card.ts'
import { categoryCard } from './category-card.ts'
import { edit, focusOn } from './controls.ts'
import { addAddon, addCategory } from './edits.ts'
import { giftCardsForSale, products } from './gift-cards-for-sale.ts'
import { canEdit, editor, followStored, isDirty, loadCatalog } from './load.ts'
import { discardEdits, openCatalog, saveCatalog } from './save.ts'

/** What the business sells: the Owner changes it, a Manager reads it. */
export const productsView: View = {
  draw: (host) => {
    // While a save is running, the draft is left as it is being sent; the first draw after it
    // catches up.
    if (!editor.saving) followStored()
    render(view(), host)
  },
  // Both readings start side by side and nobody waits for them, so the page can be drawn before
  // either has arrived.
  opened: () => {
    void openCatalog()
    void products.readFirst()
  },
  // Leaving is free during a save or without changes. Otherwise the answer is a promise, and the
  // changes stay in the editor whichever way the person decides.
  mayLeave: () =>
    editor.saving ||
    !isDirty() ||
    confirm({
      title: 'Leave without saving?',
      message: 'Your changes in Products & Services wait here for you. Customers see them once they are saved.',
      confirmLabel: 'Leave',
      cancelLabel: 'Keep editing',
    }),
  follows: {
    kinds: ['catalog', 'gift_card_products'],
    // News of either kind reads both again.
    readAgain: () => Promise.all([loadCatalog(), products.readAgain()]),
  },
}

const redrawSoon = debounce(redraw, 120)

/**
 * The query is set at once and only the drawing waits, so a redraw for another reason in between
 * already uses the new text.
 */
function search(query: string): void {
  editor.query = query
  redrawSoon()
}

function view(): TemplateResult {
  const { state, saving, error } = editor
  const { form: draft } = editor.edit
  // Locked means that this person cannot edit now: the fields are disabled and the add buttons are
  // left out.
  const isLocked = !canEdit() || state === 'failed'
  // Busy passes by itself: the fields become inert, which stops clicks and typing without the look
  // of disabled fields. The button for categories stands outside the fieldset, so it is disabled
  // separately.
  const isBusy = saving || state === 'reading'
  // contains lowers only the texts it searches, so the query must arrive in lower case.
  const query = editor.query.trim().toLowerCase()
  const addons = draft.addons.filter(({ name, description }) => contains(query, name, description))
  return html`${pageHead({
    title: 'Products & Services',
    actions: isLocked ? undefined : addButton('cat-add', 'Add category', newCategory, { disabled: isBusy }),
    filters: searchField({
      label: 'Search products and services',
      placeholder: 'Search packages and add-ons',
      value: editor.query,
      onInput: search,
    }),
  })}
    ${
      state === 'failed'
        ? noticeBar({
            tone: 'warn',
            text: 'The catalog could not be read, so it cannot be changed now.',
            action: { label: 'Try again', onPress: openCatalog },
          })
        : nothing
    }
    <p class="muted cat-intro">
      Categories decide what customers see online: <b>Public</b> shows on your booking page, <b>Private</b> only opens
      with its own link, <b>Hidden</b> is only for you and your team.
    </p>
    <fieldset
      class="stack-4 cat-editor"
      ?disabled=${isLocked}
      ?inert=${isBusy}
      @keydown=${saveByEnter(() => isDirty() && saveCatalog())}
    >
      ${repeat(
        draft.categories.filter((category) => isFound(query, category)),
        (category) => category.id,
        (category) => categoryCard(category, packagesFound(query, category)),
      )}
      ${draft.categories.length ? nothing : noCategories()}
      <header class="flow apart cat-addons-head">
        <h2>Add-ons</h2>
        ${isLocked ? nothing : addButton('addon-add', 'Add add-on', newAddon)}
      </header>
      ${
        addons.length
          ? html`<div class="cat-addons">${repeat(addons, (addon) => addon.id, addonCard)}</div>`
          : html`<p class="muted cat-intro">${query && draft.addons.length ? 'No add-ons match.' : 'No add-ons yet.'}</p>`
      }
    </fieldset>
    ${giftCardsForSale()}
    ${saveBar({
      isChanged: state === 'ready' && (saving || Boolean(error) || isDirty()),
      error,
      saveLabel: 'Save catalog',
      onSave: () => saveCatalog(),
      onDiscard: edit(() => editor.saving || discardEdits()),
    })}`
}

const noCategories = () =>
  emptyState({
    icon: 'products',
    title: 'No categories yet.',
    hint: 'Add your first one — for example "Full Detail" or "Interior Only".',
  })

const addButton = (id: string, label: string, onPress: () => void, { className = '', disabled = false } = {}) =>
  html`<button type="button" class="btn ${className}" id=${id} ?disabled=${disabled} @click=${onPress}>${icon('plus')}${label}</button>`

/** A search would hide what is new. */
const newCategory = edit(() => {
  editor.query = ''
  const { id } = addCategory(editor.edit.form)
  // The field of the new category exists only once the page was drawn again, so the focus waits
  // for the next frame.
  requestAnimationFrame(() => focusOn(`cat-${id}-name`))
})

const newAddon = edit(() => {
  editor.query = ''
  const { id } = addAddon(editor.edit.form)
  // Marked as open before the redraw, so that the new add-on is already open when its name gets
  // the focus.
  editor.open.add(id)
  requestAnimationFrame(() => focusOn(`addon-${id}-name`))
})

/**
 * The texts are searched as one, joined by blanks, so a query may reach from one into the next. An
 * empty query is found everywhere and filters nothing.
 */
const contains = (query: string, ...texts: string[]) => texts.join(' ').toLowerCase().includes(query)

/**
 * The category's name counts as part of each package's text. For Gold in Ceramic, "ceramic gold"
 * matches, and "ceramic" alone finds all packages of the category.
 */
const packagesFound = (query: string, category: DraftCategory) =>
  category.packages.filter((pack) => contains(query, category.name, pack.name, pack.description))

/**
 * The name is checked on its own as well, or a category without packages could never be found.
 */
const isFound = (query: string, category: DraftCategory) =>
  contains(query, category.name) || packagesFound(query, category).length > 0
