import type { GiftCardStatus } from '../../../shared/rules/money/gift.ts'

interface Person {
  isManager: boolean
  /** Rights in the group of gift cards. */
  may: (action: 'update' | 'delete') => boolean
}

interface CardState {
  status: GiftCardStatus
  source: 'internal' | 'online'
  uses: number
}

/** What can be done with a gift card now. One that was sold is refunded, not deleted. */
export function actionsFor({ status, source, uses }: CardState, { isManager, may }: Person) {
  const movesMoney = status !== 'Void' && isManager && may('update')
  return {
    edit: may('update'),
    send: status !== 'Void' && status !== 'Used' && isManager,
    adjust: movesMoney,
    refund: movesMoney && source === 'online',
    void: movesMoney,
    delete: may('delete') && !uses && source === 'internal',
  }
}
