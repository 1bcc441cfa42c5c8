import { Suspense, useEffect, useReducer, type ReactNode } from 'react'
import { endedLoads } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'

interface LoadBoundaryProps {
  /** Shown while something in it loads. */
  pending?: ReactNode
  children: ReactNode
}

/**
 * Shows a lazy part the moment that its code is there. React by itself keeps an empty place for 300 ms, and then waits
 * for a pause between all other changes, which a live page on a busy machine may not have for many seconds.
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
