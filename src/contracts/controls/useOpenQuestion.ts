import { useCallback, useEffect, useState } from 'react'

type Answer = (answer: boolean) => void

/** A question that is a dialog of its screen: `ask` opens it, `answer` closes it. A screen that goes answers no. */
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
