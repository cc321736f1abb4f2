import { InTurn } from '../platform/in-turn.ts'
import { showToast } from '../ui/layers/toast.ts'
import type { Records } from './collections.ts'

/**
 * The writes of one kind of record. Those of one record run one after the other, what the page shows of it holds
 * meanwhile, and after the last one it is read again.
 */
export class Writes<T extends { id: string }> {
  private readonly turns = new InTurn<string>()

  constructor(
    private readonly records: Records<T>,
    private readonly read: (id: string) => Promise<unknown>,
  ) {}

  /** A refusal is thrown. What was stored stays a success, also when the record can't be read afterwards. */
  async run<Answer>(id: string, write: () => PromiseLike<Answer>): Promise<Answer> {
    let answer: Answer
    try {
      answer = await this.records.write(id, () => this.turns.run(id, async () => write()))
    } catch (error) {
      // Earlier writes left the reading to this one, and when no answer came, nobody knows what is stored.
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
}
