/**
 * What people typed on the page itself and did not save or send. It waits there while they look at something else, and goes
 * with the page. Open sheets ask for themselves.
 */
const parts: { name: string; isTyped: () => unknown }[] = []

/** The name goes into the question: "Not saved or sent yet: a message." */
export function holdTyped(name: string, isTyped: () => unknown): void {
  parts.push({ name, isTyped })
}

export const typedParts = (): string[] => parts.flatMap(({ name, isTyped }) => (isTyped() ? name : []))
