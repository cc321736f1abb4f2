import { customerSearch } from '../business/customer-search.ts'
import * as TovrenaEditSheet from '../ui/edit-sheet.ts'

/** Lets the person choose a customer; null when they leave without one. */
export function pickCustomer(): Promise<string | null> {
  let query = ''
  let chosen: string | null = null
  return new Promise((resolve) => {
    const sheet = TovrenaEditSheet.open({
      title: 'Choose a customer',
      isDirty: () => false,
      body: () =>
        customerSearch({
          id: 'pc-customer',
          query,
          onQuery: (text) => {
            query = text
            sheet.redraw()
          },
          onChoose: ({ id }) => {
            chosen = id
            sheet.close('picked')
          },
        }),
      onClose: () => resolve(chosen),
    })
    sheet.setFooterHidden(true)
  })
}
