/** In the words of browsers: nobody knows whether the back end heard of the request. */
export const noAnswer = () => new TypeError('Failed to fetch')

/**
 * Asks the back end. Between it and the device stand others, such as a hotel's sign-in or a host's page for errors, and
 * they answer in its place, often with status 200. Such an answer must not count as stored, as refused or as empty.
 */
export const backEndFetch: typeof fetch = async (input, init) => {
  const answer = await fetch(input, init)
  const type = answer.headers.get('Content-Type')
  // The back end sends no pages, and says why when it refuses.
  const isItsOwn = type ? !/^text\/html/i.test(type) : answer.ok
  if (!isItsOwn) throw noAnswer()
  return answer
}
