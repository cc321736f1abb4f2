/** Moves what `Date` tells in this process or, as a page's first script, on that page. It uses nothing from outside. */
export function moveClock(ahead: number): void {
  const realNow = Date.now
  // A frame that begins empty keeps its window when its page comes.
  if (realNow.name === 'movedNow') return
  const movedNow = () => realNow() + ahead
  Date.now = movedNow
  globalThis.Date = new Proxy(Date, {
    construct: (real, args, made) => Reflect.construct(real, args.length ? args : [movedNow()], made),
  })
  Object.defineProperty(performance, 'timeOrigin', { value: performance.timeOrigin + ahead })
}
