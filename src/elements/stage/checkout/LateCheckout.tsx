/*
 * Shows an already begun checkout in a fixed layer that lets clicks through, and mounts the
 * post-purchase layer beside it.
 */
import { useEffect } from 'react'
import { PostPurchaseLayer } from './after-purchase/PostPurchaseLayer'
import type { Checkout } from './Checkout'
import { CheckoutPanel } from './panel/CheckoutPanel'

/** A checkout outside its session, over the whole page. */
export default function LateCheckout({ checkout, onClose }: { checkout: Checkout; onClose: () => void }) {
  // The empty room replaces the session's callbacks, so later orders are bound to none; the
  // returned function marks the panel closed on unmount.
  useEffect(() => checkout.open({}), [checkout])
  return (
    <>
      <div className="pointer-events-none fixed inset-0 z-40 text-left">
        <CheckoutPanel checkout={checkout} onClose={onClose} />
      </div>
      <PostPurchaseLayer />
    </>
  )
}
