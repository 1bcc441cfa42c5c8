import { useEffect } from 'react'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { shownRun } from './shownRun'

const PostPurchaseAutomations = lazyExtra(() => import('./PostPurchaseAutomations'))

/** Shows what follows a purchase. Until there is one it loads nothing. */
export function PostPurchaseLayer() {
  const run = useLive(shownRun)
  // Open panels must not come back in the next room.
  useEffect(() => () => shownRun.set(null), [])
  return run && <PostPurchaseAutomations key={run.order.orderId} run={run} />
}
