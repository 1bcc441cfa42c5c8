import { useEffect } from 'react'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { unfinishedCheckout } from './unfinishedCheckout'

const LateCheckout = lazyExtra(() => import('./LateCheckout'))

/** Lets somebody finish the order at which the session has ended. Without one it loads nothing. */
export function UnfinishedOrder() {
  const checkout = useLive(unfinishedCheckout)
  // It must not come back after the next session.
  useEffect(() => () => unfinishedCheckout.set(null), [])
  return checkout && <LateCheckout checkout={checkout} onClose={() => unfinishedCheckout.set(null)} />
}
