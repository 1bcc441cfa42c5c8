import { Suspense, useEffect, useReducer, type ReactNode } from 'react'
import { endedLoads } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'

interface LoadBoundaryProps {
  /** Shown while something in it loads. */
  pending?: ReactNode
  children: ReactNode
}

/**
 * Shows a lazy part as soon as its code is there. React alone would keep the fallback for 300 ms,
 * and then wait for a pause between other updates, which can take many seconds on a busy live page.
 */
export function LoadBoundary({ pending, children }: LoadBoundaryProps) {
  const [, lookAgain] = useReducer((looks: number) => looks + 1, 0)
  return <Suspense fallback={<Pending lookAgain={lookAgain}>{pending}</Pending>}>{children}</Suspense>
}

function Pending({ lookAgain, children }: { lookAgain: () => void; children: ReactNode }) {
  const loads = useLive(endedLoads)
  useEffect(lookAgain, [loads, lookAgain])
  return children
}
