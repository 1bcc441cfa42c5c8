import type { AnyRecord } from '@protocol/fields'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { findLinkedSession, mergeEventPageWithSession } from '@/public/model/event-state/eventPageRecord'
import { registrationWindow } from '@/public/model/event-state/registrationWindow'
import { liveViewerPath } from '@/public/model/join/joinPaths'
import type { Platform } from '../platform'
import { eventPagesIn, type EventRecord, readFirst, firstText, sessionsIn } from './eventRecords'
import { needsRegistration } from './eventSettings'

/** What a stranger may learn of an event, by the name in the answer and those in the record. */
const STATE_FIELDS = {
  title: ['title', 'name'],
  session_type: ['session_type'],
  scheduled_start: ['scheduled_start', 'scheduledStartTime', 'date_time_start'],
  scheduled_end: ['scheduled_end', 'scheduledEndTime'],
  duration_minutes: ['duration_minutes', 'duration'],
  timezone: ['timezone'],
  recurringEvent: ['recurringEvent'],
  frequency: ['frequency'],
  recurrenceEndDate: ['recurrenceEndDate'],
  endDate: ['endDate'],
  excludedDates: ['excludedDates'],
  started_at: ['started_at'],
  ended_at: ['ended_at'],
  registration_opens_at: ['registration_opens_at'],
  registration_closes_at: ['registration_closes_at'],
  replay_status: ['replay_status'],
  replay_access: ['replay_access'],
  replay_share_token: ['replay_share_token'],
  replay_signup: ['replay_signup'],
  replay_available_until: ['replay_available_until'],
} as const

const PAGE_FIELDS = {
  description: ['description'],
  host_name: ['host_name'],
  host_title: ['host_title'],
  room_id: ['room_id'],
  layout_type: ['layout_type'],
  waiting_room_enabled: ['waiting_room_enabled'],
  require_passcode: ['require_passcode'],
  updated_at: ['updated_at'],
} as const

/** The fields that the record has. */
const pick = (record: AnyRecord, fields: Readonly<Record<string, readonly string[]>>): AnyRecord =>
  Object.fromEntries(
    Object.entries(fields)
      .map(([name, sources]) => [name, readFirst(record, ...sources)])
      .filter(([, value]) => value !== undefined),
  )

function pickState(record: AnyRecord): AnyRecord {
  const facts = pick(record, STATE_FIELDS)
  // A shared replay opens for whoever has its token: one for registered people must not go out with the page.
  return facts.replay_access === 'registration' ? { ...facts, replay_share_token: '' } : facts
}

function stateOfSession(session: EventRecord, now: number): AnyRecord {
  const facts = pickState(session)
  const status = normalizeEventStatus(
    { ...facts, status: readFirst(session, 'status'), current_status: readFirst(session, 'current_status') },
    now,
  )
  const window = registrationWindow(facts, now)
  return {
    ...facts,
    status,
    session_noun: facts.session_type === 'meeting' ? 'meeting' : 'webinar',
    registration_state: window.state,
    registration_opens_at: window.opens_at,
    registration_closes_at: window.closes_at,
    registration_not_required: !needsRegistration(session),
    registration_target_id: session.id,
    registration_emails_enabled: readFirst(session, 'registration_emails_enabled') !== false,
  }
}

/** A landing page shows the state of its session; without one there is nothing to join. */
function stateOfPage(platform: Platform, page: EventRecord): AnyRecord {
  const link = firstText(page, 'linked_meeting_id')
  const { ownerId } = page
  const sessions = sessionsIn(platform)
  const named = sessions.list({ ownerId, id: link })
  const inRoom = [{ roomId: link }, { meetingId: link }, { associatedRoomId: link }]
  const candidates = named.length > 0 || !link ? named : sessions.list({ ownerId, anyOf: inRoom })
  const session = findLinkedSession({ linked_meeting_id: link }, candidates)
  const facts = { ...pickState(page), status: readFirst(page, 'status') }
  if (!session) return { ...facts, session_unavailable: true, registration_target_id: '' }
  const state = stateOfSession(session, platform.clock.now())
  return { ...state, ...mergeEventPageWithSession(facts, state) }
}

export interface PublicEvent {
  /** What its pages may offer now. */
  state: AnyRecord
  /** The same with what the pages show. */
  webinar: AnyRecord
}

/** A session or a landing page as strangers see it; null when there is none of that id. */
export function findPublicEvent(platform: Platform, id: string): PublicEvent | null {
  const session = sessionsIn(platform).get(id)
  const record = session ?? eventPagesIn(platform).get(id)
  if (!record) return null
  const state = session ? stateOfSession(session, platform.clock.now()) : stateOfPage(platform, record)
  const shown = { ...state, ...pick(record, PAGE_FIELDS), id }
  return { state, webinar: { ...shown, meeting_link: liveViewerPath(shown) } }
}
