/**
 * What people typed and did not save or send. On the page itself it waits there while they look at something else; all of it
 * goes with the page.
 */
const parts: { name: string; isTyped: () => unknown }[] = []

/** The name goes into the question: "Not saved or sent yet: a message." */
export function holdTyped(name: string, isTyped: () => unknown): void {
  parts.push({ name, isTyped })
}

export const typedParts = (): string[] => parts.flatMap(({ name, isTyped }) => (isTyped() ? name : []))

const questions = [() => typedParts().length > 0]

/** For what else is gone with the page, and has a question of its own where people leave by a button. */
export function askBeforeUnload(isNeeded: () => boolean): void {
  questions.push(isNeeded)
}

let isGivenUp = false

/** To be called right before the page is left by someone who was asked already, or who can't stay. */
export function giveUpTyped(): void {
  isGivenUp = true
}

let isHandedOver = false

/** A call, a text or a mail opens beside the page. Chromium asks all the same, before anything else can run. */
window.addEventListener(
  'click',
  ({ target }) => {
    const link = target instanceof Element && target.closest('a')
    if (!link || !['tel:', 'sms:', 'mailto:'].includes(link.protocol)) return
    isHandedOver = true
    setTimeout(() => {
      isHandedOver = false
    })
  },
  true,
)

window.addEventListener('beforeunload', (event) => {
  if (!isGivenUp && !isHandedOver && questions.some((isNeeded) => isNeeded())) event.preventDefault()
})
