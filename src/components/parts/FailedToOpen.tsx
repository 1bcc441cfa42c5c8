import { useEffect } from 'react'
import { text, translate } from '@/lib/language/translate'
import { forgetFailedPages } from '@/lib/lazy/lazyPage'
import { toast } from '@/lib/toasts/toast'

/** After a release, the files of an older page are gone. */
const IN_A_FORM = text('This could not be loaded. If it fails again, save your work and reload the page.')

interface FailedToOpenProps {
  /** Must unmount this. */
  onSaid: () => void
  /** A reload would lose what people have entered. */
  isInForm?: boolean
}

/** Tells the person that something didn't open, and lets the next press load it again. */
export function FailedToOpen({ onSaid, isInForm = false }: FailedToOpenProps) {
  useEffect(() => {
    toast.error(translate(isInForm ? IN_A_FORM : 'Something went wrong. Please try again.'))
    forgetFailedPages()
    onSaid()
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- said once
  }, [])
  return null
}
