/*
 * Shows a customer's stage as a row of buttons and saves a choice made by hand. A stored `stage`
 * marks a choice by hand; without one the caption says the stage is automatic. `knownStage`
 * settles which stage holds from the record and the jobs, and `stageSteps` turns it into the
 * states of the buttons. Both saving and going back to automatic run through `saveStage`.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import { changeCustomer } from '../../../shared/business/customers.ts'
import { canDo } from '../../../shared/business/person.ts'
import { failureText } from '../../../shared/platform/rows.ts'
import { stageSteps } from '../../../shared/rules/customers/stage.ts'
import type { Stage } from '../../../shared/rules/lists/lists.ts'
import { focusNext } from '../../../shared/ui/layers/focus.ts'
import { showToast } from '../../../shared/ui/layers/toast.ts'
import { STAGE_LABEL } from '../../core/lists/stage-badge.ts'
import { knownStage } from '../../core/own-jobs.ts'
import type { Profile } from './state.ts'

/** How far the customer has come: as their jobs tell, or as somebody said. */
export function stageBar({ customer: { id, stage }, jobs }: Profile): TemplateResult {
  // Without the right to update, the buttons are disabled and the way back to automatic is left
  // out.
  const isReadOnly = !canDo('customers', 'update')
  const steps = stageSteps(knownStage({ id, stage }, jobs))
  // A click is compared with the stored stage, not with the pressed button. While the stage is
  // automatic, clicking the pressed one therefore still saves it and fixes it by hand; once
  // stored, clicking it again does nothing.
  return html`<div class="pf-stage">
    <div class="seg" id="pf-stage" role="group" aria-label="Customer stage">
      ${steps.map(
        ({ stage: step, state }) =>
          html`<button
            type="button"
            class="stage-${step}"
            data-stage=${step}
            aria-pressed=${state === 'current'}
            ?disabled=${isReadOnly}
            @click=${() => step !== stage && saveStage(id, step)}
          >
            ${STAGE_LABEL[step]}
          </button>`,
      )}
    </div>
    <p id="profile-stage-auto" class="row-sub">
      ${stage ? 'Set by hand' : 'Automatic stage'}${
        stage && !isReadOnly
          ? html` · <button type="button" class="pf-auto" @click=${() => useAutomatic(id)}>Use automatic</button>`
          : nothing
      }
    </p>
  </div>`
}

/**
 * Null removes the choice made by hand. Failures end in a toast and not in a rejection, so callers
 * need not wait or catch.
 */
async function saveStage(id: string, stage: Stage | null): Promise<void> {
  try {
    await changeCustomer(id, { stage })
    showToast('Customer stage saved.', 'success')
  } catch (error) {
    showToast(failureText('Customer stage was not saved.', error), 'error')
  }
}

/** Its button goes with the choice; the keyboard goes on at the stage that holds now. */
function useAutomatic(id: string): void {
  void saveStage(id, null)
  focusNext('#pf-stage [aria-pressed="true"]')
}
