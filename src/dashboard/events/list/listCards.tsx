/*
 * Renders the rows of the host's event list: a card for an event page, with its buttons, and a
 * plainer one for a webinar without a page. Both build one line of text from the start, the length
 * and further details, where empty parts drop out before joining. An event card with occurrences
 * adds a foldable list that renders the same event card again for each of them. What the buttons
 * do comes in through the actions object, so the cards keep no state but whether a series is
 * unfolded.
 */
import { Ban, ChevronDown, ClipboardList, Link2, Pencil, Play, Users } from 'lucide-react'
import { useState } from 'react'
import { textOf } from '@protocol/fields'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { invitingHostOf, scheduledSessionType } from '@/dashboard/sessions/sessionRecord'
import { textField } from '@/lib/api/answers'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { formatDay, formatTimeOfDay } from '@/lib/time/formats'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { isLiveStreamType } from '@/public/model/page/sessionNoun'
import { CardIconButton, ListCard } from './cardParts'
import { type EventListEntry, isUnlinkedEvent } from './eventList'
import type { EventListActions } from './useEventListActions'

/** Date and time in the given zone, or in this device's if that zone is unusable. */
function describeStart(t: Translate, start: number | null, zone = ''): string[] {
  // An array even for a single text, because the callers spread the result into their list of
  // parts.
  if (start === null) return [t('No date set')]
  const timeZone = resolveTimeZoneName(zone)
  return [formatDay(start, { timeZone }), formatTimeOfDay(start, { timeZone })]
}

/**
 * Leaves out a part that is zero: 90 gives "1h 30m", 60 gives "1h" and 45 gives "45m". An unknown
 * length of 0 gives an empty string, which the callers filter out.
 */
function describeLength(t: Translate, total: number): string {
  const [hours, minutes] = [Math.floor(total / 60), total % 60]
  return [hours > 0 && t('{hours}h', { hours }), minutes > 0 && t('{minutes}m', { minutes })]
    .filter(Boolean)
    .join(' ')
}

/**
 * Picks the wording only; EventActions passes the result through t. Types other than webinars and
 * live streams read "Join" whether or not they are live.
 */
function goLiveLabel(type: string, isLive: boolean): string {
  if (type === 'webinar') return isLive ? text('Join Live') : text('Start Webinar')
  if (isLiveStreamType(type)) return isLive ? text('Join Live') : text('Go Live')
  return text('Join')
}

interface CardProps {
  entry: EventListEntry
  actions: EventListActions
}

/** An event page with what can be done with it; a series unfolds its other events. */
export function EventListCard({ entry, actions, isChild = false }: CardProps & { isChild?: boolean }) {
  const t = useTranslation()
  const { raw: event, session, startTime, minutes } = entry
  // The page's own type comes first, then that of its linked session. "other" remains for a page
  // that has neither.
  const type = textField(event, 'type', 'event_type') || (session ? scheduledSessionType(session) : 'other')
  const zone = textOf(event.timezone)
  // Underscores are replaced for display only, as in "America/New York"; describeStart needs the
  // zone name unchanged.
  const when = [...describeStart(t, startTime, zone), describeLength(t, minutes), zone.replaceAll('_', ' ')]
  const badges = (
    <>
      {Boolean(event.recurring_rule_id) && !isChild && <Badge variant="secondary">{t('Series')}</Badge>}
      {isUnlinkedEvent(event) && (
        <Badge
          variant="warning"
          title={t('No live room or webinar is connected yet. You can still connect one before going live.')}
        >
          {t('Not connected')}
        </Badge>
      )}
    </>
  )
  // The unfolded list sits inside the same list item as its card, so a series stays one item of
  // the outer list.
  return (
    <li>
      <ListCard entry={entry} type={type} when={when.filter(Boolean).join(' · ')} badges={badges}>
        <EventActions entry={entry} actions={actions} type={type} />
      </ListCard>
      {entry.occurrences.length > 0 && <Occurrences entry={entry} actions={actions} />}
    </li>
  )
}

/**
 * Each button has its own condition, and the links decide as much as the status does. Without a
 * start link there is no start button, even if the page state allows starting.
 */
function EventActions({ entry, actions, type }: CardProps & { type: string }) {
  const t = useTranslation()
  const { raw: event, liveStatus } = entry
  const { startLink, joinLink } = actions.linksOf(entry)
  // A page without a visibility value counts as public; only the exact value "private" hides the
  // copy buttons.
  const isPublic = event.visibility !== 'private'
  // The pages of other events take no registrations: they tell visitors to ask the host for a link.
  const takesRegistrations = type === 'webinar' || event.require_registration === true
  const infoPage = takesRegistrations ? '' : entry.registrationUrl
  // The join link wins, and the page address stands in only for events without registration. A
  // webinar without a join link therefore shows just the registration button, and one with a join
  // link shows both.
  const visitorLink = joinLink || infoPage
  // Changes the label and the emphasis of the start button, not whether it appears.
  const isLive = liveStatus === 'live'
  // Attendees and editing are offered in every phase. A missed event can still be made
  // unavailable, since its phase is neither "cancelled" nor "past".
  return (
    <>
      {computeEventPageState(event).can_start && startLink && (
        <Button
          size="sm"
          variant={isLive ? 'default' : 'outline'}
          className="max-sm:w-full sm:mr-2"
          onClick={() => actions.goLive(startLink)}
        >
          <Play aria-hidden />
          {t(goLiveLabel(type, isLive))}
        </Button>
      )}
      {isPublic && visitorLink && (
        <CardIconButton title={t('Copy link')} onClick={() => void actions.copyJoinLink(visitorLink)}>
          <Link2 aria-hidden />
        </CardIconButton>
      )}
      {isPublic && takesRegistrations && (
        <CardIconButton
          title={t('Copy registration link')}
          onClick={() => void actions.copyRegistration(entry)}
        >
          <ClipboardList aria-hidden />
        </CardIconButton>
      )}
      <CardIconButton
        title={t('View attendees')}
        variant="primary"
        onClick={() => actions.viewAttendees(entry)}
      >
        <Users aria-hidden />
      </CardIconButton>
      <CardIconButton title={t('Edit')} onClick={() => actions.edit(entry)}>
        <Pencil aria-hidden />
      </CardIconButton>
      {liveStatus !== 'cancelled' && liveStatus !== 'past' && (
        <CardIconButton
          title={t('Make page unavailable')}
          variant="danger"
          onClick={() => void actions.cancel(entry)}
        >
          <Ban aria-hidden />
        </CardIconButton>
      )}
    </>
  )
}

/**
 * Nesting ends after one level: foldSeries fills occurrences only on the head of a series, and the
 * entries inside keep their empty list.
 */
function Occurrences({ entry: { occurrences }, actions }: CardProps) {
  const t = useTranslation()
  const [isOpen, setIsOpen] = useState(false)
  // The head is not among the occurrences, so a series of three events reads "2 more dates".
  const count = occurrences.length
  return (
    <div className="ml-3 border-l pt-1 pl-2 sm:ml-11 sm:pl-4">
      <Button
        variant="ghost"
        size="sm"
        className="text-muted-foreground"
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <ChevronDown aria-hidden className={isOpen ? 'rotate-180' : undefined} />
        {t(count === 1 ? '{count} more date' : '{count} more dates', { count })}
      </Button>
      {isOpen && (
        <ul className="mt-1 grid grid-cols-1 gap-2 motion-safe:animate-fade-in">
          {occurrences.map((one) => (
            <EventListCard key={one.id} entry={one} actions={actions} isChild />
          ))}
        </ul>
      )}
    </div>
  )
}

/** A webinar that no event page announces. It is managed in the schedule. */
export function WebinarListCard({ entry, actions }: CardProps) {
  const t = useTranslation()
  const host = invitingHostOf(entry.raw)
  // No zone is passed here, unlike on an event card, so describeStart works with its empty default
  // and no zone name is shown.
  const when = [
    ...describeStart(t, entry.startTime),
    describeLength(t, entry.minutes),
    host && t('Hosted by {name}', { name: host }),
  ]
  // The button needs a registration address, because copyRegistration copies that field as it is.
  return (
    <li>
      <ListCard entry={entry} type="webinar" when={when.filter(Boolean).join(' · ')}>
        {entry.registrationUrl && (
          <CardIconButton
            title={t('Copy attendee link')}
            onClick={() => void actions.copyRegistration(entry)}
          >
            <Link2 aria-hidden />
          </CardIconButton>
        )}
      </ListCard>
    </li>
  )
}
