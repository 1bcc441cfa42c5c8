import type { JoinPayload } from '@protocol/room/events'
import { firstText, isSessionOf, sessionsIn } from '../../events/eventRecords'
import type { Live } from '../live'
import type { Entrant } from '../people/identifyEntrant'
import { controlsOfRoom } from '../rooms/controlsOfRoom'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { Denied } from '../socket/denied'
import { shortText } from '../socket/seat'
import { chooseKind, plannedKindOf } from './kinds'
import { startSession } from './runSession'

/**
 * The scheduled session by whose link a host comes. One of another room is not held here, or its co-hosts would get the
 * recording of this meeting.
 */
export function eventOf(
  { platform }: Live,
  { id: roomId, ownerId }: LiveRoom,
  { launchScheduledMeetingId, scheduledMeetingId }: JoinPayload,
): string {
  const id = shortText(launchScheduledMeetingId || scheduledMeetingId, 128)
  const session = sessionsIn(platform).get(id)
  if (!session) return id
  const isElsewhere = firstText(session, 'room_id') !== '' && !isSessionOf(platform, session, roomId)
  return session.ownerId !== ownerId || isElsewhere ? '' : id
}

/** A host has come to an empty room, or for the next event: their session begins. */
export function openRoom(live: Live, { room, standing, caller }: Entrant, payload: JoinPayload): RoomState {
  const record = live.rooms.find(room.id)?.record
  const eventId = eventOf(live, room, payload)
  if (!standing || !record) throw new Denied('door_changed')
  return startSession(live, room, {
    eventId,
    startedBy: caller?.user.id,
    sessionName: shortText(payload.sessionName, 200) || record.name,
    sessionType: chooseKind(plannedKindOf(live.platform, eventId), record.sessionType, payload.sessionType),
    hostControls: { ...controlsOfRoom(record), ...live.controlsOfEvent(eventId) },
  })
}
