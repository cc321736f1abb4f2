/*
 * Draws the catalog section that lists gift card products, with buttons to add, edit and delete
 * for the Owner. One list, products, holds the rows along with its loading and failed state, and
 * that state decides whether rows, a placeholder, an error or an empty notice is shown. Saving the
 * form and confirming a deletion both end in a new read of that list, so the section shows what is
 * stored rather than patching its rows by hand.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { db } from '../../shared/business/backend.ts'
import { mayNotSeePrices } from '../../shared/business/money.ts'
import { deleteOnce } from '../../shared/business/new-rows.ts'
import { OwnRows } from '../../shared/business/own-rows.ts'
import { isOwnerRole } from '../../shared/business/person.ts'
import { CATALOG_CATEGORIES, changed } from '../../shared/business/store.ts'
import { failureText, readAll } from '../../shared/platform/rows.ts'
import { productPrices } from '../../shared/rules/money/gift-product.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { badge } from '../../shared/ui/lists/badge.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { emptyState } from '../../shared/ui/lists/empty-state.ts'
import { placeholderRows } from '../../shared/ui/lists/placeholder.ts'
import { row, rows } from '../../shared/ui/lists/row.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { openProductForm, type Product } from './gift-card-form.ts'
import { loadCatalog } from './load.ts'

export const products = new OwnRows<Product>({
  // The id breaks ties between equal sort_order values. The rows are fetched range by range, and
  // without a fixed order a product could come twice or be missed between two ranges.
  read: () =>
    readAll((from, to) => db.from('gift_card_products').select('*').order('sort_order').order('id').range(from, to)),
  pageRows: Number.POSITIVE_INFINITY,
  redraw: changed,
})

/** The gift cards that online booking offers. The Owner sets them up. */
export function giftCardsForSale(): TemplateResult {
  // Adding waits for the first answer, but a later read doesn't take the button away: 0 rows while
  // loading gives false, 3 rows while loading gives true. A failure gives false even when rows are
  // there.
  const isReady = !products.failed && (products.rows.length > 0 || !products.loading)
  const add = html`<button type="button" class="btn btn-text" @click=${() => edit()}>${icon('plus')}Add gift card</button>`
  return card(
    {
      id: 'gcp-section',
      title: 'Gift cards for sale',
      sub: 'Sold in online booking under their category. The buyer pays the full amount and the card is emailed to the person they choose.',
      actions: isOwnerRole() && isReady ? add : nothing,
    },
    products.rows.length ? rows(products.rows.map(productRow)) : noProducts(),
  )
}

/**
 * Asked only when there are no rows, so rows that are already known stay in sight when a later
 * read fails. Loading is tested before failure, so a list that is being read shows the placeholder
 * in either case.
 */
function noProducts(): TemplateResult {
  if (products.loading) return placeholderRows('Loading gift cards…', 2)
  if (!products.failed) return emptyState({ icon: 'gift', title: 'No gift cards for sale yet.' })
  return emptyState({
    icon: 'warn',
    title: 'The gift cards for sale could not be loaded.',
    button: { label: 'Try again', onPress: products.readFirst },
  })
}

function productRow(product: Product): TemplateResult {
  const category = CATALOG_CATEGORIES.find(({ id }) => id === product.category_id)
  // A category that isn't in the catalog's list shows as a dash. For those who may not see prices
  // the second part is false, and the filter drops it so that no separator is left hanging.
  return row({
    title: html`${product.name} ${product.is_active ? nothing : badge('Inactive')}`,
    sub: [category?.name ?? '—', !mayNotSeePrices() && productPrices(product)].filter(Boolean).join(' · '),
    group: product.name,
    actions: isOwnerRole()
      ? html`<button type="button" class="btn btn-text" @click=${() => edit(product)}>Edit</button>
          <button type="button" class="btn btn-text" @click=${() => remove(product)}>Delete</button>`
      : undefined,
  })
}

/**
 * Without a product, as from the add button, the form gets undefined for it; the row's button
 * passes its own product.
 */
const edit = (product?: Product) => openProductForm({ product, products, onSaved: readAgain })

/** The form may have made a category. */
function readAgain(): void {
  void products.readAgain()
  void loadCatalog()
}

async function remove({ id }: Product): Promise<void> {
  const sure = await TovrenaEditSheet.confirm({
    title: 'Remove this gift card from online booking?',
    message: 'Cards already sold keep working.',
    confirmLabel: 'Remove',
    danger: true,
  })
  if (!sure) return
  try {
    await deleteOnce('gift_card_products', id)
  } catch (error) {
    showToast(failureText('Could not delete:', error), 'error')
  }
  // Runs after a failed deletion too, so the list then shows whether the product is still stored.
  // A refusal in the dialog returns earlier and reads nothing.
  void products.readFirst()
}
