import { useEffect } from 'react'
import { lazyExtra } from '@/lib/lazy/lazyPage'
import { useLive } from '@/lib/live/useLive'
import { checkouts, unfinishedCheckout } from './checkout/unfinishedCheckout'
import { unfinishedLead } from './lead-form/unfinishedLead'

const LateCheckout = lazyExtra(() => import('./checkout/LateCheckout'))
const LateLead = lazyExtra(() => import('./lead-form/LateLead'))

function forget() {
  checkouts.clear()
  unfinishedCheckout.set(null)
  unfinishedLead.set(null)
}

/**
 * Lets somebody finish the order or the lead form at which the session has ended, if `isOffered`.
 * Without one it loads nothing.
 */
export function UnfinishedForms({ isOffered }: { isOffered: boolean }) {
  const checkout = useLive(unfinishedCheckout)
  const hasLead = useLive(unfinishedLead, (lead) => lead !== null)
  // They must not come back after the next session, also if somebody has left this one before its end. At a
  // shared computer, the next person may come in from this page.
  useEffect(() => forget, [])
  if (!isOffered) return null
  return (
    <>
      {checkout && <LateCheckout checkout={checkout} onClose={() => unfinishedCheckout.set(null)} />}
      {hasLead && <LateLead />}
    </>
  )
}
