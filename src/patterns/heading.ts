/*
 * Draws a pattern's title together with the functions behind it and their files. The modules are
 * loaded eagerly, so `sourceOf` can search their exports at once while a page renders.
 */
import { html, type TemplateResult } from 'lit-html'

/** The heading of a pattern names the functions that draw it, and where each is. */

const MODULES = import.meta.glob<Record<string, unknown>>(
  [
    '../shared/ui/{fields,layers,lists,pictures,sheet}/**/*.ts',
    '../shared/ui/page/{busy,icons,page-head,seal}.ts',
    '../shared/messages/{composer,thread}.ts',
    '../shared/money/{giftcard-themes,invoice-doc,invoice-page}.ts',
    '../shared/platform/square-web.ts',
    '!**/*.test.ts',
  ],
  { eager: true },
)

/** `from` are functions, and paths in `src/shared/`. */
export function heading(title: string, ...from: (object | string)[]): TemplateResult {
  // Groups by file: two functions of one module share one entry, with their names joined by a
  // comma. A plain path has an empty name.
  const files = new Map<string, string[]>()
  for (const part of from) {
    const { file, name } = typeof part === 'string' ? { file: part, name: '' } : sourceOf(part)
    files.set(file, [...(files.get(file) ?? []), name])
  }
  return html`<h2 class="card-title">
    ${title}
    <small class="pt-from">${[...files].map(([file, names]) => html`<span><code>${names.join(', ')}</code> ${file}</span>`)}</small>
  </h2>`
}

function sourceOf(part: object) {
  for (const [path, exported] of Object.entries(MODULES)) {
    // Compares the exported value itself, so the name shown is the exported one, whatever the
    // caller calls it.
    const name = Object.keys(exported).find((key) => exported[key] === part)
    if (name) return { file: path.replace('../shared/', ''), name }
  }
  throw new Error('This pattern stands in none of the known modules.')
}
