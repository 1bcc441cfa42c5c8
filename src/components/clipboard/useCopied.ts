import { useEffect, useRef, useState } from 'react'
import { copyTextWithFallback } from '@/lib/platform/clipboard'

const SHOWN_MS = 2_000

/** Copies a text and says for a moment that it worked; a failure stays until the next try. */
export function useCopied(shownMs = SHOWN_MS): {
  outcome: 'copied' | 'failed' | null
  copy: (text: string) => Promise<boolean>
} {
  const [outcome, setOutcome] = useState<'copied' | 'failed' | null>(null)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const copy = async (text: string) => {
    clearTimeout(timer.current)
    setOutcome(null)
    const isCopied = await copyTextWithFallback(text)
    clearTimeout(timer.current)
    setOutcome(isCopied ? 'copied' : 'failed')
    if (isCopied) timer.current = setTimeout(() => setOutcome(null), shownMs)
    return isCopied
  }
  return { outcome, copy }
}
