/** The way to pay that Collect Payment begins with, for as long as the page stays. */
export const preferred = { method: 'Cash' }
