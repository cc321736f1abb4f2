/** In the words of browsers: nobody knows whether the back end heard of the request. */
export const noAnswer = () => new TypeError('Failed to fetch')

/**
 * Asks the back end. Between it and the device stand others, such as a hotel's sign-in or a host's page for errors, and
 * they answer in its place, often with status 200. Such an answer must not count as stored, as refused or as empty.
 */
export const backEndFetch: typeof fetch = async (input, init) => {
  const answer = await fetch(input, init)
  if (!isOfBackEnd(answer)) throw noAnswer()
  return answer
}

/** The back end speaks JSON, also when it refuses, or sends a file. It says nothing only of what it has stored. */
function isOfBackEnd({ headers, ok, status }: Response): boolean {
  const type = headers.get('Content-Type')
  if (!type) return STORED.includes(status)
  return /json/i.test(type) || (ok && !/^text|html/i.test(type))
}

const STORED = [201, 204]
