export interface StorageError {
  message: string
  status?: number | undefined
  /** The true status: the request itself is answered with 400 for nearly everything. */
  statusCode?: string | undefined
}

/** The path was made for this file alone: when it is taken, only the first answer was lost. */
export const isTaken = ({ message }: StorageError) => /already exists/i.test(message)

const BUSY = [408, 423, 429]

/** Whether the storage said no for good. After everything else, which includes no answer, another try may work. */
export function isRefused({ status, statusCode }: StorageError): boolean {
  const code = Number(statusCode) || status || 0
  return code >= 400 && code < 500 && !BUSY.includes(code)
}
