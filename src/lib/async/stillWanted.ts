export interface StillWanted {
  /** Starts the next piece of work. Its signal aborts as soon as a later one starts or all of it ends. */
  begin: () => AbortSignal
  /** Nothing that runs is wanted any more. */
  end: () => void
}

/**
 * Answers the question after each wait: is this result still wanted? Only the latest piece of work is.
 *
 *     const signal = lookups.begin()
 *     const room = await fetchRoom(id, { signal })
 *     if (signal.aborted) return
 *
 * With `life`, everything also ends when the session, page or dialog around it does.
 */
export function createStillWanted(life?: AbortSignal): StillWanted {
  let current: AbortController | null = null
  const end = () => {
    life?.removeEventListener('abort', end)
    current?.abort()
    current = null
  }
  const begin = () => {
    end()
    current = new AbortController()
    if (life?.aborted) current.abort()
    else life?.addEventListener('abort', end)
    return current.signal
  }
  return { begin, end }
}
