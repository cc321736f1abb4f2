/*
 * Lets the user edit the message templates for jobs and the switch that makes inspections
 * required. The row is read into a draft, draw shows that draft, and each edit hands form.set a
 * new templates array instead of changing the old one in place. Field ids end in the position of
 * the template, and check reports problems under those same ids, so the two must be built alike.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  MAX_TEMPLATES,
  ON_MY_WAY,
  PLACEHOLDERS,
  type TextTemplate,
} from '../../../shared/rules/messages/text-templates.ts'
import { type JobPrefs, mergeJob, validateJob } from '../../../shared/rules/settings/prefs-job.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { movableList } from '../../../shared/ui/lists/movable-list.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { confirm } from '../../../shared/ui/sheet/edit-sheet/confirm.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'
import { hasPane } from '../../core/slots/panes.ts'
import { switches } from '../fields.ts'
import { paneLink } from '../open-pane.ts'

/** The texts that staff send about a job, and whether inspections are required. */
export const jobPane: Pane<JobPrefs> = {
  saveLabel: 'Save Job',
  read: (row) => mergeJob(row.job_prefs),
  knownBy: { templates: 'key' },
  // flatMap passes the index along, so problemsOf knows the position and gives two entries per
  // template. A field without problems still gets an entry, with the empty text that joining an
  // empty list leaves.
  check: ({ templates }) => Object.fromEntries(templates.flatMap(problemsOf)),
  // Trimming waits until the save, so a space typed at the end of a word stays in the field while
  // the user goes on typing.
  columns: ({ templates, require_inspections }) => ({
    job_prefs: { templates: templates.map(trimmed), require_inspections },
  }),
  draw,
}

const trimmed = ({ key, name, body }: TextTemplate) => ({ key, name: name.trim(), body: body.trim() })

/** Each field is judged with a partner that is right. */
function problemsOf({ name, body }: TextTemplate, at: number): [id: string, problem: string][] {
  // The template being judged borrows its other values from ON_MY_WAY. With an empty name and a
  // broken body, check({ name }) therefore reports on the name alone, and its problems can go
  // under the right field.
  const check = (template: object) => validateJob({ templates: [{ ...ON_MY_WAY, ...template }] })
  return [
    [`jobp-name-${at}`, check({ name }).join(' ')],
    [`jobp-body-${at}`, check({ body }).join(' ')],
  ]
}

function draw(form: Form<JobPrefs>): TemplateResult {
  const { draft, set } = form
  const { templates } = draft
  const add = () => {
    // The key is the time in base 36 behind a "t": a clock at 1000 would give "trs". It stays the
    // same when the template is renamed, so the list can still tell which row is which.
    const key = `t${Date.now().toString(36)}`
    set({ templates: [...templates, { key, name: 'New template', body: 'Hi {first_name}, ' }] })
    // templates is still the list from before the addition, so its length is the index of the new
    // row: with three templates the new name field is jobp-name-3. This relies on set having drawn
    // the row already; if the field isn't found, nothing is focused.
    const name = document.querySelector<HTMLInputElement>(`#jobp-name-${templates.length}`)
    name?.focus()
    name?.select()
  }
  return html`${card(
    {
      title: 'Message templates',
      sub: html`Texts you send from a job (Text button and "On my way"). Placeholders: ${PLACEHOLDERS.join(' ')}`,
    },
    html`${movableList({
      label: 'Message templates',
      items: templates,
      keyOf: ({ key }) => key,
      nameOf: ({ name }) => name,
      content: (template, at) => templateFields(form, template, at),
      actions: (template) => (template.key === ON_MY_WAY.key ? nothing : deleteButton(form, template)),
      onMove: (templates) => set({ templates }),
    })}
    ${
      templates.length < MAX_TEMPLATES
        ? html`<button type="button" id="jobp-add" class="btn btn-block" @click=${add}>${icon('plus')}Add a template</button>`
        : nothing
    }`,
  )}
  ${card(
    {
      title: 'Inspections',
      sub: "Before starting a job the technician records the vehicle's condition (damage with photos, checklist, customer signature), and again when finishing. The customer gets a report link.",
    },
    switches(form, 'jobp', [['require_inspections', 'Require inspections to start and complete a job']]),
  )}
  ${
    hasPane('notifications')
      ? card(
          { title: 'Reminders' },
          paneLink(
            'notifications',
            'Customer emails (scheduled, reminder, completed, review) are set in Notifications',
          ),
        )
      : nothing
  }`
}

function templateFields({ draft, set }: Form<JobPrefs>, template: TextTemplate, at: number): TemplateResult {
  // The template is found by identity, not by key, so it must be the very object that sits in
  // draft.templates. The others pass through unchanged.
  const change = (change: Partial<TextTemplate>) =>
    set({ templates: draft.templates.map((other) => (other === template ? { ...other, ...change } : other)) })
  return html`${field({
    id: `jobp-name-${at}`,
    label: 'Template name',
    value: template.name,
    attrs: { maxlength: 40 },
    onInput: (name) => change({ name }),
  })}
  ${field({
    id: `jobp-body-${at}`,
    label: 'Message',
    tag: 'textarea',
    value: template.body,
    attrs: { rows: 3, maxlength: 500 },
    onInput: (body) => change({ body }),
  })}`
}

function deleteButton({ draft, set }: Form<JobPrefs>, template: TextTemplate): TemplateResult {
  const remove = async () => {
    const title = `Delete the "${template.name}" template?`
    if (!(await confirm({ title, confirmLabel: 'Delete', danger: true }))) return
    set({ templates: draft.templates.filter((other) => other !== template) })
    // The pressed button disappears with its row, so focus needs a new place. The add button is
    // there even if the list was full before, because the deletion made room.
    document.getElementById('jobp-add')?.focus()
  }
  return html`<button type="button" class="btn btn-icon" aria-label="Delete ${template.name}" @click=${remove}>${icon('trash')}</button>`
}
