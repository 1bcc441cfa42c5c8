import { canPresentRole, isManagerRole } from '@protocol/roles'
import type { LivePlatform } from '../live'
import { personAt } from '../people/recognise'
import { isForAllWhoCome } from '../people/talks'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { roleOf } from '../rooms/roles'
import { hasSaidGoodbye, type RoomState } from '../rooms/roomState'
import { forgetGuest } from '../waiting-room/keptGuests'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'

/**
 * Somebody has gone. `lastSeenAt` is when their connection was lost, or null if they have left on
 * purpose.
 */
export function noteAbsence(
  state: RoomState,
  id: string,
  { cameAt, standing }: Pick<Participant, 'cameAt' | 'standing'>,
  lastSeenAt: number | null,
) {
  if (lastSeenAt !== null && standing === null) state.guestLostAt = lastSeenAt
  if (lastSeenAt === null) return setEntry(state.awayUntil, id, 0)
  const wasHereMs = Math.max(0, lastSeenAt - (cameAt ?? lastSeenAt))
  setEntry(state.awayUntil, id, Math.max(state.awayUntil[id] ?? 0, lastSeenAt + wasHereMs))
}

/** The ids by which the door knows those who are there, or have their place kept for them. */
const listPresent = ({ participants, audience }: LiveRoom) =>
  new Set([
    ...[...participants.values()].map(({ person }) => person.participantId),
    ...[...audience.seats.values()].map(({ doorId }) => doorId),
  ])

/**
 * For an event that begins while guests of the last call are still there. Guests who had left that
 * call lose their admission. Otherwise their laptop could wake up in the event.
 */
export function forgetThoseGone(room: LiveRoom, state: RoomState) {
  const present = listPresent(room)
  state.admittedIds = state.admittedIds.filter((id) => present.has(id) || isManagerRole(roleOf(state, id)))
}

/**
 * When the hosts see their next guest, earlier ones lose their admission. Otherwise a laptop that
 * was only shut could wake up in the new talk.
 */
export function forgetFormerGuests(room: LiveRoom, state: RoomState) {
  const { talks = [] } = state
  const talk = talks.at(-1)
  if (!talk || talks.length < 2 || isForAllWhoCome(talk)) return
  const present = listPresent(room)
  for (const { enteredAs } of waitingRoomOf(room).entries.values()) if (enteredAs) present.add(enteredAs)
  // Colleagues need no admission. People who only watched the talk before lose theirs, too.
  state.admittedIds = state.admittedIds.filter(
    (id) => present.has(id) || talk.people.includes(personAt(state, id)),
  )
}

/**
 * People who were inside, or were let in from the waiting room, may come through a shut door.
 * Guests who left before it was shut lose that. Once a host has put somebody out, absent guests
 * lose it, too: a banned person may have made them up in other browsers. But a phone may sleep for
 * as long as its owner was here.
 */
export function forgetAbsentGuests({ platform }: LivePlatform, room: LiveRoom) {
  const { state } = room
  if (!state) return
  const { meetingLocked, waitingRoomEnabled } = state.hostControls
  if (!meetingLocked && !waitingRoomEnabled) return
  const hasPutOut = state.removals.length > 0
  const present = listPresent(room)
  const isKnown = (id: string) => state.personKeys[id]?.some((key) => !key.startsWith('device:')) === true
  const isExpectedBack = (id: string) => (state.awayUntil[id] ?? 0) > platform.clock.now()
  const mayReturn = (id: string) => (hasPutOut ? isExpectedBack(id) : !hasSaidGoodbye(state, id))
  state.admittedIds = state.admittedIds.filter(
    (id) => present.has(id) || isKnown(id) || canPresentRole(roleOf(state, id)) || mayReturn(id),
  )
  if (!hasPutOut) return
  for (const entry of waitingRoomOf(room).entries.values()) {
    const { decision, socket, proofs, guest } = entry
    const isOnTheirWay = decision?.admitted === true && !socket
    if (isOnTheirWay && !proofs.accountUserId && !guest.isRegistered) forgetGuest(room, entry)
  }
}
