/** What an error of the back end means. Some errors bear a status, those of the database only a code. */
interface Failure {
  code?: unknown
  status?: number | undefined
  /** The storage's true status: the request itself is answered with 400 for nearly everything. */
  statusCode?: string | undefined
}

/** The session has to be renewed, the database can only be read, the answer took too long, or too much is going on. */
const LATER = [401, 405, 408, 423, 429]
/** The same, and faults of the server, as the database and the service before it name them. */
const LATER_CODE = /^(PGRST30|25|40|5[3578]|XX)/
/** There is no connection to the database, or it broke. */
const BROKEN_CODE = /^(PGRST00|08|57P)/

function meaningOf(error: unknown): 'refused' | 'later' | 'unknown' {
  const { code, status, statusCode } = (error ?? {}) as Failure
  const told = Number(statusCode) || status
  // Some server functions refuse inside a successful answer.
  if (told) return told >= 500 ? 'unknown' : LATER.includes(told) ? 'later' : 'refused'
  // Browsers number their own errors.
  if (typeof code !== 'string' || !code || BROKEN_CODE.test(code)) return 'unknown'
  return LATER_CODE.test(code) ? 'later' : 'refused'
}

/** Whether the back end said no for good. After everything else, which includes no answer, another try may work. */
export const isRefusal = (error: unknown) => meaningOf(error) === 'refused'

/** Whether it is sure that nothing was done. Otherwise nobody knows: only the answer may have been lost. */
export const isUndone = (error: unknown) => meaningOf(error) !== 'unknown'

/** The path was made for this file alone: when it is taken, only the first answer was lost. */
export const isTaken = ({ message }: { message: string }) => /already exists/i.test(message)
