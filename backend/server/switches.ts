/**
 * Switches that tests set to make outside services and single requests misbehave. Each holds for the next matching
 * call only, unless its value ends in `!`.
 */
export class Switches {
  private readonly values = new Map<string, string>()

  set(values: Record<string, string>): void {
    for (const [name, value] of Object.entries(values)) this.values.set(name, String(value))
  }

  clear(): void {
    this.values.clear()
  }

  /** The value set for this name, without its `!`; a value that holds once is used up. */
  take(name: string): string | undefined {
    const value = this.values.get(name)
    if (value === undefined || value.endsWith('!')) return value?.slice(0, -1)
    this.values.delete(name)
    return value
  }
}
