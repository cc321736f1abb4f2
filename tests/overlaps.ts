/*
 * Checks a page's layout from inside the browser and hands back readable names of what is wrong;
 * an empty list means nothing was found. Each check runs within page.evaluate, which sends only
 * the function's source, so its helpers have to stand inside it. Positions are relative to the
 * window as it is scrolled at that moment.
 */
import type { Page } from '@playwright/test'

/** Pairs of texts on the page that lie on each other. What a solid surface covers is out of sight and doesn't count. */
export function overlappingTexts(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    interface Seen {
      text: string
      element: Element
      box: DOMRect
    }

    // Boxes that don't meet give a size of 0, never a negative one: 0–10 and 20–30 yield left 20,
    // right 10, width 0.
    const between = (a: DOMRect, b: DOMRect) => {
      const [left, top] = [Math.max(a.left, b.left), Math.max(a.top, b.top)]
      const [right, bottom] = [Math.min(a.right, b.right), Math.min(a.bottom, b.bottom)]
      return new DOMRect(left, top, Math.max(0, right - left), Math.max(0, bottom - top))
    }
    // Up to 2 pixels don't count, so neighbours that barely touch are no overlap.
    const isThere = ({ width, height }: DOMRect) => width > 2 && height > 2

    /** The part that scroll boxes leave in sight, without the blank above and below the letters. */
    function inSight(element: Element, line: DOMRect): DOMRect {
      const blank = line.height * 0.2
      let box = new DOMRect(line.x, line.y + blank, line.width, line.height - 2 * blank)
      for (let at: Element | null = element; at && at !== document.body; at = at.parentElement) {
        const { overflow, clipPath } = getComputedStyle(at)
        if (clipPath !== 'none') return new DOMRect()
        if (overflow !== 'visible') box = between(box, at.getBoundingClientRect())
      }
      return between(box, new DOMRect(0, 0, innerWidth, innerHeight))
    }

    function isCovered(spot: DOMRect, a: Element, b: Element): boolean {
      // Goes from the topmost element down at the middle of the overlap. Reaching one that holds
      // both texts means nothing solid lay above. A translucent colour reads rgba( and doesn't
      // cover.
      for (const at of document.elementsFromPoint(spot.x + spot.width / 2, spot.y + spot.height / 2)) {
        if (at.contains(a) && at.contains(b)) return false
        const { backgroundColor, backgroundImage } = getComputedStyle(at)
        if (backgroundImage !== 'none' || /^rgb\(/.test(backgroundColor)) return true
      }
      return false
    }

    const seen: Seen[] = []
    const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT)
    for (let node = texts.nextNode(); node; node = texts.nextNode()) {
      const element = node.parentElement!
      const text = node.textContent!.trim()
      if (!text || !element.checkVisibility({ visibilityProperty: true }) || element.closest('option')) continue
      const range = document.createRange()
      range.selectNodeContents(node)
      // Wrapped text gives a box for each line, not one large box around them all.
      for (const line of range.getClientRects()) {
        const box = inSight(element, line)
        if (isThere(box)) seen.push({ text, element, box })
      }
    }
    // Looking only at later entries reports each pair once.
    return seen.flatMap((a, at) =>
      seen
        .slice(at + 1)
        .filter((b) => a.element !== b.element && isThere(between(a.box, b.box)))
        .filter((b) => !isCovered(between(a.box, b.box), a.element, b.element))
        .map((b) => `${a.text} × ${b.text}`),
    )
  })
}

/** Buttons, links and fields that begin or end beside the window, where nobody can press them or scroll to them. */
export function outOfReach(page: Page): Promise<string[]> {
  return page.evaluate(() => {
    const scrolls = (element: Element) => {
      for (let at = element.parentElement; at && at !== document.body; at = at.parentElement) {
        if (/auto|scroll/.test(getComputedStyle(at).overflowX) && at.scrollWidth > at.clientWidth) return true
      }
      return false
    }
    return [...document.querySelectorAll('button, a[href], input, textarea, select')]
      .filter((control) => {
        const { left, right, width } = control.getBoundingClientRect()
        // Allows 8 pixels beyond either edge, and skips what a sideways scrolling box can bring
        // into view.
        return width > 1 && (left < -8 || right > innerWidth + 8) && control.checkVisibility() && !scrolls(control)
      })
      .map((control) => control.getAttribute('aria-label') ?? control.textContent?.trim() ?? control.id)
  })
}
