import { useEffect } from 'react'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { unfinishedCheckout } from './unfinishedCheckout'

const LateCheckout = lazyExtra(() => import('./LateCheckout'))

/**
 * Lets somebody finish the order at which the session has ended, if `isOffered`. Without an order it
 * loads nothing.
 */
export function UnfinishedOrder({ isOffered }: { isOffered: boolean }) {
  const checkout = useLive(unfinishedCheckout)
  // It must not come back after the next session, also if somebody has left this one before its end.
  useEffect(() => () => unfinishedCheckout.set(null), [])
  return (
    isOffered && checkout && <LateCheckout checkout={checkout} onClose={() => unfinishedCheckout.set(null)} />
  )
}
