import { html, nothing } from 'lit-html'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { insertOnce } from '../../shared/business/new-rows.ts'
import { changedRows } from '../../shared/platform/rows.ts'
import { uniqueSlug } from '../../shared/rules/catalog-names.ts'
import { toCents } from '../../shared/rules/cents.ts'
import { checkGiftProduct, typedAmounts } from '../../shared/rules/gift-product.ts'
import { moneyField, type Typed } from '../../shared/ui/amount-fields.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { showToast } from '../../shared/ui/toast.ts'
import type { Category, Product } from './gift-cards-for-sale.ts'

interface Options {
  /** A new one when left out. */
  product: Product | undefined
  categories: readonly Category[]
  /** Where a new one stands in the list. */
  place: number
  onSaved: () => void
}

const NEW_CATEGORY = 'new'

export function openProductForm({ product, categories, place, onSaved }: Options): void {
  const hasGiftCategory = categories.some(({ name }) => /gift/i.test(name))
  const form = {
    name: product?.name ?? 'eGift Card',
    category: product?.category_id ?? (hasGiftCategory ? (categories[0]?.id ?? '') : NEW_CATEGORY),
    description: product?.description ?? '',
    amounts: product ? product.fixed_amounts.join(', ') : '50, 100, 200',
    allowCustom: product?.allow_custom ?? false,
    min: toCents(product?.min_amount ?? 25) as Typed,
    max: toCents(product?.max_amount ?? 500) as Typed,
    isActive: product?.is_active ?? true,
  }
  // Pressed again after a failure, neither of them is made twice.
  const newId = crypto.randomUUID()
  const newCategoryId = crypto.randomUUID()

  const text = (key: 'name' | 'category' | 'description' | 'amounts') => ({
    id: `gcp-${key}`,
    value: form[key],
    onInput: (value: string) => {
      form[key] = value
    },
  })
  const limit = (key: 'min' | 'max', label: string) =>
    moneyField({
      id: `gcp-${key}`,
      label,
      cents: form[key],
      onInput: (cents) => {
        form[key] = cents
      },
    })
  const choices: [string, string][] = categories.map(({ id, name, visibility }) => [
    id,
    visibility === 'public' ? name : `${name} (${visibility})`,
  ])
  if (!hasGiftCategory) choices.push([NEW_CATEGORY, '+ New category "Gift Cards"'])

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
      return Object.fromEntries(Object.entries(errors).map(([key, message]) => [`gcp-${key}`, message]))
    },
    onSave: async () => {
      const row = await columns()
      if (product) await changedRows(db.from('gift_card_products').update(row).eq('id', product.id).select('id'))
      else
        await changedRows(
          db
            .from('gift_card_products')
            .upsert({ ...row, ...newRow() })
            .select('id'),
        )
      showToast('Gift card saved. It shows in online booking under its category.', 'success')
      onSaved()
    },
  })

  const newRow = () => ({ id: newId, business_id: BUSINESS_ID, sort_order: place })

  async function columns() {
    const { name, description, amounts, allowCustom, isActive } = form
    return {
      category_id: form.category === NEW_CATEGORY ? await makeCategory() : form.category || null,
      name: name.trim(),
      description: description.trim() || null,
      fixed_amounts: typedAmounts(amounts).map((cents) => cents / 100),
      allow_custom: allowCustom,
      min_amount: allowCustom ? Number(form.min) / 100 : null,
      max_amount: allowCustom ? Number(form.max) / 100 : null,
      is_active: isActive,
    }
  }

  async function makeCategory(): Promise<string> {
    const name = 'Gift Cards'
    const taken = categories.map(({ slug }) => slug)
    const category = {
      id: newCategoryId,
      business_id: BUSINESS_ID,
      name,
      slug: uniqueSlug(name, taken),
      visibility: 'public' as const,
      sort_order: categories.length,
    }
    await insertOnce(db.from('service_categories').insert(category))
    return newCategoryId
  }
}
