import { useEffect, useState } from 'react'

/** A mark such as "Copied!" that goes by itself: whether it is shown, and the call that shows it anew. */
export function useBriefly(shownMs = 2_000): [isShown: boolean, show: () => void] {
  const [showing, setShowing] = useState<object | null>(null)
  useEffect(() => {
    const timer = showing ? setTimeout(() => setShowing(null), shownMs) : undefined
    return () => clearTimeout(timer)
  }, [showing, shownMs])
  return [showing !== null, () => setShowing({})]
}
