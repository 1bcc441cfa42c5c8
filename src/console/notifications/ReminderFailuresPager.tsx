/*
 * Shows a report's failed reminders inside the notification's row, one page at a time. The state
 * keeps only the page that was asked for; the page in view is worked out from it on each render,
 * so a list that shrinks cannot leave the reader on a page that is gone.
 */
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import type { ReminderFailure } from './notification'

const PER_PAGE = 3

/** The recipients whose reminders failed, three at a time. */
export function ReminderFailuresPager({
  failures,
  onOpen,
}: {
  failures: readonly ReminderFailure[]
  /**
   * Left out when there is nothing to open; the "Registrants" button then goes too.
   */
  onOpen?: () => void
}) {
  const t = useTranslation()
  const [wantedPage, setPage] = useState(0)
  const total = failures.length
  const lastPage = Math.ceil(total / PER_PAGE) - 1
  // Seven failures make lastPage 2. The buttons carry aria-disabled, which by itself does not stop
  // a press, so "Next" may ask for page 3 and is held at 2. An empty list makes lastPage -1, and
  // the outer max keeps the page at 0.
  const page = Math.max(0, Math.min(wantedPage, lastPage))
  const start = page * PER_PAGE
  const end = Math.min(start + PER_PAGE, total)
  return (
    <div className="relative my-1 -mr-9 flex flex-col gap-2 rounded-lg border bg-background/40 p-2.5 text-xs">
      <ul className="flex flex-col gap-2">
        {failures.slice(start, end).map(({ name, email, reason }) => (
          <li key={email}>
            <p className="font-medium">{[name, email].filter(Boolean).join(' · ')}</p>
            <p className="text-muted-foreground">{t(reason)}</p>
          </li>
        ))}
      </ul>
      {lastPage > 0 && (
        <div className="flex items-center text-muted-foreground">
          <span aria-live="polite" className="flex-1 tabular-nums">
            {t('{start}–{end} of {total}', { start: start + 1, end, total })}
          </span>
          <Button variant="ghost" size="sm" aria-disabled={page === 0} onClick={() => setPage(page - 1)}>
            {t('Previous')}
          </Button>
          <Button
            variant="ghost"
            size="sm"
            aria-disabled={page === lastPage}
            onClick={() => setPage(page + 1)}
          >
            {t('Next')}
          </Button>
        </div>
      )}
      {onOpen && (
        <Button variant="outline" size="sm" onClick={onOpen}>
          {t('Registrants')}
        </Button>
      )}
    </div>
  )
}
