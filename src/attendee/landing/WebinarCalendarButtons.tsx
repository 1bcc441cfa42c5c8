/*
 * Offers a coming webinar for the calendar in two ways: a link to a web calendar and an .ics file.
 * Both are built from one entry, read from the webinar together with the public address of the
 * current page, so they agree on title and times.
 */
import { CalendarPlus, Download } from 'lucide-react'
import type { AnyRecord } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { downloadBlob } from '@/lib/platform/downloadBlob'
import { openLinkInNewWindow } from '@/lib/platform/openLinks'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { buildCalendarTemplateLink } from '@/public/registration-form/calendarLink'
import { buildWebinarIcs, readCalendarEntry } from './webinarCalendar'

/** Puts a webinar that is still to come into the visitor's calendar. */
export function WebinarCalendarButtons({ webinar }: { webinar: AnyRecord }) {
  const t = useTranslation()
  const { pathname, search, hash } = window.location
  const entry = readCalendarEntry(webinar, toPublicAppUrl(pathname + search + hash))
  const { can_join: canJoin, is_live: isLive } = computeEventPageState(webinar)
  // Nothing is shown without a usable entry, nor once the webinar is live or can no longer be
  // joined.
  if (!entry || !canJoin || isLive) return null

  // `toISOString` gives the times in UTC, so the visitor's time zone does not shift them. If no
  // link comes out, the download button stands alone.
  const calendarLink = buildCalendarTemplateLink({
    title: entry.title,
    description: entry.description,
    date_time_start: new Date(entry.start).toISOString(),
    date_time_end: new Date(entry.end).toISOString(),
  })
  // The file is built on the click, not at each render.
  const download = () =>
    downloadBlob(new Blob([buildWebinarIcs(entry)], { type: 'text/calendar;charset=utf-8' }), 'event.ics')
  return (
    <div className="dark flex flex-wrap justify-center gap-3 border-t bg-card px-4 py-6 text-foreground">
      {calendarLink && (
        <Button variant="outline" size="lg" onClick={() => openLinkInNewWindow(calendarLink)}>
          <CalendarPlus aria-hidden />
          {t('Add to Calendar')}
        </Button>
      )}
      <Button variant="outline" size="lg" onClick={download}>
        <Download aria-hidden />
        {t('Download .ics file')}
      </Button>
    </div>
  )
}
