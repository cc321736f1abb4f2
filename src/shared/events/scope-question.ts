import { html } from 'lit-html'
import { SCOPES, type Scope } from '../rules/calendar/events.ts'
import { segmented } from '../ui/fields/segmented.ts'
import * as TovrenaEditSheet from '../ui/sheet/edit-sheet.ts'

interface ScopeQuestion {
  title: string
  message: string
  confirmLabel: string
  /** The first one is chosen until the person picks another. */
  scopes: readonly Scope[]
}

/** Asks which dates of a series are meant; null when the person turned back. */
export function askScope({ title, message, confirmLabel, scopes }: ScopeQuestion): Promise<Scope | null> {
  return new Promise((resolve) => {
    let chosen = scopes[0] ?? 'one'
    TovrenaEditSheet.open({
      title,
      className: 'ev-scope-sheet',
      saveLabel: confirmLabel,
      body: html`<p>${message}</p>
        ${segmented({
          label: 'Which events',
          className: 'ev-scopes',
          value: chosen,
          segments: SCOPES.filter(({ value }) => scopes.includes(value)),
          onPick: (scope) => {
            chosen = scope
          },
        })}`,
      isDirty: () => false,
      onSave: () => undefined,
      onClose: (reason) => resolve(reason === 'saved' ? chosen : null),
    })
  })
}
