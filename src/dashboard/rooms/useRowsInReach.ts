import { startTransition, useCallback, useState } from 'react'

const FIRST_ROWS = 6
/** Few, because each step is styled, laid out and painted within one frame. */
const ROWS_PER_STEP = 3

/** The start of a long list; more of it follows whenever the element with `endRef` comes near the window. */
export function useRowsInReach<Row>(rows: readonly Row[]) {
  const [count, setCount] = useState(FIRST_ROWS)
  const hasMore = count < rows.length
  const endRef = useCallback(
    (end: Element | null) => {
      if (!end || !hasMore) return undefined
      const showMore = () => startTransition(() => setCount(count + ROWS_PER_STEP))
      const observer = new IntersectionObserver(
        (entries) => entries.some((entry) => entry.isIntersecting) && showMore(),
        {
          root: end.closest('main'),
          rootMargin: '1200px',
        },
      )
      observer.observe(end)
      return () => observer.disconnect()
    },
    [count, hasMore],
  )
  return { shown: rows.slice(0, count), endRef }
}
