/*
 * Draws a table of permissions with a column for each role and a block of rows for each group, and
 * turns every switch into a change of the draft. The matrix goes through TovrenaPerms.merge both
 * when it is read and when it is saved. Which role a phone shows is kept outside the draft, so it
 * is never saved with the permissions.
 */
import './permissions.css'
import { html, type TemplateResult } from 'lit-html'
import * as TovrenaPerms from '../../../shared/rules/settings/permissions.ts'
import { segmented } from '../../../shared/ui/fields/segmented.ts'
import { switchButton } from '../../../shared/ui/fields/switch.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'

type Group = (typeof TovrenaPerms.GROUPS)[number]

/** What each role can see and do. Others learn of a change when they next load their page. */
export const permissionsPane: Pane<TovrenaPerms.PermissionMatrix> = {
  saveLabel: 'Save Permissions',
  read: (row) => TovrenaPerms.merge(row.role_prefs),
  columns: (draft) => ({ role_prefs: TovrenaPerms.merge(draft) }),
  draw,
}

/** The one column that there is room for on a phone. */
let shownRole: TovrenaPerms.EditableRole = 'Manager'

/**
 * Picking a role writes shownRole first and then calls form.set with no changes, just to have the
 * form drawn again. The table contains all the columns either way; data-role tells the styles
 * which one was picked.
 */
function draw(form: Form<TovrenaPerms.PermissionMatrix>): TemplateResult {
  return html`<p class="muted">
      Choose what Managers, Technicians and Contractors can see and do. The Owner can always do everything. Technicians
      and Contractors use the Team app; Managers use this admin.
    </p>
    <div class="perm-role">
      ${segmented({
        label: 'Role',
        value: shownRole,
        segments: TovrenaPerms.ROLES.map((role) => ({ value: role, label: role })),
        onPick: (role) => {
          shownRole = role
          form.set({})
        },
      })}
    </div>
    <table class="card perm-table" id="perm-table" data-role=${shownRole}>
      <thead>
        <tr>
          <td><span class="sr-only">Permission</span></td>
          ${['Owner', ...TovrenaPerms.ROLES].map((role) => html`<th scope="col" data-col=${role}>${role}</th>`)}
        </tr>
      </thead>
      ${TovrenaPerms.GROUPS.map((group) => groupRows(form, group))}
    </table>
    <p class="muted">Turning off "Can view" in a group turns off the rest of that group.</p>`
}

function groupRows(
  { draft, set }: Form<TovrenaPerms.PermissionMatrix>,
  { key: group, label, actions }: Group,
): TemplateResult {
  // A switch without onChange is disabled, which is how the Owner's column stays fixed. A right
  // that is missing from the matrix counts as off. A change replaces the rights of one role and
  // leaves the others alone. The colspan covers the name, the Owner and the roles, so it has to
  // grow if a role is added.
  return html`<tbody>
    <tr>
      <th scope="rowgroup" colspan="5" class="perm-group">${label}</th>
    </tr>
    ${actions.map((action) => {
      const name = TovrenaPerms.actionLabel(group, action)
      const right = (role: string, isOn: boolean, onChange?: (on: boolean) => void) =>
        html`<td data-col=${role}>
          ${switchButton({
            id: `perm-${role}-${group}-${action}`,
            label: `${role}: ${name}`,
            checked: isOn,
            disabled: !onChange,
            onChange,
          })}
        </td>`
      return html`<tr>
        <th scope="row">${name}</th>
        ${right('Owner', Boolean(TovrenaPerms.OWNER[group]?.[action]))}
        ${TovrenaPerms.ROLES.map((role) =>
          right(role, Boolean(draft[role][group]?.[action]), (on) =>
            set({ [role]: TovrenaPerms.withRight(draft[role], group, action, on) }),
          ),
        )}
      </tr>`
    })}
  </tbody>`
}
