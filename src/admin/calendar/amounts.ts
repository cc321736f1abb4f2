import type { TemplateResult } from 'lit-html'
import { fmt, NO_AMOUNT } from '../../shared/business/money.ts'
import { canDo } from '../../shared/business/person.ts'
import { currentPrefs } from '../../shared/business/preferences.ts'

/** The business may keep money out of its calendar altogether, and roles may lack the right to see it there. */
export const mayNotSeeRevenue = () => currentPrefs.cal.hide_revenue || !canDo('misc', 'revenue')

export const calendarMoney = (amount: number): TemplateResult => (mayNotSeeRevenue() ? NO_AMOUNT : fmt(amount))
