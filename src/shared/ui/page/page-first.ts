import './theme-first.ts'

/** Runs inline in the head of pages that ask for it with `<!-- theme first -->`, while the app's code is on its way. */

// Browsers take longer over the first date in a time zone than over thousands after it. Nobody waits for it now.
setTimeout(() => new Intl.DateTimeFormat('en-US', { timeZone: 'America/New_York' }).format())
