import { InTurn } from '../platform/in-turn.ts'
import { isUnanswered, NoAnswer } from '../platform/rows.ts'
import { showToast } from '../ui/layers/toast.ts'
import type { Records } from './collections.ts'

/** Gets the record as it was read, or nothing where it left the page. */
type Find<T, Answer> = (record: T | undefined) => Answer | undefined | Promise<Answer | undefined>

/**
 * The writes of one kind of record. Those of one record run one after the other, what the page shows of it holds
 * meanwhile, and after the last one it is read again.
 */
export class Writes<T extends { id: string }> {
  private readonly turns = new InTurn<string>()

  constructor(
    private readonly records: Records<T>,
    private readonly read: (id: string) => Promise<T | undefined>,
  ) {}

  /**
   * A refusal is thrown. What was stored stays a success, also when the record can't be read afterwards, and also when only
   * its answer got lost: `find` says what the write would have answered, once the record shows that it is stored.
   */
  async run<Answer>(id: string, write: () => PromiseLike<Answer>, find?: Find<T, Answer>): Promise<Answer> {
    let answer: Answer
    try {
      answer = await this.records.write(id, () => this.turns.run(id, async () => write()))
    } catch (error) {
      if (isUnanswered(error)) return this.look(id, error, find)
      // Earlier writes left the reading to this one.
      if (!this.turns.isBusy(id)) this.read(id).catch(() => undefined)
      throw error
    }
    if (!this.turns.isBusy(id)) {
      await this.read(id).catch((error) => {
        console.error('[business] saved, but not read again:', error)
        showToast('Saved. Reload to see it.')
      })
    }
    return answer
  }

  private async look<Answer>(id: string, error: unknown, find?: Find<T, Answer>): Promise<Answer> {
    console.warn('[business] no answer:', error)
    const found = await this.read(id)
      .then((record) => find?.(record))
      .catch(() => undefined)
    if (found === undefined) throw error instanceof Error && 'answered' in error ? error : new NoAnswer()
    return found
  }
}
