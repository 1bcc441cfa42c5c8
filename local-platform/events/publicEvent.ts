import { type AnyRecord, listOf, recordOf, textOf } from '@protocol/fields'
import { findLinkedSession, mergeEventPageWithSession } from '@/public/model/event-state/eventPageRecord'
import { normalizeEventStatus } from '@/public/model/event-state/normalizeEventStatus'
import { registrationWindow } from '@/public/model/event-state/registrationWindow'
import { toInstant } from '@/public/model/eventFields'
import { liveViewerPath } from '@/public/model/join/joinPaths'
import { readWebinarSetting } from '@/public/model/webinar/settingCopies'
import { isOwnerProved, isShutOut } from '../accounts/invites/mailLimits'
import type { Caller } from '../accounts/users/callers'
import { letOthersWork } from '../ground/inPieces'
import { oneOf, within } from '../ground/storage/conditions'
import { liveOf } from '../live/live'
import { findRoomRecord, standingOf } from '../live/rooms/roomRecords'
import { whiteLabelOf } from '../partners/agency/agencies'
import type { Platform } from '../platform'
import { findBrandKit } from '../workspace/brand-kits/roomBranding'
import { isShared } from '../workspace/recordings/recordingAccess'
import { RECORDINGS } from '../workspace/recordings/recordingRecords'
import { eventPagesIn, type EventRecord, readFirst, readFirstText, isVisit, sessionsIn } from './eventRecords'
import {
  asksPasscode,
  hasWaitingRoom,
  needsRegistration,
  nounOf,
  readMailSettings,
  readRegistrationSettings,
  readSchedule,
  readSetting,
  replayEndOf,
} from './eventSettings'
import { isHeld } from './followRooms'
import { registrationsIn } from './registrations/registration'
import { countFreeSeats } from './registrations/seats'

/**
 * What strangers may learn about an event: the field's name in the answer, and its names in the
 * record.
 */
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
  access_type: ['access_type'],
  updated_at: ['updated_at'],
} as const

/** The fields that the record has. */
const pick = (record: AnyRecord, fields: Readonly<Record<string, readonly string[]>>): AnyRecord =>
  Object.fromEntries(
    Object.entries(fields)
      .map(([name, sources]) => [name, readFirst(record, ...sources)])
      .filter(([, value]) => value !== undefined),
  )

/** The fields that the record has, of those in a list of names. */
export const pickNamed = (record: AnyRecord, names: string): AnyRecord =>
  pick(record, Object.fromEntries(names.split(/\s+/).map((name) => [name, [name]])))

const isPublished = (page: AnyRecord): boolean => !['', 'draft'].includes(readFirstText(page, 'status'))

/**
 * Whether strangers can find a session, can only open it by its link, or learn nothing about it.
 */
export type Publicity = 'listed' | 'by link' | 'closed'

/** Staff disable accounts that do harm. Their events accept no registrations and send no mails. */
const isOfDisabled = (platform: Platform, { ownerId }: EventRecord): boolean => isShutOut(platform, ownerId)

/** Whether strangers may read a landing page. */
export const isOpenPage = (platform: Platform, page: EventRecord): boolean =>
  isPublished(page) && !isOfDisabled(platform, page)

/** Whether a session is a meeting for invited people only, whose names are often in its title. */
const isForInvited = (platform: Platform, session: EventRecord): boolean =>
  nounOf(session) === 'meeting' && !needsRegistration(platform, session)

/**
 * Whether a landing page is for this session. Pages of earlier versions only name the room, where
 * the host also meets invited people. So it is for their meeting only if the times agree.
 */
function isPageOf(platform: Platform, page: EventRecord, session: EventRecord): boolean {
  if (readFirstText(page, 'linked_meeting_id') === session.id || !isForInvited(platform, session)) return true
  const startMs = toInstant(readFirst(page, 'date_time_start', 'scheduledAt'))
  return startMs !== null && startMs === readSchedule(session).startMs
}

/**
 * How much people outside the workspace may know about a session. Every answer to strangers must
 * check this first.
 */
export function publicityOf(platform: Platform, session: EventRecord): Publicity {
  if (isOfDisabled(platform, session)) return 'closed'
  if (readFirstText(session, 'status') === 'draft' || isVisit(platform, session)) return 'closed'
  if (isForInvited(platform, session) && !hasPublishedPage(platform, session)) return 'closed'
  const privacy = readFirstText(session, 'visibility') || readSetting(session, 'streaming_settings.privacy')
  const isPublic = !privacy || privacy === 'public'
  return isPublic && !invitesByName(platform, session) ? 'listed' : 'by link'
}

/**
 * Whether a meeting was planned for invited people, who may still have to register. Its title often
 * names them, so other guests of the room must not read it.
 */
const invitesByName = (platform: Platform, session: EventRecord): boolean =>
  nounOf(session) === 'meeting' && listOf(session.invitees).length > 0 && !hasPublishedPage(platform, session)

function hasPublishedPage(platform: Platform, session: EventRecord): boolean {
  const { id, ownerId } = session
  const linkedMeetingId = oneOf([id, readFirstText(session, 'room_id')].filter(Boolean))
  return eventPagesIn(platform)
    .list({ ownerId, linkedMeetingId })
    .some((page) => isPublished(page) && isPageOf(platform, page, session))
}

/**
 * Whether a session's or landing page's content is hidden from the caller. People who run it may
 * see it.
 */
function isClosedTo(platform: Platform, caller: Caller | null, id: string): boolean {
  const session = sessionsIn(platform).get(id)
  const page = session ? null : eventPagesIn(platform).get(id)
  const isOpen = session ? publicityOf(platform, session) !== 'closed' : !page || isOpenPage(platform, page)
  if (isOpen) return false
  const room = session && findRoomRecord(platform, readFirstText(session, 'room_id'))
  const isOfWorkspace = caller?.accountId === (session ?? page)?.ownerId
  return !isOfWorkspace || (!!room && standingOf(caller, room) === null)
}

/** What strangers may know about a closed event: only whether its link can be used now. */
const showClosed = ({ status, session_noun, registration_target_id, ...state }: AnyRecord): AnyRecord => ({
  status,
  page_unavailable: state.page_unavailable,
  session_noun,
  registration_not_required: true,
  // A draft keeps its form, which says that the event isn't published yet.
  registration_target_id: status === 'draft' ? registration_target_id : '',
})

/** What a page needs of a brand kit. */
export const showBrandKit = (kit: AnyRecord): AnyRecord => ({
  ...pickNamed(kit, 'id colors fonts'),
  logos: pickNamed(recordOf(kit.logos), 'main_logo_url light_bg_logo_url square_logo_url'),
  backgrounds: listOf(kit.backgrounds).slice(0, 1),
})

function pickState(record: AnyRecord): AnyRecord {
  const facts = pick(record, STATE_FIELDS)
  // Anybody with the token can watch a shared recording. So the page gets it only if the replay is
  // open.
  return facts.replay_access === 'open' || !facts.replay_share_token
    ? facts
    : { ...facts, replay_share_token: '' }
}

const replayOf = ({ records }: Platform, session: EventRecord) =>
  records.of(RECORDINGS).get(readFirstText(session, 'replay_recording_id'))

/** Whether the host has given the event's recording a link that anybody can open. */
function hasPublicRecording(platform: Platform, session: EventRecord): boolean {
  const recording = replayOf(platform, session)
  return recording !== null && isShared(platform, recording) && !recording.share.requiresAuth
}

/**
 * How people get to the replay, by the host's settings.
 * They can sign up for it after the event if anybody could have registered and the recording is
 * public. A meeting without registration has no replay page: its recording is shared from the
 * library.
 */
function readReplayAccess(platform: Platform, session: EventRecord): AnyRecord {
  const hasAudience = nounOf(session) === 'webinar' || needsRegistration(platform, session)
  if (!hasAudience || readFirst(session, 'replay_access')) return {}
  if (!readWebinarSetting(session, 'require_registration_for_replay')) return { replay_access: 'open' }
  const isByInvitation =
    readRegistrationSettings(session).approvalMode === 'manual' ||
    readFirstText(session, 'visibility') === 'private'
  return {
    replay_access: 'registration',
    replay_signup:
      readFirst(session, 'replay_signup') ?? (!isByInvitation && hasPublicRecording(platform, session)),
  }
}

/**
 * The end of an event that has passed, after which nobody can register. Null for a series, and for
 * on-demand pages.
 */
export function findMissedEnd(platform: Platform, session: EventRecord): number | null {
  const { startMs, durationMs, series } = readSchedule(session)
  const endMs = startMs === null ? Infinity : startMs + durationMs
  if (endMs > platform.clock.now() || series.recurringEvent) return null
  const pages = eventPagesIn(platform).list({ ownerId: session.ownerId, linkedMeetingId: session.id })
  return pages.some(({ format }) => format === 'evergreen') ? null : endMs
}

function stateOfSession(platform: Platform, session: EventRecord): AnyRecord {
  const now = platform.clock.now()
  // A running session counts as live even if its record says "ended", so that late guests can still
  // enter.
  const isRunning = isHeld(platform, session)
  const replayEnd = replayEndOf(session)
  const facts: AnyRecord = {
    ...(replayEnd && { replay_available_until: replayEnd }),
    ...pickState({ ...readReplayAccess(platform, session), ...session }),
  }
  if (isRunning) facts.ended_at = null
  const stored = {
    status: readFirst(session, 'status'),
    current_status: readFirst(session, 'current_status'),
  }
  const status = isRunning ? 'live' : normalizeEventStatus({ ...facts, ...stored }, now)
  const missedEnd = status === 'published' ? findMissedEnd(platform, session) : null
  const closesAt = facts.registration_closes_at || missedEnd
  const window = registrationWindow({ ...facts, registration_closes_at: closesAt }, now)
  const replay = facts.replay_share_token ? replayOf(platform, session) : null
  // An event that is closed to strangers has no open replay. Otherwise colleagues could learn the
  // link here.
  const isClosed =
    replay !== null && (!isShared(platform, replay) || publicityOf(platform, session) === 'closed')
  const isReplayOver = (toInstant(facts.replay_available_until) ?? Infinity) <= now
  if (isClosed || isReplayOver) facts.replay_share_token = ''
  // Newcomers register for the dates to come.
  if (status === 'published' && session.replayKeptSince) facts.replay_signup = false
  const isForRegistrants = facts.replay_access === 'registration' && facts.replay_signup === false
  const isForNobody =
    isForRegistrants &&
    !needsRegistration(platform, session) &&
    registrationsIn(platform).count({ webinarId: session.id }) === 0
  // Otherwise people would enter their address before they read that it opens nothing.
  if (isReplayOver || (isForNobody && status === 'ended')) facts.replay_status = 'unavailable'
  return {
    ...facts,
    status,
    session_noun: facts.session_type === 'meeting' ? 'meeting' : 'webinar',
    registration_state: window.state,
    registration_opens_at: window.opens_at,
    registration_closes_at: window.closes_at,
    registration_not_required: !needsRegistration(platform, session),
    registration_target_id: session.id,
    registration_emails_enabled: readMailSettings(session).sendsConfirmation,
  }
}

/** A landing page shows the state of its session. Without a session, there is nothing to join. */
function stateOfPage(platform: Platform, page: EventRecord): AnyRecord {
  const link = readFirstText(page, 'linked_meeting_id')
  const { ownerId } = page
  const sessions = sessionsIn(platform)
  const named = sessions.list({ ownerId, id: link })
  const inRoom = [{ roomId: link }, { meetingId: link }, { associatedRoomId: link }]
  // A room only stands for a session if it has a single one.
  const candidates =
    named.length > 0 || !link ? named : sessions.list({ ownerId, anyOf: inRoom }, { limit: 2 })
  const linked = findLinkedSession({ linked_meeting_id: link }, candidates)
  const session = linked && isPageOf(platform, page, linked) ? linked : null
  const facts = { ...pickState(page), status: readFirst(page, 'status') }
  if (!session || isVisit(platform, session))
    return { ...facts, session_unavailable: true, registration_target_id: '' }
  const state = stateOfSession(platform, session)
  return { ...state, ...mergeEventPageWithSession(facts, state) }
}

/** What the registration form asks and offers. */
function showRegistration(platform: Platform, session: EventRecord, isOver: boolean): AnyRecord {
  const { capacity, hasWaitlist, approvalMode, questions } = readRegistrationSettings(session)
  return {
    require_registration: needsRegistration(platform, session),
    require_passcode: asksPasscode(platform, session, isOver),
    approval_mode: approvalMode,
    capacity_limit: capacity,
    capacity_remaining: countFreeSeats(platform, session),
    waitlist_enabled: hasWaitlist,
    waiting_room_enabled: hasWaitingRoom(session),
    sms_reminders_offered: readMailSettings(session).offersTexts && isOwnerProved(platform, session.ownerId),
    registration_fields: questions,
    webinar_settings: { custom_registration_fields: questions },
  }
}

/** The look and the words of a webinar's own page. */
function showLandingPage(platform: Platform, session: EventRecord): AnyRecord {
  const block = (name: string, fields: string) => pickNamed(recordOf(readFirst(session, name)), fields)
  const word = (name: string) =>
    readSetting(session, name, `registration_page_content.${name}`, `event_landing_page_settings.${name}`)
  const ownKitId = readSetting(session, 'brand_kit_id', 'registration_page_branding.brand_kit_id')
  // Nobody chooses a kit for a meeting: its page looks like its room.
  const room = nounOf(session) === 'meeting' && findRoomRecord(platform, readFirstText(session, 'room_id'))
  const kit = findBrandKit(platform, session.ownerId, ownKitId || (room && room.defaultBrandKitId))
  return {
    cta_text: word('cta_text'),
    form_title: word('form_title'),
    settings: block('settings', 'preferred_layout_type'),
    attendee_settings: block('attendee_settings', 'show_limited_seats seats_threshold_warning'),
    event_landing_page_settings: block(
      'event_landing_page_settings',
      'hero_headline hero_subheadline hero_image_url logo_url cta_text form_title show_countdown',
    ),
    registration_page_branding: {
      ...block(
        'registration_page_branding',
        'logo_url custom_primary_color custom_accent_color hero_background_url',
      ),
      resolved_brand_kit: kit ? showBrandKit(kit) : null,
    },
  }
}

/**
 * What the pages of a session or landing page may offer now, or null for an unknown id. Only for
 * the platform itself: strangers get `findPublicState`.
 */
export function findEventState(platform: Platform, id: string): AnyRecord | null {
  const session = sessionsIn(platform).get(id)
  const record = session ?? eventPagesIn(platform).get(id)
  if (!record) return null
  const state = session ? stateOfSession(platform, session) : stateOfPage(platform, record)
  // A disabled host's event looks closed, not unpublished: people have registered for it.
  return isOfDisabled(platform, record) ? { ...state, status: 'draft', page_unavailable: true } : state
}

/** Like `findEventState`, but without what the caller may not know. */
export function findPublicState(platform: Platform, id: string, caller: Caller | null): AnyRecord | null {
  const state = findEventState(platform, id)
  return state && isClosedTo(platform, caller, id) ? showClosed(state) : state
}

/** A session or a published landing page with all that its pages show; null when there is none of that id. */
export function findPublicEvent(platform: Platform, id: string, caller: Caller | null): AnyRecord | null {
  const session = sessionsIn(platform).get(id)
  const record = session ?? eventPagesIn(platform).get(id)
  const state = findEventState(platform, id)
  if (!record || !state || (!session && !isPublished(record))) return null
  if (isClosedTo(platform, caller, id)) return { ...showClosed(state), id }
  const more = session && {
    ...showRegistration(platform, session, state.status === 'ended'),
    ...showLandingPage(platform, session),
  }
  const brand_name = whiteLabelOf(platform, record.ownerId ?? '')?.appName
  const registration_hero_image_url =
    readFirstText(record, 'registration_hero_image_url', 'registrationHeroImage') ||
    textOf(readSetting(record, 'streaming_settings.thumbnail_url'))
  const page = { ...pick(record, PAGE_FIELDS), registration_hero_image_url }
  const shown = { ...state, ...page, ...more, ...(brand_name && { brand_name }), id }
  return { ...shown, meeting_link: liveViewerPath(shown) }
}

/**
 * The webinar that a room was made for, since older links name only the room. Empty for other rooms, and while the
 * room is used for something else.
 */
export function findWebinarOfRoom(platform: Platform, roomId: string): string {
  const session = sessionsIn(platform).find({ ownRoomId: roomId, roomId })
  if (!session || nounOf(session) !== 'webinar') return ''
  const running = liveOf(platform).rooms.find(roomId)?.room.state
  return running && running.eventId !== session.id ? '' : session.id
}

const SHOWN_AT_ONCE = 10

/** The webinars that anybody may find, the next one first. */
export async function listPublicWebinars(platform: Platform, limit: number): Promise<AnyRecord[]> {
  const coming = {
    scheduledStart: within({ from: platform.clock.isoNow() }),
    sessionType: 'webinar',
    status: 'scheduled',
  }
  const sessions = sessionsIn(platform)
  const found: AnyRecord[] = []
  for (const ids of sessions.listPieces(coming, { orderBy: 'scheduledStart', limit: 200 }))
    for (const [index, id] of ids.entries()) {
      if (found.length === limit) return found
      // Anybody can call this, and each event takes about a millisecond.
      if (index % SHOWN_AT_ONCE === 0) await letOthersWork()
      const session = sessions.get(id)
      if (session && publicityOf(platform, session) === 'listed')
        found.push(recordOf(findPublicEvent(platform, id, null)))
    }
  return found
}
