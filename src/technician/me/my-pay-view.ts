/*
 * Gives the pay page its place in the shell: the first draw after an opening renders an empty root
 * and mounts the pay sheets in it.
 */
import { html, render } from 'lit-html'
import { db } from '../../shared/business/backend.ts'
import { myEmployee } from '../../shared/business/person.ts'
import * as TovrenaTZ from '../../shared/rules/time/tz.ts'
import type { View } from '../../shared/shell/views.ts'
import { formatCurrency } from '../format.ts'
import * as TovrenaMyPay from './my-pay.ts'

/**
 * Set on opening and cleared by the first draw, so later draws leave the mounted sheets alone.
 */
let isNew = true

/** Reads anew each time the person comes here, and not when a job changes meanwhile. */
export const myPayView: View = {
  opened() {
    isNew = true
  },
  follows: { kinds: ['pay_reports'], readAgain: TovrenaMyPay.readAgain },
  draw(host) {
    if (!isNew) return
    isNew = false
    render(
      html`<h1 class="sr-only">My pay</h1>
        <div id="mypay-root"></div>`,
      host,
    )
    void TovrenaMyPay.mount(host.querySelector<HTMLElement>('#mypay-root')!, {
      db,
      employeeId: myEmployee()?.id ?? '',
      money: formatCurrency,
      // A function, so that each redraw asks for the day anew.
      today: () => TovrenaTZ.businessDay(),
      tz: TovrenaTZ.current(),
    })
  },
}
