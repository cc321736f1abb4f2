/*
 * Draws the head of the job page: number and title, the menu of further actions, the status bar
 * and the line that says when the job is. Title and time are also the way into their editors, for
 * people who may update jobs. While the title editor is open, the heading stays in the markup for
 * screen readers, because the page takes its name from the id `jd-title`.
 */
import { html, type TemplateResult } from 'lit-html'
import { jobTitle } from '../../shared/business/job-view.ts'
import { canDo } from '../../shared/business/person.ts'
import type { JobRecord } from '../../shared/business/records/job.ts'
import { icon } from '../../shared/ui/page/icons.ts'
import { editButton } from './editable-card.ts'
import { moreButton } from './job-menu.ts'
import { scheduleEditor } from './schedule-editor.ts'
import { statusBar, statusLine } from './status-bar.ts'
import { isTitleOpen, openTitleEditor, titleEditor } from './title-editor.ts'

/** What the job is called and how far it is. */
export function jobHead(job: JobRecord): TemplateResult {
  return html`<div class="jp-name">
      <h2 class=${isTitleOpen(job) ? 'sr-only' : 'fp-title'} id="jd-title">
        <span class="jp-number">#${job.jobNumber}</span> ${jobTitle(job)}
      </h2>
      ${isTitleOpen(job) ? titleEditor() : editButton('Edit job title', () => openTitleEditor(job), 'jp-edit-title')}
    </div>
    ${moreButton(job)}
    <div class="fp-below jp-state">${statusBar(job)} ${when(job)}</div>`
}

/** Moving a job is what people open its page for most of all. */
function when(job: JobRecord): TemplateResult {
  // Without the right to update, the same text keeps its id but becomes a plain paragraph.
  if (!canDo('jobs', 'update')) return html`<p class="jp-when" id="jd-when">${statusLine(job)}</p>`
  return html`<button type="button" class="btn btn-text jp-when" id="jd-when" @click=${() => scheduleEditor.open(job)}>
    ${icon('cal', 'sm')}${statusLine(job)}
  </button>`
}
