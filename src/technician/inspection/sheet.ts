/*
 * Shows one inspection of a job on a full page, as an editable form until it is completed and as a
 * read-only record afterwards. Opening loads a draft, and the form built from it shares the
 * draft's record, so editing, saving and completing work on one object. The back button saves
 * before it closes, and the button in the foot checks for gaps before it completes. The module
 * holds one open sheet at a time. Since the page can close during a wait, the steps after a wait
 * first compare that sheet with their own.
 */
import './sheet.css'
import { html, nothing, type TemplateResult } from 'lit-html'
import { type FullPage, type FullPageContent, openFullPage } from '../../shared/business/full-page.ts'
import { JobIsGone } from '../../shared/business/jobs.ts'
import { findJob, onChange } from '../../shared/business/store.ts'
import { marksOf } from '../../shared/inspection/from-row.ts'
import { recorded } from '../../shared/inspection/recorded.ts'
import { failureText, isUnanswered } from '../../shared/platform/rows.ts'
import { type DamageMark, gaps, type Phase } from '../../shared/rules/jobs/inspect.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'
import { showToast } from '../../shared/ui/layers/toast.ts'
import { card } from '../../shared/ui/lists/card.ts'
import { placeholderRows } from '../../shared/ui/lists/placeholder.ts'
import { whileBusy } from '../../shared/ui/page/busy.ts'
import { recheckErrors, showErrors } from '../../shared/ui/sheet/edit-sheet/errors.ts'
import * as TovrenaEditSheet from '../../shared/ui/sheet/edit-sheet.ts'
import { keptText } from '../kept-text.ts'
import { hold } from '../load.ts'
import { showEditor, stopEditing } from './damage.ts'
import { inspectionForm } from './form.ts'
import type { Form } from './form-state.ts'
import type { Draft } from './kept.ts'
import {
  closeDraft,
  completeDraft,
  isOurs,
  keepDraft,
  openDraft,
  saveDraft,
  takePhotos,
  tellCompleted,
  waitsForOthers,
} from './record.ts'
import { addPhoto } from './uploads.ts'

/** The full-screen sheet of one inspection. Nothing on it waits for the network but its opening, its end and the way back. */

const TITLES = { before: 'Before inspection', after: 'After inspection' }
const NOT_SAVED = "This inspection couldn't be saved."
const TRY_AGAIN = 'Check the connection and tap back again.'
/**
 * leavesUnsaved compares the problem with this text, so the dialog repeats it instead of promising
 * a later save.
 */
const GIVEN_AWAY = "You are no longer on this job, so this inspection can't be saved."
/**
 * The form's change callback looks for exactly this text to know which message it may clear.
 */
const MARK_FIRST = 'Save or cancel the damage mark first.'

let open: Sheet | null = null

/** `onDone` is called once the inspection is completed and the sheet closed. */
export function openInspection(jobId: string, phase: Phase, onDone?: () => void): void {
  // A call while a sheet is open does nothing, and its onDone is dropped with it.
  if (open) return
  open = new Sheet(jobId, phase, onDone)
  // Loading starts here and not in the constructor, because load compares itself with `open`,
  // which is set only once the constructor has returned.
  void open.load()
}

class Sheet {
  private draft: Draft | null = null
  /** None for a completed inspection, which can only be looked at. */
  private form: Form | null = null
  /**
   * Besides being shown in the foot, this is how leave remembers the last failure and recognises
   * the same one on a second try.
   */
  private message = ''
  /** After the first try to complete it, the sheet says all the time what is missing. */
  private wasTried = false
  /**
   * While it is set, the form is inert, a second tap on the button is ignored, and follow does not
   * take our own completion for somebody else's.
   */
  private isCompleting = false
  private readonly letGo: () => void
  private readonly page: FullPage

  constructor(
    private readonly jobId: string,
    private readonly phase: Phase,
    private readonly onDone?: () => void,
  ) {
    this.letGo = hold(jobId)
    this.page = openFullPage({
      className: 'insp',
      titleId: 'insp-title',
      closeLabel: 'Save and close',
      back: true,
      isForm: true,
      draw: () => this.draw(),
      onLeave: () => this.leave(),
      onClose: () => {
        stop()
        open = null
        closeDraft()
        this.letGo()
      },
    })
    // onClose reads `stop`, which exists only from this line on, so the page must not close before
    // the constructor gets here. The field `follow` is already set, as field initialisers run
    // before the constructor's body.
    const stop = onChange(this.follow)
  }

  async load(): Promise<void> {
    // The draft is still null here, so draw answers with placeholder rows. The second begin below
    // follows once draft and form are in place.
    this.page.begin()
    try {
      const { draft, lost } = await openDraft(this.jobId, this.phase)
      // The sheet was closed during the wait, so the loaded draft must not be put on a page that
      // is gone.
      if (open !== this) return
      // Whoever wants to start the job need not look at it first.
      if (draft.record.completed_at && this.onDone) return this.endElsewhere(draft)
      this.draft = draft
      // A completed record gets no form, and draw takes a draft without a form as view only.
      if (!draft.record.completed_at) this.form = this.fill(draft)
      if (lost) this.message = lostText(lost)
      this.page.begin()
    } catch (error) {
      console.warn('[inspection] not read:', error)
      if (open !== this) return
      this.page.close()
      showToast("This job's inspection could not be loaded. Check the connection and try again.", 'error')
    }
  }

  /**
   * The record is passed on as the same object and not as a copy, which is why keepDraft and
   * saveDraft need only the draft.
   */
  private fill(draft: Draft): Form {
    const form: Form = {
      record: draft.record,
      prevMarks: this.prevMarks(),
      edited: null,
      change: () => {
        // The request to finish the mark has been met once no mark is being edited. Other messages
        // stay, as a change to the form does not settle them.
        if (this.message === MARK_FIRST && !form.edited) this.message = ''
        keepDraft(draft)
        this.page.redraw()
        this.recheck()
      },
      save: () => void this.save(draft),
      addPhoto: (file) => addPhoto(this.jobId, this.phase, file),
    }
    return form
  }

  /** Photos arrive by themselves, and with them what others did to the record. */
  private readonly follow = () => {
    // A record completed elsewhere ends this sheet. In every other case only the error marks are
    // brought up to date, and without a form nothing happens.
    const { draft, form, isCompleting } = this
    if (form && draft?.record.completed_at && !isCompleting && !isOurs(draft)) this.endElsewhere(draft)
    else this.recheck()
  }

  private readonly recheck = () => this.form && recheckErrors(this.page.root, () => this.missing(this.form!))

  private prevMarks(): DamageMark[] {
    // Only an "after" inspection gets earlier marks to compare with. For "before" the answer is an
    // empty list.
    const before = findJob(this.jobId)?.inspections?.find(({ phase }) => phase === 'before')
    return this.phase === 'after' ? marksOf(before?.marks) : []
  }

  /** Answers why it is not saved, or with empty text. */
  private async save(draft: Draft): Promise<string> {
    try {
      await saveDraft(draft)
    } catch (error) {
      console.warn('[inspection] draft save failed:', error)
      // JobIsGone is sorted out first, since trying again cannot help there. Only an unanswered
      // request gets the advice to tap back again.
      if (error instanceof JobIsGone) return GIVEN_AWAY
      return isUnanswered(error) ? `${failureText('', error)} ${TRY_AGAIN}` : failureText(NOT_SAVED, error)
    }
    // After saving, the record can turn out to be completed although the sheet was still being
    // edited. The sheet then closes, and callers notice it by comparing `open`.
    if (draft.record.completed_at) this.endElsewhere(draft)
    return ''
  }

  /** The job goes on from what the other device recorded. */
  private endElsewhere(draft: Draft): void {
    // Several paths can find the same completion, such as follow and a save under way. The first
    // one closes the sheet, and this check stops the later ones from announcing it again.
    if (open !== this) return
    this.page.close()
    tellCompleted(draft)
  }

  private async leave(): Promise<void> {
    const { draft, form } = this
    // With nothing loaded, or only a completed record to look at, there is nothing to save.
    if (!draft || !form) return this.page.close()
    stopEditing(form)
    const back = this.page.root.querySelector<HTMLElement>('.fp-close')!
    const problem = await whileBusy(back, () => this.save(draft))
    // Save answers with a string, so undefined can only come from whileBusy and means there is no
    // result to act on.
    if (problem === undefined || open !== this) return
    // This must be read before the message is overwritten. A first failure is only shown; if the
    // next tap on back gives the same text, the person may leave unsaved after confirming. A
    // different failure counts as a first one again.
    const isSecondTry = this.message === problem
    if (problem) this.message = problem
    if (!problem || (isSecondTry && (await leavesUnsaved(problem)))) this.page.close()
    else this.page.redraw()
  }

  /**
   * currentTarget is taken from the event at once, because the browser resets it to null after
   * dispatch and the second whileBusy can come after a wait.
   */
  private async complete({ currentTarget }: Event): Promise<void> {
    const { draft, form } = this
    if (!draft || !form || this.isCompleting) return
    this.wasTried = true
    this.message = form.edited ? MARK_FIRST : ''
    this.page.redraw()
    // An unfinished mark blocks completion, so its editor is brought up instead of the list of
    // gaps.
    if (form.edited) return showEditor()
    if (waitsForOthers(draft)) await whileBusy(currentTarget as HTMLElement, () => this.save(draft))
    // The save above may have found the inspection completed elsewhere and closed the sheet.
    if (open !== this) return
    // The foot names everything that is missing.
    if (!showErrors(this.page.root, this.missing(form), () => undefined)) return
    // This is set before the redraw, so that the form is already inert when the request starts.
    // Only a failure resets it, since success closes the sheet.
    this.isCompleting = true
    this.page.redraw()
    try {
      const wasFirst = await whileBusy(currentTarget as HTMLElement, () => completeDraft(draft))
      if (!wasFirst) return this.endElsewhere(draft)
      this.page.close()
      this.onDone?.()
    } catch (error) {
      this.isCompleting = false
      this.message = failureText('Could not save the inspection:', error)
      this.page.redraw()
    }
  }

  /**
   * takePhotos goes first, so that gaps judges the record with its photos as they stand now. This
   * also runs while the foot is drawn, not just on a tap.
   */
  private missing({ record }: Form): Record<string, string> {
    takePhotos(record)
    return gaps(record)
  }

  private draw(): FullPageContent {
    const { draft, form } = this
    const job = findJob(this.jobId)
    const head = html`<div>
      <h2 class="fp-title" id="insp-title">${TITLES[this.phase]}</h2>
      <p class="row-sub">${job ? `Job #${job.jobNumber} · ${job.customer.name}` : nothing}</p>
    </div>`
    // The sheet has three states: no draft is loading, a draft without a form is view only, and
    // both together can be edited. In the last one the foot prefers the message, and lists the
    // gaps only after a first try with no mark open.
    if (!draft) return { head, body: placeholderRows('Loading the inspection…') }
    if (!form) return { head, body: this.done(draft) }
    return {
      head,
      body: html`<div class="stack-4 phone-width insp-cards" ?inert=${this.isCompleting}>${inspectionForm(form)}</div>`,
      foot: html`<div class="phone-width insp-foot">
        <p role="status">${this.message || (this.wasTried && !form.edited ? Object.values(this.missing(form)).join(' ') : '')}</p>
        <button type="button" class="btn btn-primary btn-block" @click=${(event: Event) => this.complete(event)}>
          Complete inspection
        </button>
      </div>`,
    }
  }

  private done({ record }: Draft): TemplateResult {
    const by = record.completed_by ? ` by ${record.completed_by}` : ''
    // completed_at is set here, because load leaves out the form only for a completed record. The
    // empty locale list means the device's own format, and the time is in its time zone.
    const when = new Date(record.completed_at!).toLocaleString([], { dateStyle: 'short', timeStyle: 'short' })
    return html`<div class="stack-4 phone-width insp-cards">
      ${noticeBar({ tone: 'ok', text: `Completed ${when}${by}. View only.` })}
      ${card({ label: TITLES[this.phase] }, recorded(record, this.prevMarks()))}
    </div>`
  }
}

/**
 * Load asks for this only when the count is not zero, so there is no wording for none.
 */
const lostText = (count: number) =>
  count === 1
    ? "1 photo didn't finish uploading last time — please retake it."
    : `${count} photos didn't finish uploading last time — please retake them.`

const leavesUnsaved = (problem: string) =>
  TovrenaEditSheet.confirm({
    title: 'Leave without saving?',
    message:
      problem === GIVEN_AWAY
        ? problem
        : keptText('What you did stays on this phone and is saved as soon as there is a connection.'),
    confirmLabel: 'Leave',
    cancelLabel: 'Stay',
  })
