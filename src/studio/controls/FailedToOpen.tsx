import { useEffect } from 'react'
import { translate } from '@/lib/language/translate'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { toast } from '@/lib/toasts/toast'

/**
 * Tells the person that something didn't open, and lets the next press load it again. `onSaid` must
 * unmount this.
 */
export function FailedToOpen({ onSaid }: { onSaid: () => void }) {
  useEffect(() => {
    toast.error(translate('Something went wrong. Please try again.'))
    forgetFailedPages()
    onSaid()
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- said once
  }, [])
  return null
}
