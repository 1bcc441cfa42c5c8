import { startTransition, useCallback, useState } from 'react'

interface Reach {
  first: number
  /** Few, because each step is styled, laid out and painted within one frame. */
  step: number
}

const ROWS: Reach = { first: 6, step: 3 }

/** The start of a long list; more of it follows whenever the element with `endRef` comes near the window. */
export function useRowsInReach<Row>(rows: readonly Row[], { first, step } = ROWS) {
  const [count, setCount] = useState(first)
  const hasMore = count < rows.length
  const endRef = useCallback(
    (end: Element | null) => {
      if (!end || !hasMore) return undefined
      const showMore = () => startTransition(() => setCount(count + step))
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
    [count, step, hasMore],
  )
  return { shown: rows.slice(0, count), endRef }
}
