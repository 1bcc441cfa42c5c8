/*
 * Lists webinars with their time, their state and a button that hands the start link to the
 * caller. One clock serves all rows, so their countdown labels are measured from the same moment.
 * A live webinar changes its label, colour and button text together.
 */
import { Play } from 'lucide-react'
import { textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card, CardDescription, CardTitle } from '@/components/ui/Card'
import { useTranslation } from '@/lib/language/translate'
import { formatEventTimeForVisitor } from '@/lib/time/eventTime'
import { useMinuteBoundaryClock } from '@/lib/time/useMinuteBoundaryClock'
import { isLiveSessionStatus } from '../sessionRecord'
import { sessionStartTimeLabel } from '../sessionStartTimeLabel'
import type { ScheduledSession } from '../webinarStarts'

export interface WebinarStartLinksPanelProps {
  /**
   * Shown in the given order and without filtering, so the caller must keep to the 30 days that
   * the heading promises.
   */
  webinars: readonly ScheduledSession[]
  /**
   * Receives the startUrl of the pressed row. A row without one has its button disabled, so an
   * empty link is not passed on.
   */
  onStart: (startLink: string) => void
}

/** The webinars that the host can start soon, each with its button. */
export function WebinarStartLinksPanel({ webinars, onStart }: WebinarStartLinksPanelProps) {
  const t = useTranslation()
  const now = useMinuteBoundaryClock()
  // With no webinars the card still appears, with a count of 0 and an empty list. A long list
  // scrolls inside the card instead of stretching the page.
  return (
    <Card className="p-4">
      <div className="flex items-start justify-between gap-3">
        <div>
          <CardTitle>{t('Webinar Start Links')}</CardTitle>
          <CardDescription>{t('Webinars you can start in the next 30 days.')}</CardDescription>
        </div>
        <Badge variant="secondary">{t('{count} ready', { count: webinars.length })}</Badge>
      </div>
      <ul className="mt-3 grid max-h-80 grid-cols-1 gap-2 overflow-y-auto lg:grid-cols-2">
        {webinars.map(({ id, title, start, timezone, status, startUrl }) => {
          // Decided by status alone: a webinar past its planned start keeps the start label until
          // its status says that it is live.
          const isLive = isLiveSessionStatus(status)
          return (
            <li key={id} className="flex flex-wrap items-center gap-3 rounded-lg border p-3">
              <div className="min-w-0 flex-1 basis-44 text-xs">
                <p className="truncate text-sm font-medium">{title}</p>
                <p className="text-muted-foreground">
                  {start
                    ? formatEventTimeForVisitor(start, textOf(timezone), { weekday: 'short' })
                    : t('No date')}
                </p>
                <p className={isLive ? 'text-success' : 'text-primary'}>
                  {isLive ? t('Live now') : sessionStartTimeLabel(start, now, { t })}
                </p>
              </div>
              <Button variant="outline" size="sm" disabled={!startUrl} onClick={() => onStart(startUrl)}>
                <Play aria-hidden />
                {isLive ? t('Join Webinar') : t('Start Webinar')}
              </Button>
            </li>
          )
        })}
      </ul>
    </Card>
  )
}
