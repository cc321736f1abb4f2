import './job-builder.css'
import type { TemplateResult } from 'lit-html'
import { onChange } from '../business/store.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'
import type { LinesState } from './lines.ts'
import type { BuilderState } from './state.ts'

/** Draws the sheet again after a change, then moves to the control with the id, if one is given. */
export type Refresh = (focusId?: string) => void

/** A state on the screen. */
export interface BuilderView<State extends LinesState = BuilderState> {
  state: State
  refresh: Refresh
}

interface Options
  extends Pick<
    TovrenaEditSheet.SheetOptions,
    'title' | 'saveLabel' | 'validate' | 'isDirty' | 'beforeSave' | 'discardQuestion'
  > {
  body: (refresh: Refresh) => TemplateResult
  save: TovrenaEditSheet.Work
  onClose: (isSaved: boolean) => void
}

let current: TovrenaEditSheet.SheetHandle | null = null

/** The sheet that jobs are built in. There is one at a time. */
export function openSheet({ body, save, onClose, ...options }: Options): TovrenaEditSheet.SheetHandle {
  current?.close()
  const sheet = TovrenaEditSheet.open({
    ...options,
    className: 'jb-sheet',
    body: () => body(refresh),
    onSave: save,
    // Half a job must not be left behind.
    beforeClose: () => !sheet.isBusy,
    onClose(reason) {
      stop()
      if (current === sheet) current = null
      onClose(reason === 'saved')
    },
  })
  const stop = onChange(() => sheet.redraw())
  current = sheet
  return sheet

  function refresh(focusId?: string): void {
    sheet.redraw()
    if (focusId) document.getElementById(focusId)?.focus()
  }
}
