/** Lets the page answer to the person before it goes on. Behind other tabs browsers make a second of each pause. */
export async function pause(): Promise<void> {
  if (!document.hidden) await new Promise((resolve) => setTimeout(resolve))
}
