import { html, nothing, type TemplateResult } from 'lit-html'
import { live } from 'lit-html/directives/live.js'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { changed } from '../../shared/business/store.ts'
import { listsWritten } from '../../shared/platform/device-lists.ts'
import { newId } from '../../shared/rules/values/new-id.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { keptText } from '../kept-text.ts'
import { OwnList } from '../own-list.ts'
import { rights } from '../rights.ts'
import { outcomeOf, send } from '../unsent.ts'

/** Notes of people who may not change the job. */
interface OwnNotes {
  id: string
  text: string
  /** What the office had written when they began. */
  over: string
}

const ownNotes = new OwnList<OwnNotes>('notes')

const PAUSE_MS = 1000

/** What somebody types stands in the box, whatever is loaded meanwhile. */
let typed: { jobId: string; text: string; over: string; state: 'typing' | 'sending' | 'sent'; id: string } | null = null
let pause: ReturnType<typeof setTimeout> | undefined

/** Who gets the right later finds what they wrote before, and shares it by writing on. */
export const notesCard = (job: JobRecord) =>
  rights().editJobs && !ownNotes.entries.some(({ id }) => id === job.id) ? sharedNotes(job) : notesOnPhone(job)

function sharedNotes(job: JobRecord): TemplateResult {
  const draft = typed?.jobId === job.id ? typed : null
  // Once they are stored, others may have added to them, also while what was done after them still waits.
  const text = draft && outcomeOf(draft.id) !== 'stored' ? draft.text : job.notes
  return box(text, draft ? stateText(draft) : '', (text) =>
    share(job.id, text, typed?.state === 'typing' ? typed.over : job.notes),
  )
}

function share(jobId: string, text: string, over: string): void {
  typed = { jobId, text, over, state: 'typing', id: newId() }
  clearTimeout(pause)
  pause = setTimeout(saveNotes, PAUSE_MS)
}

function stateText({ id, state }: NonNullable<typeof typed>): string {
  if (state !== 'sent') return ''
  // What waits may go out, or be refused, long after it was typed.
  const outcome = outcomeOf(id)
  if (outcome === 'kept') return keptText('Kept on this phone until you are connected')
  return outcome === 'stored' ? 'Saved' : 'Not saved'
}

/** Also for whoever leaves the box, the job or the app before the pause is over. */
async function saveNotes(): Promise<void> {
  clearTimeout(pause)
  const draft = typed
  if (draft?.state !== 'typing') return
  draft.state = 'sending'
  const { id, jobId, text, over } = draft
  await send({ kind: 'notes', id, jobId, notes: text, known: [over] })
  draft.state = 'sent'
  changed()
}

export function leaveNotes(): void {
  void saveNotes()
  typed = null
}

document.addEventListener('visibilitychange', saveNotes)

function notesOnPhone({ id, notes }: JobRecord): TemplateResult {
  const own = ownNotes.entries.find((entry) => entry.id === id)
  const since = own && own.over !== notes ? notes : ''
  const keep = (text: string) => {
    const isShared = rights().editJobs
    if (isShared) share(id, text, own?.over ?? notes)
    if (isShared || text === notes) ownNotes.keepOnly((entry) => entry.id !== id)
    else ownNotes.add({ id, text, over: own?.over ?? notes })
    changed()
    void listsWritten().then(changed)
  }
  const isKept = ownNotes.kept.some((entry) => entry.id === id)
  return box(own?.text ?? notes, isKept ? 'Only on this phone' : '', keep, since)
}

function box(text: string, state: string, onType: (text: string) => void, since = ''): TemplateResult {
  return card(
    { title: 'Notes' },
    html`${since ? html`<p class="dj-since"><b>New from the office</b><br />${since}</p>` : nothing}
      <div class="fld">
        <div class="dj-notes" data-text=${live(text)}>
          <textarea
            id="dj-notes-input"
            aria-label="Notes"
            placeholder="Add job notes..."
            .value=${text}
            @input=${({ currentTarget }: Event) => {
              const { value, parentElement } = currentTarget as HTMLTextAreaElement
              parentElement!.dataset.text = value
              onType(value)
            }}
            @blur=${saveNotes}
          ></textarea>
        </div>
        <p class="fld-help" role="status">${state}</p>
      </div>`,
  )
}
