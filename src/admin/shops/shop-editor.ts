import { BUSINESS_ID, db } from '../../shared/business/backend.ts'
import { records, SHOPS } from '../../shared/business/store.ts'
import { loadShops } from '../../shared/business/taking.ts'
import { initAddressAutocomplete } from '../../shared/platform/address-completion.ts'
import type { Row } from '../../shared/platform/database.ts'
import { changedRows, messageOf } from '../../shared/platform/rows.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { showToast } from '../../shared/ui/toast.ts'

const MOST_PER_SLOT = 20

/** A new shop, or changes of a known one. */
export function editShop(shop?: Row<'shops'>): void {
  const id = shop?.id ?? crypto.randomUUID()
  const wasMain = shop?.is_main ?? false
  const form = {
    name: shop?.name ?? '',
    address: shop?.address ?? '',
    phone: shop?.phone ?? '',
    perSlot: String(shop?.capacity_per_slot ?? 1),
    main: shop ? wasMain : !SHOPS.some(({ is_main }) => is_main),
  }
  const text = TovrenaEditSheet.typedInto(form, 'sh')

  const sheet = TovrenaEditSheet.open({
    title: shop ? 'Edit shop' : 'Add shop',
    saveLabel: 'Save shop',
    initialFocus: shop ? undefined : '#sh-name',
    body: [
      TovrenaEditSheet.field({
        ...text('name'),
        label: 'Name',
        attrs: { maxlength: 60, placeholder: 'e.g. Tovrena Shop' },
      }),
      TovrenaEditSheet.field({
        ...text('address'),
        label: 'Address',
        attrs: { maxlength: 300, placeholder: 'Street, city, state, ZIP', autocomplete: 'off' },
      }),
      TovrenaEditSheet.field({
        ...text('phone'),
        label: 'Phone',
        optional: true,
        type: 'tel',
        attrs: { maxlength: 30 },
      }),
      TovrenaEditSheet.field({
        ...text('perSlot'),
        label: 'Jobs per time slot',
        type: 'number',
        help: 'How many shop jobs can start at the same time here.',
        attrs: { min: 1, max: MOST_PER_SLOT, step: 1, inputmode: 'numeric' },
      }),
      TovrenaEditSheet.switchRow({
        id: 'sh-main',
        label: 'Main shop',
        help: '(where the vans start and end the day)',
        checked: form.main,
        // It stays the main shop until another one takes over.
        disabled: wasMain,
        onChange: (on) => {
          form.main = on
        },
      }),
    ],
    validate: () => ({
      'sh-name': form.name.trim() ? '' : "Add the shop's name.",
      'sh-address': form.address.trim() ? '' : "Add the shop's address.",
    }),
    onSave: async () => {
      try {
        await records.shops.write(id, save)
      } catch (error) {
        throw new Error(`Couldn't save the shop: ${messageOf(error)}`)
      }
      showToast('Shop saved', 'success')
      loadShops().catch((error) => showToast(`Couldn't load your shops: ${messageOf(error)}`, 'error'))
    },
  })
  void initAddressAutocomplete(sheet.body.querySelector<HTMLInputElement>('#sh-address')!)

  async function save(): Promise<void> {
    const values = {
      name: form.name.trim(),
      address: form.address.trim(),
      phone: form.phone.trim() || null,
      capacity_per_slot: Math.min(MOST_PER_SLOT, Math.max(1, Number.parseInt(form.perSlot, 10) || 1)),
    }
    if (shop) {
      // Pins and drives must not lead to where the shop was before.
      const moved = values.address !== shop.address ? { lat: null, lng: null } : {}
      await changedRows(
        db
          .from('shops')
          .update({ ...values, ...moved })
          .eq('id', id)
          .select('id'),
      )
    } else {
      // The shop is stored before it can become the main one, and a second try must not add another.
      await changedRows(
        db
          .from('shops')
          .upsert({ id, ...values, business_id: BUSINESS_ID })
          .select('id'),
      )
    }
    if (!form.main || wasMain) return
    const { error } = await db.rpc('shop_set_main', { p_shop: id })
    if (error) throw error
  }
}
