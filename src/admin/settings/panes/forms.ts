/*
 * Lets the owner write extra questions for the booking page, order them and mark them as required.
 * The list lives in the draft, and an edit puts a new array in its place, with the edited question
 * as a new object. Handlers find their question by object identity, so it has to come from the
 * same draft as the list it is compared with. Input ids are built from the position in the list,
 * and both the checks and the focus steps rely on them.
 */
import { html, nothing, type TemplateResult } from 'lit-html'
import {
  type BookingQuestion,
  MAX_QUESTIONS,
  mergeForms,
  type Q_TYPES,
  validateForms,
} from '../../../shared/rules/settings/prefs-forms.ts'
import { switchRow } from '../../../shared/ui/fields/switch.ts'
import { badge } from '../../../shared/ui/lists/badge.ts'
import { card } from '../../../shared/ui/lists/card.ts'
import { movableList } from '../../../shared/ui/lists/movable-list.ts'
import { icon } from '../../../shared/ui/page/icons.ts'
import { confirm } from '../../../shared/ui/sheet/edit-sheet/confirm.ts'
import { field } from '../../../shared/ui/sheet/edit-sheet/fields.ts'
import type { Form, Pane } from '../../core/slots/panes.ts'

interface FormsDraft {
  questions: BookingQuestion[]
}

/** What the booking page asks customers besides the usual. */
export const formsPane: Pane<FormsDraft> = {
  saveLabel: 'Save Custom Forms',
  read: (row) => mergeForms(row.form_prefs),
  // flatMap hands over the index as the second argument, which becomes the position in the input
  // ids.
  check: ({ questions }) => Object.fromEntries(questions.flatMap(problemsOf)),
  columns: (draft) => ({ form_prefs: mergeForms(draft) }),
  draw,
}

const TYPES: readonly (readonly [(typeof Q_TYPES)[number], string])[] = [
  ['text', 'Short answer'],
  ['long', 'Long answer'],
  ['yesno', 'Yes / No'],
  ['choice', 'Multiple choice'],
]

/** Each field is judged with a partner that is right. */
function problemsOf(question: BookingQuestion, at: number): [id: string, problem: string][] {
  // Wraps the question in a list of its own with one field overwritten, so that other questions
  // cannot add their problems to it.
  const check = (change: object) => validateForms({ questions: [{ ...question, ...change }] }).join(' ')
  // The label is judged as a short answer, so missing options do not count against it. The options
  // are judged with the label "x", so a missing label is not reported there a second time.
  return [
    [`formq-label-${at}`, check({ type: 'text' })],
    [`formq-opts-${at}`, check({ label: 'x' })],
  ]
}

function draw(form: Form<FormsDraft>): TemplateResult {
  const { draft, set } = form
  const { questions } = draft
  const add = () => {
    // The time in base 36 gives a key that stays with the question when it moves, unlike its
    // position.
    const id = `q${Date.now().toString(36)}`
    set({ questions: [...questions, { id, label: '', type: 'text', required: false, options: [] }] })
    // questions is still the old list here, so its length is the index of the new question: with
    // two present, the new input is formq-label-2. The input must already be drawn when set
    // returns, otherwise nothing gets the focus.
    document.getElementById(`formq-label-${questions.length}`)?.focus()
  }
  return html`${card(
    {
      title: 'Booking questions',
      sub: 'Extra questions customers answer when they book online (step "Your Details"). Answers show on the booking request and go into the job notes.',
    },
    html`${
      questions.length
        ? movableList({
            label: 'Booking questions',
            items: questions,
            keyOf: ({ id }) => id,
            nameOf: (question) => question.label || `question ${questions.indexOf(question) + 1}`,
            content: (question, at) => questionFields(form, question, at),
            actions: (question, at) => deleteButton(form, question, at),
            onMove: (questions) => set({ questions }),
          })
        : html`<p id="forms-empty" class="muted">No questions yet.</p>`
    }
    ${
      questions.length < MAX_QUESTIONS
        ? html`<button type="button" id="forms-add" class="btn btn-block" @click=${add}>${icon('plus')}Add a question</button>`
        : nothing
    }`,
  )}
  <p class="muted">Lead forms and consultation forms with their own link: ${badge('Soon')}</p>`
}

function questionFields({ draft, set }: Form<FormsDraft>, question: BookingQuestion, at: number): TemplateResult {
  // Builds a new list with a changed copy in this question's place and leaves the old objects as
  // they were.
  const change = (change: Partial<BookingQuestion>) =>
    set({ questions: draft.questions.map((other) => (other === question ? { ...other, ...change } : other)) })
  const pickType = (type: string) => {
    // Two sample options are filled in when there is nothing but blanks. Options already written
    // are kept, even while another type is picked, so switching back to multiple choice shows them
    // again.
    const isBlank = type === 'choice' && !question.options.some((option) => option.trim())
    change({ type: type as BookingQuestion['type'], ...(isBlank ? { options: ['Option 1', 'Option 2'] } : {}) })
  }
  // The options are split at line ends without filtering, so "A", an empty line and "B" become
  // three entries. Dropping blanks at this point would swallow the line break just typed.
  return html`${field({
    id: `formq-label-${at}`,
    label: `Question ${at + 1}`,
    value: question.label,
    attrs: { maxlength: 120, placeholder: 'Question' },
    onInput: (label) => change({ label }),
  })}
  ${field({ id: `formq-type-${at}`, label: 'Answer type', value: question.type, options: TYPES, onInput: pickType })}
  ${
    question.type === 'choice'
      ? field({
          id: `formq-opts-${at}`,
          label: 'Options (one per line)',
          tag: 'textarea',
          value: question.options.join('\n'),
          attrs: { rows: 3 },
          onInput: (options) => change({ options: options.split('\n') }),
        })
      : nothing
  }
  ${switchRow({
    id: `formq-required-${at}`,
    label: 'Required',
    checked: question.required,
    onChange: (required) => change({ required }),
  })}`
}

function deleteButton({ draft, set }: Form<FormsDraft>, question: BookingQuestion, at: number): TemplateResult {
  const remove = async () => {
    // A question without a label is named by its position, counted from 1.
    const title = `Delete the question "${question.label || `Question ${at + 1}`}"?`
    if (!(await confirm({ title, confirmLabel: 'Delete', danger: true }))) return
    // Compares objects and not labels, so of two questions with the same text just this one goes.
    set({ questions: draft.questions.filter((other) => other !== question) })
    // The delete button disappears with its question, so the focus needs a new place. The add
    // button is drawn even if the list was full before, since there is now room for one more.
    document.getElementById('forms-add')?.focus()
  }
  return html`<button type="button" class="btn btn-icon" aria-label="Delete question ${at + 1}" @click=${remove}>${icon('trash')}</button>`
}
