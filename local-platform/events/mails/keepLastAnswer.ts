/**
 * Remembers the last result of a slow function. An event's thousand mails all need the same one.
 */
export function keepLastAnswer<Question extends (string | number)[]>(
  work: (...question: Question) => string,
) {
  let last = { key: '', answer: '' }
  return (...question: Question): string => {
    const key = JSON.stringify(question)
    if (key !== last.key) last = { key, answer: work(...question) }
    return last.answer
  }
}
