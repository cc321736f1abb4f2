/*
 * Describes the Team pane of the settings: two switches for timesheets, read from and written to
 * the team_prefs column.
 */
import { mergeTeam, type TeamPrefs } from '../../../shared/rules/settings/pref-groups.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import type { Pane } from '../../core/slots/panes.ts'
import { switches } from '../fields.ts'

const ABOUT =
  'What the Timesheets page collects. Pay rates are set on each employee (Employees → profile → Pay) and only the Owner and Managers see them.'

export const teamPane: Pane<TeamPrefs> = {
  saveLabel: 'Save Team',
  read: (row) => mergeTeam(row.team_prefs),
  // The group is written as a whole, so both switches travel even when one changed. Spreading
  // hands over a copy, not the draft itself.
  columns: (draft) => ({ team_prefs: { ...draft } }),
  draw: (form) =>
    card(
      { title: 'Timesheets', sub: ABOUT },
      switches(form, 'teamp', [
        ['track_hours', 'Track hours (the team clocks in and out in the app)'],
        ['calculate_commissions', 'Calculate commissions'],
      ]),
    ),
}
