/*
 * Builds the menu behind a card's "more" button and carries out its download and deletion.
 * actionsFor decides from the card's present status and the person's rights which entries appear,
 * and the others open the sheets of their own modules. Failures of the two actions handled here
 * end in a toast.
 */
import type { TemplateResult } from 'lit-html'
import { deleteOnce } from '../../../shared/business/new-rows.ts'
import { canDo, isOwnerOrManager } from '../../../shared/business/person.ts'
import { failureText, messageOf } from '../../../shared/platform/rows.ts'
import type { MenuItem } from '../../../shared/ui/layers/menu.ts'
import { menuButton } from '../../../shared/ui/layers/menu-button.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import * as TovrenaEditSheet from '../../../shared/ui/sheet/edit-sheet.ts'
import { actionsFor } from './actions.ts'
import { adjustBalance, refundSale, voidCard } from './balance.ts'
import { cards, type GiftCard, statusOf } from './cards.ts'
import { openGiftCardForm } from './form.ts'
import { downloadCard } from './picture.ts'
import { openSend } from './send.ts'

export function cardMenu(card: GiftCard): TemplateResult {
  const person = { isManager: isOwnerOrManager(), may: (action: 'update' | 'delete') => canDo('giftcards', action) }
  // The status is worked out for today and has to come after the spread, so that it wins over a
  // field of the same name in the card.
  const may = actionsFor({ ...card, status: statusOf(card) }, person)
  // An action that isn't allowed leaves false in its place, which is filtered out before the menu
  // is built. Downloading depends on no right or status.
  const items: (MenuItem | false)[] = [
    may.edit && { label: 'Edit', icon: 'edit', onPick: () => openGiftCardForm(card) },
    may.send && { label: 'Send eGift Card', icon: 'send', onPick: () => openSend(card) },
    { label: 'Download eGift Card', icon: 'download', onPick: () => void download(card) },
    may.adjust && { label: 'Adjust balance', icon: 'filter', onPick: () => adjustBalance(card) },
    may.refund && { label: 'Refund & void', icon: 'refresh', danger: true, onPick: () => refundSale(card) },
    may.void && { label: 'Void', icon: 'ban', danger: true, onPick: () => voidCard(card) },
    may.delete && { label: 'Delete', icon: 'trash', danger: true, onPick: () => void deleteCard(card) },
  ]
  return menuButton({
    id: `gc-more-${card.id}`,
    className: 'btn-icon',
    label: `More actions for ${card.name}`,
    content: icon('more'),
    items: items.filter((item) => item !== false),
  })
}

/**
 * Catches its own errors because the menu entry doesn't wait for the promise; a rejection would go
 * unhandled.
 */
async function download(card: GiftCard): Promise<void> {
  try {
    await downloadCard(card)
  } catch (error) {
    showToast(`The card could not be downloaded. ${messageOf(error)}`, 'error')
  }
}

async function deleteCard({ id, name }: GiftCard): Promise<void> {
  const question = {
    title: `Delete "${name}"?`,
    message: "This can't be undone.",
    confirmLabel: 'Delete',
    danger: true,
  }
  // Cancelling ends here, before anything is deleted or read.
  if (!(await TovrenaEditSheet.confirm(question))) return
  try {
    await deleteOnce('gift_cards', id)
    showToast('eGift card deleted.', 'success')
  } catch (error) {
    showToast(failureText('Could not delete:', error), 'error')
  }
  // Runs after a failure too, since the card may have changed or gone in the meantime and the list
  // should show that.
  void cards.readAgain()
}
