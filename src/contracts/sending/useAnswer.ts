import { useCallback, useEffect, useState } from 'react'

type Ask<Answer> = (signal: AbortSignal) => Promise<Answer>

/** Reads one of the form's lists, and again whenever `ask` is another function. Memoise it; null asks nothing. */
export function useAnswer<Answer>(ask: Ask<Answer> | null) {
  const [last, setLast] = useState<{ ask: Ask<Answer>; answer?: Answer }>()
  const isAnswered = last?.ask === ask
  useEffect(() => {
    if (!ask || isAnswered) return undefined
    const life = new AbortController()
    void ask(life.signal)
      .catch(() => undefined)
      .then((answer) => life.signal.aborted || setLast({ ask, answer }))
    return () => life.abort()
  }, [ask, isAnswered])
  return {
    answer: isAnswered ? last.answer : undefined,
    isLoading: ask !== null && !isAnswered,
    hasFailed: isAnswered && last.answer === undefined,
    refresh: () => setLast(undefined),
  }
}

/** A list that is read a page at a time; `readPage` answers the entries and where the next page begins. */
export function usePages<Entry, Cursor>(
  readPage: (
    cursor: Cursor | undefined,
    signal: AbortSignal,
  ) => Promise<{ entries: Entry[]; next: Cursor | null }>,
) {
  const [before, setBefore] = useState<{ entries: Entry[]; cursor?: Cursor }>({ entries: [] })
  const page = useAnswer(useCallback((signal) => readPage(before.cursor, signal), [readPage, before]))
  const entries = [...before.entries, ...(page.answer?.entries ?? [])]
  const next = page.answer?.next
  return {
    ...page,
    entries,
    readMore: next ? () => setBefore({ entries, cursor: next }) : undefined,
    restart: () => setBefore({ entries: [] }),
  }
}
