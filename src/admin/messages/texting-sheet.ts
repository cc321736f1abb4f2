import { onChange } from '../../shared/business/store.ts'
import * as TovrenaEditSheet from '../../shared/ui/edit-sheet.ts'
import { hasUnsavedChoices, textingPane } from './texting.ts'

/** The pane of the texting settings, until there is a page for all settings. */
export function openTextingSheet(): void {
  const host = document.createElement('div')
  const draw = () => textingPane.draw(host)
  const stop = onChange(draw)
  textingPane.opened?.()
  draw()
  TovrenaEditSheet.open({
    title: 'Text Messages',
    className: 'tx-sheet',
    body: host,
    isDirty: hasUnsavedChoices,
    onClose: stop,
  }).setFooterHidden(true)
}
