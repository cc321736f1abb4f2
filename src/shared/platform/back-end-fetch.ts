/** In the words of browsers: nobody knows whether the back end heard of the request. */
export const noAnswer = () => new TypeError('Failed to fetch')

/**
 * Asks the back end. Between it and the device stand others, such as a hotel's sign-in or a host's page for errors, and
 * they answer in its place, often with status 200. Such an answer must not count as stored, as refused or as empty.
 */
export const backEndFetch: typeof fetch = async (input, init) => {
  const answer = await fetch(input, init)
  if (!(await isOfBackEnd(answer))) throw noAnswer()
  return answer
}

/** The back end speaks JSON, also when it refuses, or sends a file. It says nothing only of what it has stored. */
async function isOfBackEnd(answer: Response): Promise<boolean> {
  const { headers, ok, status } = answer
  const type = headers.get('Content-Type')
  if (!type) return STORED.includes(status)
  // A server function that doesn't name the type sends its JSON as this.
  if (/^text\/plain/i.test(type)) return holdsObject(answer.clone())
  return /json/i.test(type) || (ok && !/^text|html/i.test(type))
}

const holdsObject = (answer: Response) =>
  answer.json().then(
    (value) => typeof value === 'object' && value !== null,
    () => false,
  )

const STORED = [201, 204]
