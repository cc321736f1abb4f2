import type { TemplateResult } from 'lit-html'
import { noticeBar } from '../layers/notice.ts'

/**
 * Draws one part of a page. One that can't be drawn, because of a record that nobody foresaw, says so in its place: else the
 * whole page would stand still, with the payments and changes that others make meanwhile.
 */
export function part<Part>(draw: () => Part): Part | TemplateResult {
  try {
    return draw()
  } catch (error) {
    console.error('[Page] a part was not drawn', error)
    return noticeBar({ tone: 'danger', text: 'This part can’t be shown. Everything else goes on.' })
  }
}
