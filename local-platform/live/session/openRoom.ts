import type { JoinPayload } from '@protocol/room/events'
import { readWebinarSettings } from '@/public/model/webinar/settingCopies'
import { type EventRecord, readFirstText, isSessionOf, sessionsIn } from '../../events/eventRecords'
import { titleOf } from '../../events/eventSettings'
import { isMeetingDue } from '../../events/schedule/showOfRoom'
import { hasLobbyByPreset } from '../../workspace/presets/presetRecord'
import { isClass, isKeptFromPatients } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import type { Entrant } from '../people/identifyEntrant'
import { standingOfAccount } from '../people/standingOfAccount'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/roomCaller'
import { chooseMeetingType, plannedKindOf } from './kinds'
import { startSession } from './runSession'

/** Whether an account may hold an event in a room: it runs that anyway, or is one of the event’s co-hosts. */
export const mayHold = (
  live: LivePlatform,
  room: LiveRoom,
  event: EventRecord,
  userId: string | null | undefined,
) =>
  !!userId &&
  standingOfAccount(live, room, userId, { sessionCoHosts: readWebinarSettings(event).co_host_emails }) !==
    null

/**
 * The scheduled session by whose link a host comes. A session of another room does not count, or
 * its co-hosts would get the recording of this meeting. Nor does one that the host has no part in:
 * it would be over for its own people. Empty for these.
 */
export function eventOf(
  live: LivePlatform,
  { room, caller }: Pick<Entrant, 'room' | 'caller'>,
  { launchScheduledMeetingId, scheduledMeetingId }: JoinPayload,
): string {
  const { platform } = live
  const id = shortText(launchScheduledMeetingId || scheduledMeetingId, 128)
  const session = sessionsIn(platform).get(id)
  if (!session) return id
  const isElsewhere = readFirstText(session, 'room_id') !== '' && !isSessionOf(platform, session, room.id)
  const isHeldHere = session.ownerId === room.ownerId && !isElsewhere
  return isHeldHere && mayHold(live, room, session, caller?.user.id) ? id : ''
}

interface Opening {
  eventId: string
  startedBy?: string
  /** Without one, the session is called after its room. */
  sessionName: string
  /** What the host's page says, which counts where neither event nor room say anything. */
  askedKind?: unknown
  /** Its guests take part, whatever the room is for otherwise. */
  isForMeeting?: boolean
}

/** Begins a session with the settings of its room and its event. */
export function openRoom(
  live: LivePlatform,
  room: LiveRoom,
  { eventId, startedBy, sessionName, askedKind, isForMeeting = false }: Opening,
): RoomState {
  const record = live.rooms.find(room.id)?.record
  if (!record) throw new Denied('door_changed')
  return startSession(live, room, {
    eventId,
    startedBy,
    sessionName: sessionName || record.name,
    sessionType: chooseMeetingType(
      plannedKindOf(live.platform, eventId) ?? (isForMeeting ? 'meeting' : null),
      record.sessionType,
      askedKind,
    ),
    hostControls: {
      ...controlsOfRoom(record),
      ...live.controlsOfEvent(eventId),
      // The host's page sets up the rest of the room's preset a moment later. By then, people who
      // were waiting could be in.
      ...(hasLobbyByPreset(live.platform.records, record) && { waitingRoomEnabled: true }),
    },
  })
}

/** The session of a host who has come to an empty room, or for the next event. */
export function openRoomFor(live: LivePlatform, entrant: Entrant, payload: JoinPayload): RoomState {
  const { room, standing, caller } = entrant
  const record = live.rooms.find(room.id)?.record
  if (!standing || !record) throw new Denied('door_changed')
  const { platform } = live
  const askedId = eventOf(live, entrant, payload)
  const asked = sessionsIn(platform).get(askedId)
  // In a doctor's room, a class that others open begins with the first of its people. A doctor may come
  // there for a patient before.
  const isLater = asked && isClass(platform, asked) && isKeptFromPatients(platform, room, caller?.user.id)
  const [eventId, event] = isLater ? ['', null] : [askedId, asked]
  const isForEvent = !!(payload.launchScheduledMeetingId || payload.scheduledMeetingId)
  // The link of an event that was renamed, moved or deleted since may name another guest.
  const nameInLink = isForEvent ? '' : shortText(payload.sessionName, 200)
  return openRoom(live, room, {
    eventId,
    startedBy: caller?.user.id,
    sessionName: event ? titleOf(event) : nameInLink,
    askedKind: payload.sessionType,
    isForMeeting: isMeetingDue(platform, room),
  })
}
