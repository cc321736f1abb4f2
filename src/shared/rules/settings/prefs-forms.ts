/*
 * Keeps the questions of a booking form within their limits, checks a draft of them and turns the
 * given answers into a note. mergeForms yields questions with unique ids, by which collectAnswers
 * and missingRequired look up values through answerOf, so both take blank text for no answer. The
 * pairs from collectAnswers are what answersNote joins into lines.
 */
import { listOf, objectOf, oneOf, textOf } from '../values/stored.ts'
import { cut } from '../values/text.ts'

/** Questions that the booking page asks, and their answers. */

export const Q_TYPES = ['text', 'long', 'yesno', 'choice'] as const
export const MAX_QUESTIONS = 8
const MAX_OPTIONS = 8
const LABEL_LENGTH = 120
const ANSWER_LENGTH = 1000

export interface BookingQuestion {
  id: string
  label: string
  type: (typeof Q_TYPES)[number]
  required: boolean
  options: string[]
}

const OPTION_LENGTH = 60

/**
 * Blank options go before anything is counted, so an empty row in a draft is no error. No length
 * limit is given here, so that validateForms can see options that are too long.
 */
const typedOptions = (stored: unknown) =>
  listOf(stored)
    .map((option) => textOf(option).trim())
    .filter(Boolean)

/** Options are told apart without regard to case. */
function cleanOptions(stored: unknown): string[] {
  // The first spelling wins and the order stays: "Yes", "yes " and "No" leave "Yes" and "No".
  const kept = new Map<string, string>()
  for (const option of typedOptions(stored)) {
    const key = option.toLowerCase()
    if (!kept.has(key) && kept.size < MAX_OPTIONS) kept.set(key, textOf(option, OPTION_LENGTH))
  }
  return [...kept.values()]
}

export function mergeForms(stored?: unknown): { questions: BookingQuestion[] } {
  const kept = new Map<string, BookingQuestion>()
  for (const entry of listOf(objectOf(stored).questions)) {
    const from = objectOf(entry)
    const id = textOf(from.id, 24)
    const label = textOf(from.label, LABEL_LENGTH).trim()
    const type = oneOf(Q_TYPES, from.type) ?? 'text'
    const options = type === 'choice' ? cleanOptions(from.options) : []
    // Tested before anything is kept, so a dropped entry uses up neither one of the eight places
    // nor its id, and a later entry with that id can still get in.
    if (kept.size >= MAX_QUESTIONS || !id || kept.has(id) || !label) continue
    if (type === 'choice' && options.length < 2) continue
    kept.set(id, { id, label, type, required: from.required === true, options })
  }
  return { questions: [...kept.values()] }
}

export function validateForms(draft: unknown): string[] {
  const questions = listOf(objectOf(draft).questions).map(objectOf)
  const errors: string[] = []
  if (questions.length > MAX_QUESTIONS) errors.push('Up to 8 questions.')
  if (questions.some(({ label }) => !textOf(label).trim())) errors.push('Every question needs a text.')
  if (questions.some(({ label }) => textOf(label).length > LABEL_LENGTH)) errors.push('Questions up to 120 characters.')
  if (questions.some(({ type, options }) => type === 'choice' && cleanOptions(options).length < 2)) {
    errors.push('A multiple-choice question needs at least 2 different options.')
  }
  // Only choices are looked at, since mergeForms empties the options of other types.
  const typed = questions.filter(({ type }) => type === 'choice').map(({ options }) => typedOptions(options))
  if (typed.some((options) => options.length > MAX_OPTIONS)) errors.push('Up to 8 options.')
  if (typed.flat().some((option) => option.length > OPTION_LENGTH)) errors.push('Options up to 60 characters.')
  // Fewer than two different ones were told already.
  if (!errors.length && typed.some((options) => cleanOptions(options).length < options.length)) {
    errors.push('Two options are the same.')
  }
  return errors
}

type Values = Readonly<Record<string, unknown>> | null | undefined
/**
 * Only own keys count, so an id such as "constructor" does not pick up what objects inherit. Null
 * becomes empty text, while 0 and false become "0" and "false" and count as answers.
 */
const answerOf = (values: Values, id: string) =>
  values && Object.hasOwn(values, id) ? String(values[id] ?? '').trim() : ''

export interface BookingAnswer {
  q: string
  a: string
}

/**
 * Answers carry the label as their question, not the id, and follow the order of the questions.
 */
export function collectAnswers(questions: readonly BookingQuestion[], values: Values): BookingAnswer[] {
  return questions
    .map(({ id, label }) => ({ q: label, a: cut(answerOf(values, id), ANSWER_LENGTH) }))
    .filter(({ a }) => a)
}

export function missingRequired(questions: readonly BookingQuestion[], values: Values): string[] {
  return questions.filter(({ id, required }) => required && !answerOf(values, id)).map(({ id }) => id)
}

/** The answers as they stand in the notes of the job that the booking becomes. */
export function answersNote(answers: readonly BookingAnswer[] | null | undefined): string {
  return answers?.length ? ['Booking answers:', ...answers.map(({ q, a }) => `- ${q}: ${a}`)].join('\n') : ''
}
