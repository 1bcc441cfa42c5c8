/*
 * Shows a notice as an alert or a quiet status, with a matching icon and colours, and translates
 * its message on the way.
 */
import { CircleAlert, CircleCheck } from 'lucide-react'
import { severityLook } from '@/components/ui/severity'
import { translateErrorMessage } from '@/lib/language/errorText'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { Notice } from '../session/signingState'

/** One calm sentence about what has happened. */
export function NoticeLine({ notice, className }: { notice: Notice | null; className?: string }) {
  const t = useTranslation()
  // Callers can pass the session's notice as it is, since null draws nothing.
  if (!notice) return null
  const Icon = notice.isAlert ? CircleAlert : CircleCheck
  const { box, ink } = severityLook(notice.isAlert ? 'error' : 'info')
  // The tab index of -1 allows code to focus the notice without adding a stop for the Tab key.
  return (
    <p
      role={notice.isAlert ? 'alert' : 'status'}
      data-focus="notice"
      tabIndex={-1}
      className={cn('flex gap-2.5 rounded-lg border px-3 py-2.5 text-left outline-none', box, className)}
    >
      <Icon aria-hidden className={cn('mt-0.5 size-4 shrink-0', ink)} />
      {translateErrorMessage(t, notice.message)}
    </p>
  )
}
