/** For what is costly to work out and the same in each of an event's thousand mails. */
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
