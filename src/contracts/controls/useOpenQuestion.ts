import { useCallback, useEffect, useState } from 'react'

type Answer = (answer: boolean) => void

/**
 * A question that a screen asks in its own dialog: `ask` opens it, `answer` closes it. When the
 * screen goes away, the answer is no.
 */
export function useOpenQuestion() {
  const [settle, setSettle] = useState<Answer | null>(null)
  useEffect(() => () => settle?.(false), [settle])
  return {
    isOpen: settle !== null,
    ask: useCallback(() => new Promise<boolean>((resolve) => setSettle(() => resolve)), []),
    answer: (answer: boolean) => {
      settle?.(answer)
      setSettle(null)
    },
  }
}
