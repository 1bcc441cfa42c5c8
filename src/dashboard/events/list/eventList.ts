import { type AnyRecord, firstField, numberOf, recordOf } from '@protocol/fields'
import {
  getScheduledSessionId,
  scheduledSessionRegistrationUrl,
  scheduledSessionType,
  type SessionRecord,
} from '@/dashboard/sessions/sessionRecord'
import { textField } from '@/lib/api/answers'
import { translate } from '@/lib/language/translate'
import { createPageUrl } from '@/lib/links/pageUrl'
import { toPublicAppUrl } from '@/lib/links/publicAppUrl'
import { computeEventPageState } from '@/public/model/event-state/computeEventPageState'
import { findLinkedSession, mergeEventPageWithSession } from '@/public/model/event-state/eventPageRecord'
import { isPastScheduledEnd } from '@/public/model/event-state/eventQuestions'
import { heldStartOf } from '@/public/model/event-state/heldStart'
import { readPageStart } from '@/public/model/event-state/readEventStart'
import { toInstant } from '@/public/model/eventFields'
import { firstId } from '../attendees/attendee'

type Fields = Readonly<AnyRecord>

export type LandingStatus = 'published' | 'draft' | 'not_configured'
/** "missed" is an event whose time has passed without anybody holding it: it can still be started or taken back. */
export type EventPhase = 'upcoming' | 'live' | 'missed' | 'past' | 'draft' | 'cancelled'

/** An event page or a webinar as the host's list shows it. */
export interface EventListEntry {
  source: 'event' | 'webinar'
  id: string
  title: string
  startTime: number | null
  /** The planned length; 0 when it is unknown, or the start is not the planned one. */
  minutes: number
  /** Null for other hosts' webinars: their presenters are not told about the page. */
  landingStatus: LandingStatus | null
  liveStatus: EventPhase
  registrationUrl: string
  raw: Fields
  /** The session that an event page announces. */
  session: SessionRecord | null
  /** The later events of a series. */
  occurrences: EventListEntry[]
}

const SESSION_LINKS = ['linked_meeting_id', 'linkedMeetingId', 'meeting_id', 'meetingId', 'room_id', 'roomId']
const OTHER_LINKS = ['webinar_id', 'webinarId', 'scheduled_meeting_id', 'scheduledMeetingId']

/** Whether an event page has neither a room nor a webinar behind it. */
export const isUnlinkedEvent = (event: Fields): boolean =>
  ![...SESSION_LINKS, ...OTHER_LINKS].some((name) => event[name])

/** Whether people can register on an event's page. */
export function eventLandingStatus(event: Fields): LandingStatus {
  // Without a switch, a page takes registrations if it announces a session or is a campaign.
  const isEnabled =
    firstField(event, 'registrationEnabled', 'registration_enabled') ??
    (!isUnlinkedEvent(event) || textField(event, 'landingPageSlug') !== '')
  if (!isEnabled) return 'not_configured'
  return textField(event, 'page_status', 'status') === 'draft' ? 'draft' : 'published'
}

/** Whether a webinar has a page of its own design. */
function webinarLandingStatus(webinar: Fields): LandingStatus {
  const blocks = [webinar.registration_page_content, webinar.event_landing_page_settings]
  const hasContent = blocks.some((block) => Object.keys(recordOf(block)).length > 0)
  return textField(webinar, 'layout_type') || hasContent ? 'published' : 'not_configured'
}

function liveStatusOf(record: Fields, session: SessionRecord | null, now: number): EventPhase {
  const { lifecycle } = computeEventPageState(record, now)
  // People can watch an on-demand event at any time, also after the session recorded for it.
  const isOnDemand = record.format === 'evergreen'
  if (lifecycle === 'ended') return isOnDemand ? 'upcoming' : 'past'
  if (lifecycle !== 'published') return lifecycle
  const goesOn = isOnDemand || session?.recurringEvent === true
  return !goesOn && isPastScheduledEnd(record, now) ? 'missed' : 'upcoming'
}

/** An event that was held at another time gets its real start, to which the planned length does not belong. */
function timesOf(session: SessionRecord | null, raw: Fields, plannedStart: unknown) {
  const heldStart = heldStartOf(session)
  return heldStart === null
    ? { startTime: toInstant(plannedStart), minutes: numberOf(raw.duration_minutes) }
    : { startTime: heldStart, minutes: 0 }
}

function eventEntry(page: Fields, sessions: readonly SessionRecord[], now: number): EventListEntry {
  const session = findLinkedSession(page, sessions)
  const raw = mergeEventPageWithSession(page, session)
  const id = firstId(raw, 'id', '_id')
  return {
    source: 'event',
    id,
    title: textField(raw, 'name', 'title') || translate('Untitled Event'),
    ...timesOf(session, raw, readPageStart(raw, session, now)),
    landingStatus: eventLandingStatus(raw),
    liveStatus: liveStatusOf(raw, session, now),
    registrationUrl: id && toPublicAppUrl(createPageUrl(`EventLanding?id=${id}`)),
    raw,
    session,
    occurrences: [],
  }
}

const webinarEntry = (raw: SessionRecord, now: number): EventListEntry => ({
  source: 'webinar',
  id: getScheduledSessionId(raw),
  title: textField(raw, 'title', 'internal_name', 'roomName') || translate('Untitled Webinar'),
  ...timesOf(raw, raw, firstField(raw, 'scheduledStartTime', 'scheduled_start')),
  landingStatus: raw.presenterOnly ? null : webinarLandingStatus(raw),
  liveStatus: liveStatusOf(raw, raw, now),
  registrationUrl: scheduledSessionRegistrationUrl(raw),
  raw,
  session: null,
  occurrences: [],
})

/** Whether something is running or still to come. */
export const isAhead = ({ liveStatus }: EventListEntry): boolean => ['upcoming', 'live'].includes(liveStatus)

/** Where an event is edited. A campaign has an editor of its own: the event form would take its layout and format away. */
export const eventEditPath = ({ id, raw }: Pick<EventListEntry, 'id' | 'raw'>): string =>
  createPageUrl(
    textField(raw, 'landingPageSlug') ? `Dashboard?tab=event-landing&edit=${id}` : `NewEvent?edit=${id}`,
  )

const byStart = (one: EventListEntry, other: EventListEntry) =>
  (one.startTime ?? Number.MAX_SAFE_INTEGER) - (other.startTime ?? Number.MAX_SAFE_INTEGER)

/** One entry for each series: its next event stands for it, and its last when all are over. */
function foldSeries(events: readonly EventListEntry[]): EventListEntry[] {
  const series = new Map<string, EventListEntry[]>()
  for (const entry of events.toSorted(byStart)) {
    const key = firstId(entry.raw, 'recurring_rule_id') || entry.id
    series.set(key, [...(series.get(key) ?? []), entry])
  }
  return [...series.values()].flatMap((all) => {
    const head = all.find(isAhead) ?? all.at(-1)
    return head ? [{ ...head, occurrences: all.filter((one) => one !== head) }] : []
  })
}

/** The host's events and webinars in their groups. A webinar that an event page announces is listed once, as that page. */
export function groupEventList(pages: readonly Fields[], sessions: readonly SessionRecord[], now: number) {
  const events = pages.map((page) => eventEntry(page, sessions, now))
  const announced = new Set(events.map(({ session }) => session))
  const webinars = sessions
    .filter((session) => scheduledSessionType(session) === 'webinar' && !announced.has(session))
    .map((session) => webinarEntry(session, now))
  const entries = [...foldSeries(events), ...webinars].toSorted(byStart)
  const withStatus = (...statuses: EventPhase[]) =>
    entries.filter(({ liveStatus }) => statuses.includes(liveStatus))
  return {
    live: withStatus('live'),
    upcoming: withStatus('upcoming'),
    drafts: withStatus('draft'),
    past: withStatus('past', 'missed', 'cancelled').toReversed(),
  }
}
