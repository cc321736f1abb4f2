let draw: () => void = () => undefined

/** The calendar's one redraw, from the page's memory alone. Every control ends in it. */
export const renderCalendarViews = () => draw()

export function whenRedrawn(drawCalendar: () => void): void {
  draw = drawCalendar
}
