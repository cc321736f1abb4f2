/*
 * Opens the sheet for a gift card that is sold online and saves what was typed. The form keeps
 * amounts as text and limits in cents, and one function turns it into the columns of the table,
 * both for spotting changes and for writing. A save first makes the gift category if that was
 * chosen, then updates the known product or inserts the new one. The ids of new rows are drawn
 * when the sheet opens, so repeated saves work with the same ones.
 */
import { html, nothing } from 'lit-html'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { once } from '../../shared/business/once.ts'
import type { OwnRows } from '../../shared/business/own-rows.ts'
import { RecordForm } from '../../shared/business/record-form.ts'
import { CATALOG_CATEGORIES } from '../../shared/business/store.ts'
import { changedRows, writeChanges } from '../../shared/platform/rows.ts'
import { uniqueSlug } from '../../shared/rules/catalog/catalog-names.ts'
import { amountsRead, checkGiftProduct, typedAmounts } from '../../shared/rules/money/gift-product.ts'
import { toCents } from '../../shared/rules/values/cents.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { moneyField, type Typed } from '../../shared/ui/fields/amount-fields.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import type { Product } from './gift-cards-for-sale.ts'
import { writeCatalog } from './write.ts'

interface Options {
  /** A new one when left out. */
  product: Product | undefined
  products: OwnRows<Product>
  /** Also after a failure: nobody knows what was stored when no answer came. */
  onSaved: () => void
}

export function openProductForm({ product, products, onSaved }: Options): void {
  // A name that contains "gift" in any case counts, so "Holiday Gifts" is enough. The sheet then
  // does not offer to make a category.
  const hasGiftCategory = CATALOG_CATEGORIES.some(({ name }) => /gift/i.test(name))
  // Pressed again after a failure, neither of them is made twice.
  const id = product?.id ?? newId()
  const newCategoryId = newId()
  // A new product goes to the end: after three others it gets 3. The number is taken once at the
  // opening, so a second try keeps the same place.
  const place = products.rows.length
  const edit = new RecordForm({
    // The id in the brackets is that of the row and hides the outer one. A new product has none to
    // compare with, so no row is found for it.
    find: () => products.rows.find(({ id }) => id === product?.id),
    form: (stored?: Product) => ({
      name: stored?.name ?? 'eGift Card',
      category: stored?.category_id ?? (hasGiftCategory ? (CATALOG_CATEGORIES[0]?.id ?? '') : newCategoryId),
      description: stored?.description ?? '',
      amounts: stored ? stored.fixed_amounts.join(', ') : '50, 100, 200',
      allowCustom: stored?.allow_custom ?? false,
      min: toCents(stored?.min_amount ?? 25) as Typed,
      max: toCents(stored?.max_amount ?? 500) as Typed,
      isActive: stored?.is_active ?? true,
    }),
    columns: columnsOf,
    together: [['allow_custom', 'min_amount', 'max_amount']],
    read: product && products.readAgain,
    // The sheet is declared further down, so this may only be called once it has been opened.
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  const text = TovrenaEditSheet.typedInto(form, 'gcp')
  const limit = (key: 'min' | 'max', label: string) =>
    moneyField({
      id: `gcp-${key}`,
      label,
      cents: form[key],
      // Stays in cents as typed; the division by 100 happens when the columns are made.
      onInput: (cents) => {
        form[key] = cents
      },
    })
  const choices: [string, string][] = CATALOG_CATEGORIES.map(({ id, name, visibility }) => [
    id,
    visibility === 'public' ? name : `${name} (${visibility})`,
  ])
  // The value of this choice is an id that no category has yet. Saving recognises it and makes the
  // category first.
  if (!hasGiftCategory) choices.push([newCategoryId, '+ New category "Gift Cards"'])

  const sheet = TovrenaEditSheet.open({
    title: product ? 'Edit gift card for sale' : 'New gift card for sale',
    saveLabel: 'Save gift card',
    initialFocus: '#gcp-name',
    body: () => html`
      ${TovrenaEditSheet.field({ ...text('name'), label: 'Name', attrs: { maxlength: 80, autocomplete: 'off' } })}
      ${TovrenaEditSheet.field({ ...text('category'), label: 'Category', options: choices })}
      ${TovrenaEditSheet.field({ ...text('description'), label: 'Description', optional: true, tag: 'textarea', attrs: { rows: 3 } })}
      ${TovrenaEditSheet.field({
        ...text('amounts'),
        label: 'Amounts to choose from',
        help: amountsRead(form.amounts) && `Customers choose from ${amountsRead(form.amounts)}.`,
        onInput: (amounts) => {
          form.amounts = amounts
          sheet.redraw()
        },
        attrs: { placeholder: '50, 100, 200', autocomplete: 'off' },
      })}
      ${TovrenaEditSheet.switchRow({
        id: 'gcp-custom',
        label: 'Let customers type any amount',
        checked: form.allowCustom,
        onChange: (on) => {
          form.allowCustom = on
          sheet.redraw()
        },
      })}
      ${form.allowCustom ? html`<div class="es-grid2">${limit('min', 'Minimum')} ${limit('max', 'Maximum')}</div>` : nothing}
      ${TovrenaEditSheet.switchRow({
        id: 'gcp-active',
        label: 'Available online',
        checked: form.isActive,
        onChange: (on) => {
          form.isActive = on
        },
      })}
    `,
    validate: () => {
      const errors = checkGiftProduct(form)
      // Puts the prefix of the field ids before each key, so that a message for amounts belongs to
      // the field gcp-amounts.
      return Object.fromEntries(Object.entries(errors).map(([key, message]) => [`gcp-${key}`, message]))
    },
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    onSave: async () => {
      // The callback runs after success and failure alike. A failure is still passed on from here,
      // so the message below appears only when the save went through.
      await save().finally(onSaved)
      showToast('Gift card saved. It shows in online booking under its category.', 'success')
    },
  })

  async function save(): Promise<void> {
    // Comes before the product is written, because its row refers to the category. If making it
    // fails, the error ends the save and no product is stored.
    if (form.category === newCategoryId) form.category = await once('gift card category', makeCategory, newCategoryId)
    const table = db.from('gift_card_products')
    if (product) {
      // One whose category was deleted gets the one that the form shows.
      const shown = product.category_id ? {} : { category_id: form.category || null }
      // The changed columns are spread last, so a category that was picked in the form wins over
      // the one filled in for a deleted category. Returning here keeps a known product away from
      // the insert below.
      return writeChanges({ ...shown, ...edit.columns() }, (changed) => table.update(changed).eq('id', id).select('id'))
    }
    const row = { ...columnsOf(form), business_id: BUSINESS_ID, sort_order: place }
    // The category is left out of the key for the repeated call but stays in the row, so picking
    // another category between two tries does not change the key.
    const { category_id: _, ...typed } = columnsOf(form)
    // The inner id is the one handed to the callback and goes into the row in place of the outer
    // one. Since it is an upsert, writing the same id again overwrites that row instead of adding
    // a second.
    await once(['gift card for sale', typed], (id) => changedRows(table.upsert({ ...row, id }).select('id')), id)
  }

  async function makeCategory(id: string): Promise<string> {
    const name = 'Gift Cards'
    // The new slug has to differ from those of the loaded categories.
    const taken = CATALOG_CATEGORIES.map(({ slug }) => slug)
    const category = {
      id,
      name,
      slug: uniqueSlug(name, taken),
      visibility: 'public',
      sort_order: CATALOG_CATEGORIES.length,
    }
    await writeCatalog({ catInserts: [category] })
    // The caller puts this id into the form, where the product's columns take it from.
    return id
  }
}

/**
 * What the fields hold while people type: the amounts as one text, the limits in cents, and an
 * empty category for none.
 */
interface ProductForm {
  name: string
  category: string
  description: string
  amounts: string
  allowCustom: boolean
  min: Typed
  max: Typed
  isActive: boolean
}

/**
 * Typed amounts of 50 and 100 are read as 5000 and 10000 cents and stored as 50 and 100. An empty
 * category or description becomes null. A limit that is empty or 0 is stored as null too, and the
 * form then starts again from 25 or 500.
 */
const columnsOf = ({ name, category, description, amounts, allowCustom, min, max, isActive }: ProductForm) => ({
  category_id: category || null,
  name: name.trim(),
  description: description.trim() || null,
  fixed_amounts: typedAmounts(amounts).map((cents) => cents / 100),
  allow_custom: allowCustom,
  // They wait for the day on which customers may type an amount again.
  min_amount: min ? min / 100 : null,
  max_amount: max ? max / 100 : null,
  is_active: isActive,
})
