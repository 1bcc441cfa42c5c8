interface Question<Answer> {
  /** Ends the asking; an answer that comes later is dropped. */
  signal: AbortSignal
  ask: (signal: AbortSignal) => Promise<Answer>
  /** Uses an answer and says in how many milliseconds to ask again; null ends the asking. */
  onAnswer: (answer: Answer) => number | null
  /** The same for a question that got no answer; `failures` counts those since the last answer. */
  onFailure: (error: unknown, failures: number) => number | null
}

/**
 * Asks the same question again and again, never twice at once. Returns a function that asks now
 * instead of waiting for the next turn, as when the page is looked at again.
 */
export function askAgain<Answer>({ signal, ask, onAnswer, onFailure }: Question<Answer>): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let failures = 0
  let isAsking = false
  let hasEnded = false

  const takeTurn = async () => {
    clearTimeout(timer)
    if (isAsking || hasEnded || signal.aborted) return
    isAsking = true
    const decide = await ask(signal).then(
      (answer) => () => {
        failures = 0
        return onAnswer(answer)
      },
      (error: unknown) => () => onFailure(error, (failures += 1)),
    )
    isAsking = false
    if (signal.aborted) return
    const delayMs = decide()
    if (delayMs === null) hasEnded = true
    else timer = setTimeout(askNow, delayMs)
  }
  const askNow = () => void takeTurn()

  signal.addEventListener('abort', () => clearTimeout(timer), { once: true })
  askNow()
  return askNow
}
