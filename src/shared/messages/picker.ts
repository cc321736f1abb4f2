/*
 * Draws the people one can write to and reports the chosen one by the key of the conversation;
 * opening it is left to the caller. The query belongs to the caller too: input goes out through
 * onQuery and comes back with the next drawing. Pressing a row and pressing Enter in the search
 * field both end in onChoose.
 */
import { html, type TemplateResult } from 'lit-html'
import { ref } from 'lit-html/directives/ref.js'
import { isPartMissing } from '../business/part-missing.ts'
import { firstByEnter, searchField } from '../ui/fields/search-field.ts'
import { announceNothingFound } from '../ui/layers/announce.ts'
import { row, rows } from '../ui/lists/row.ts'
import type { Channel } from './channel.ts'
import { faceOf } from './face.ts'
import { backButton } from './pane.ts'

interface PickerOptions {
  channel: Channel
  query: string
  onQuery: (query: string) => void
  onChoose: (key: string) => void
  back: () => void
}

/**
 * Cuts only what is drawn: of 120 matches 50 rows appear, while Enter is still given all 120.
 */
const MOST_SHOWN = 50

/** Finds whom to write to. */
export function picker({ channel, query, onQuery, onChoose, back }: PickerOptions): TemplateResult {
  const { title, label, placeholder } = channel.picker
  // Trimmed for the search only; the field keeps its spaces, or a space between two words could
  // not be typed.
  const found = channel.choices(query.trim())
  const takeFirst = firstByEnter({
    things: 'people',
    // Others of that name may still be on their way.
    find: (query) => (channel.kind === 'sms' && isPartMissing() ? [] : channel.choices(query)),
    nameOf: ({ name, about }) => [name, about].filter(Boolean).join(', '),
    onChoose: ({ key }) => onChoose(key),
  })
  return html`<div class="mc-with">${backButton(back)}<h3 class="mc-who">${title}</h3></div>
    <div class="mc-tools" @keydown=${takeFirst}>${searchField({ label, placeholder, value: query, onInput: onQuery })}</div>
    <div class="mc-list">
      ${
        found.length
          ? rows(
              found.slice(0, MOST_SHOWN).map(({ key, name, about }) =>
                row({
                  lead: faceOf(name),
                  title: name,
                  sub: about,
                  onPick: () => onChoose(key),
                }),
              ),
            )
          : html`<p class="mc-none" ${ref(announceNothingFound)}>${channel.noChoice(query.trim())}</p>`
      }
    </div>`
}
