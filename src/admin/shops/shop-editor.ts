/*
 * Adds a shop or edits a known one in a sheet. RecordForm keeps the draft and tells what changed,
 * the sheet draws and validates it, and saving runs through records.shops.write to store. That
 * writes the row first and makes it the main shop in a second call if asked to. Every attempt to
 * save, failed or not, is followed by a fresh load of the shops.
 */
import { html } from 'lit-html'
import { loadShops } from '../../shared/business/answers.ts'
import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { once } from '../../shared/business/once.ts'
import { RecordForm } from '../../shared/business/record-form.ts'
import { records, SHOPS } from '../../shared/business/store.ts'
import { initAddressAutocomplete } from '../../shared/platform/address-completion.ts'
import type { Row } from '../../shared/platform/database.ts'
import { changedRows, failureText, messageOf, writeChanges } from '../../shared/platform/rows.ts'
import { typedWhole, wholeProblem } from '../../shared/rules/values/limits.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'

/**
 * Shared by the check in the form and the conversion to a column, so both keep to the same range.
 */
const PER_SLOT = { least: 1, most: 20 }

/** A new shop, or changes of a known one. */
export function editShop(shop?: Row<'shops'>): void {
  // A new shop gets its id when the sheet opens, not when it is saved, so the id stays the same
  // for as long as the sheet is open.
  const formId = shop?.id ?? newId()
  // Asks the store each time, because another shop may have taken over since the sheet was opened.
  // A shop that isn't stored yet counts as not main.
  const isMain = (id = formId) => records.shops.get(id)?.is_main ?? false
  const edit = new RecordForm({
    find: () => shop && records.shops.get(formId),
    form: formOf,
    columns: columnsOf,
    read: shop && loadShops,
    // The sheet is assigned further down, so it may only be touched inside a function that runs
    // later.
    redraw: () => sheet.redraw(),
  })
  const { form } = edit
  const text = TovrenaEditSheet.typedInto(form, 'sh')

  const sheet = TovrenaEditSheet.open({
    title: shop ? 'Edit shop' : 'Add shop',
    saveLabel: 'Save shop',
    initialFocus: shop ? undefined : '#sh-name',
    body: () => html`
      ${TovrenaEditSheet.field({
        ...text('name'),
        label: 'Name',
        attrs: { maxlength: 60, placeholder: 'e.g. Tovrena Shop' },
      })}
      ${TovrenaEditSheet.field({
        ...text('address'),
        label: 'Address',
        attrs: { maxlength: 300, placeholder: 'Street, city, state, ZIP', autocomplete: 'off' },
      })}
      ${TovrenaEditSheet.field({
        ...text('phone'),
        label: 'Phone',
        optional: true,
        type: 'tel',
        attrs: { maxlength: 30 },
      })}
      ${TovrenaEditSheet.field({
        ...text('perSlot'),
        label: 'Jobs per time slot',
        help: 'How many shop jobs can start at the same time here.',
        attrs: { maxlength: 6, inputmode: 'numeric', autocomplete: 'off' },
      })}
      ${TovrenaEditSheet.switchRow({
        id: 'sh-main',
        label: 'Main shop',
        help: '(where the vans start and end the day)',
        checked: form.main,
        // It stays the main shop until another one takes over.
        disabled: isMain(),
        onChange: (on) => {
          form.main = on
        },
      })}
    `,
    isDirty: () => edit.isDirty,
    onClose: edit.close,
    // Keys are the ids of the fields, and an empty text means there is nothing to complain about.
    validate: () => ({
      'sh-name': form.name.trim() ? '' : "Add the shop's name.",
      'sh-address': form.address.trim() ? '' : "Add the shop's address.",
      'sh-perSlot': wholeProblem(form.perSlot, PER_SLOT),
    }),
    onSave: async () => {
      try {
        // An edit writes to its known id. A new shop goes through once, keyed by its columns, and
        // save works with the id it is handed instead of assuming formId.
        await (shop ? save(formId) : once(['shop', columnsOf(form)], save, formId))
      } catch (error) {
        // Thrown on so that the sheet learns of the failure; the toast for success is then
        // skipped.
        throw new Error(failureText("Couldn't save the shop:", error))
      } finally {
        // Nobody knows what is stored when no answer came.
        loadShops().catch((error) => showToast(`Couldn't load your shops: ${messageOf(error)}`, 'error'))
      }
      showToast('Shop saved', 'success')
    },
  })
  void initAddressAutocomplete(sheet.body.querySelector<HTMLInputElement>('#sh-address')!)

  // Declared after the sheet is opened, which works because onSave runs only on a later press.
  const save = (id: string) => records.shops.write(id, () => store(id))

  // Changing just the address of a known shop, for example, writes the new address with lat and
  // lng set to null, and leaves the other columns alone.
  async function store(id: string): Promise<void> {
    if (shop) {
      const changed = edit.columns()
      // Pins and drives must not lead to where the shop was before.
      const moved = 'address' in changed ? { lat: null, lng: null } : {}
      await writeChanges({ ...changed, ...moved }, (columns) =>
        db.from('shops').update(columns).eq('id', id).select('id'),
      )
    } else {
      // The shop is stored before it can become the main one, and a second try must not add another.
      await changedRows(
        db
          .from('shops')
          .upsert({ id, ...columnsOf(form), business_id: BUSINESS_ID })
          .select('id'),
      )
    }
    // Switching off needs no call, as the main shop's switch is disabled. A shop that already is
    // the main one is left as it is.
    if (!form.main || isMain(id)) return
    const { error } = await db.rpc('shop_set_main', { p_shop: id })
    // By now the row is stored, so a failure here leaves the shop saved but not made the main one.
    if (error) throw error
  }
}

/**
 * A new shop is proposed as the main one only while no other shop is, which covers the very first.
 */
const formOf = (shop?: Row<'shops'>) => ({
  name: shop?.name ?? '',
  address: shop?.address ?? '',
  phone: shop?.phone ?? '',
  perSlot: String(shop?.capacity_per_slot ?? 1),
  main: shop ? shop.is_main : !SHOPS.some(({ is_main }) => is_main),
})

/**
 * The main flag is missing on purpose: it is set by its own call, not with the row. A blank phone
 * becomes null, the reverse of formOf, so an untouched empty phone doesn't look like a change.
 */
const columnsOf = ({ name, address, phone, perSlot }: ReturnType<typeof formOf>) => ({
  name: name.trim(),
  address: address.trim(),
  phone: phone.trim() || null,
  capacity_per_slot: typedWhole(perSlot, PER_SLOT) ?? 1,
})
