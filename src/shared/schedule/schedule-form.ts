import { html, nothing, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { fmtTime } from '../business/formats.ts'
import type { ScheduleState } from '../rules/jobs/schedule.ts'
import * as TovrenaDropoffUI from './dropoff-fields.ts'
import * as TovrenaScheduleFields from './schedule-fields.ts'

/** When a job happens and, at a shop, when its vehicle comes. `idp` begins the ids of the fields. */
export function scheduleForm(state: ScheduleState, idp: string, atShop: boolean): TemplateResult {
  const fields = (host?: Element) => {
    if (host) TovrenaScheduleFields.mount(host as HTMLElement, state, { idp, fmtTime })
  }
  const dropoff = (host?: Element) => {
    if (host) TovrenaDropoffUI.mountFields(host as HTMLElement, state, { idp: `${idp}-dropoff`, fmtTime })
  }
  return html`<div ${ref(fields)}></div>
    ${atShop ? html`<div ${ref(dropoff)}></div>` : nothing}`
}
