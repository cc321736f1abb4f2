import { html } from 'lit-html'
import { type TeamPrefs, teamPrefs } from '../../../shared/business/preferences.ts'
import { card } from '../../../shared/ui/card.ts'
import { rows } from '../../../shared/ui/row.ts'
import { switchRow } from '../../../shared/ui/switch.ts'
import type { Pane } from '../../core/panes.ts'

export const teamPane: Pane<TeamPrefs> = {
  saveLabel: 'Save Team',
  read: (row) => teamPrefs(row.team_prefs),
  columns: (draft) => ({ team_prefs: { ...draft } }),
  draw: ({ draft, set }) =>
    card(
      {
        title: 'Timesheets',
        sub: 'What the Timesheets page collects. Pay rates are set on each employee (Employees → profile → Pay) and only the Owner and Managers see them.',
      },
      rows(html`${switchRow({
        id: 'teamp-hours',
        label: 'Track hours (the team clocks in and out in the app)',
        checked: draft.track_hours,
        onChange: (track_hours) => set({ track_hours }),
      })}
      ${switchRow({
        id: 'teamp-commission',
        label: 'Calculate commissions',
        checked: draft.calculate_commissions,
        onChange: (calculate_commissions) => set({ calculate_commissions }),
      })}`),
    ),
}
