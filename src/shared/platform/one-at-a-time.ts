/**
 * Runs a piece of work at most once at a time. Whoever asks while it runs gets one more run after it, shared by all who
 * ask until then: that run sees everything that was there when they asked.
 */
export function oneAtATime(work: () => Promise<void>): () => Promise<void> {
  let running: Promise<void> | null = null
  let waiting: Promise<void> | null = null
  const start = () => {
    waiting = null
    running = work().finally(() => {
      running = null
    })
    return running
  }
  return () => {
    if (waiting) return waiting
    if (!running) return start()
    waiting = running.then(start, start)
    return waiting
  }
}
