/** Local midnight of the device's day. Asked anew every time, because a console stays open for days. */
export function today(): Date {
  const now = new Date()
  return new Date(now.getFullYear(), now.getMonth(), now.getDate())
}
