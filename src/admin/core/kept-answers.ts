import { html, type TemplateResult } from 'lit-html'
import type { Kind } from '../../shared/business/followed-kinds.ts'
import { follow } from '../../shared/business/followed-records.ts'
import { changed } from '../../shared/business/store.ts'
import { askAgain } from '../../shared/platform/ask-again.ts'
import { noticeBar } from '../../shared/ui/layers/notice.ts'

const KEPT_MS = 60_000

interface Kept<Answer> {
  /** The parts of the record that this was asked about. */
  parts: string
  at: number
  answer?: Answer
  failed?: boolean
}

/**
 * What a card has to ask for about its record, by the record's id. Drawing asks, and when the answer comes, the page is
 * drawn again. An answer counts for a minute, or until the record has other parts, and stays on screen until the next one
 * is there.
 */
export class KeptAnswers<Answer> {
  private readonly kept = new Map<string, Kept<Answer>>()

  /** `kinds` are those whose change by others makes every answer old. */
  constructor(
    private readonly ask: (id: string, parts: readonly string[]) => Promise<Answer>,
    kinds: readonly Kind[] = [],
  ) {
    if (kinds.length) follow({ kinds, readAgain: this.outdateAll })
  }

  of(id: string, parts?: readonly string[]): Answer | undefined {
    return this.current(id, parts).answer
  }

  /** The card's content, or why there is none. */
  draw(id: string, content: (answer: Answer) => TemplateResult): TemplateResult {
    const { answer, failed } = this.current(id)
    if (answer !== undefined) return content(answer)
    if (!failed) return html`<p role="status">Loading…</p>`
    const action = { label: 'Try again', onPress: () => this.outdate(id) }
    return noticeBar({ tone: 'warn', text: 'This could not be read.', action })
  }

  /** Something about the record was changed. */
  outdate(id: string): void {
    const known = this.kept.get(id)
    if (known) Object.assign(known, { at: 0, failed: false })
    changed()
  }

  private readonly outdateAll = (): void => {
    for (const known of this.kept.values()) known.at = 0
    changed()
  }

  private current(id: string, parts: readonly string[] = []): Kept<Answer> {
    const known = this.kept.get(id)
    const isCurrent = known?.parts === parts.join() && Date.now() - known.at < KEPT_MS
    return isCurrent ? known : this.read(id, parts, known)
  }

  private read(id: string, parts: readonly string[], known?: Kept<Answer>): Kept<Answer> {
    const asked: Kept<Answer> = { ...known, parts: parts.join(), at: Date.now() }
    this.kept.set(id, asked)
    void this.ask(id, parts)
      .then(
        (answer) => {
          Object.assign(asked, { answer, failed: false })
        },
        (error) => {
          console.warn('[card] not read:', error)
          asked.failed = true
          askAgain(error, this.outdateAll)
        },
      )
      .then(changed)
    return asked
  }
}
