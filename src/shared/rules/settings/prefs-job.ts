/*
 * Reads the message templates and the inspection setting for jobs, and checks an edited draft of
 * them. mergeJob hands the templates to mergeTemplates, while validateJob looks at the raw
 * entries, so that it can report what is wrong with them. Inspections are required unless false is
 * stored.
 */
import {
  BODY_LENGTH,
  MAX_TEMPLATES,
  mergeTemplates,
  NAME_LENGTH,
  ON_MY_WAY,
  type TextTemplate,
} from '../messages/text-templates.ts'
import { listOf, objectOf, textOf } from '../values/stored.ts'

/** The texts that staff send about a job, and whether inspections are required. */

export interface JobPrefs {
  templates: TextTemplate[]
  require_inspections: boolean
}

export function mergeJob(stored?: unknown): JobPrefs {
  const from = objectOf(stored)
  return { templates: mergeTemplates(from.templates), require_inspections: from.require_inspections !== false }
}

export function validateJob(draft: unknown): string[] {
  // The texts are read without a limit, so that the length check below sees them whole.
  const templates = listOf(objectOf(draft).templates).map((entry) => {
    const { key, name, body } = objectOf(entry)
    return { key, name: textOf(name), body: textOf(body) }
  })
  const errors: string[] = []
  if (templates.length > MAX_TEMPLATES) errors.push('Up to 10 templates.')
  // Found by its key, so it may get another name but cannot be left out.
  if (!templates.some(({ key }) => key === ON_MY_WAY.key)) errors.push('The "On my way" template is required.')
  if (templates.some(({ name }) => !name.trim())) errors.push('Every template needs a name.')
  if (templates.some(({ body }) => !body.trim())) errors.push('Every template needs a message.')
  if (templates.some(({ name, body }) => name.length > NAME_LENGTH || body.length > BODY_LENGTH)) {
    errors.push('Names up to 40 and messages up to 500 characters.')
  }
  return errors
}
