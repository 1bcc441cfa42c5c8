import type { LivePlatform } from '../live'
import { leaveRoom } from '../people/leaveRoom'
import { moveRole } from '../people/moveRole'
import { setEntry } from '../rooms/entries'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { AdmissionGrant } from './admissionGrants'

/** A registration is one seat in the room: a link that was passed on lets nobody in beside its owner. */
export interface RegistrationSeat {
  participantId: string
  device: string
  /** All ids under which its owner has come. */
  heldBy?: string[]
  /** Each press on "Switch back" counts once. */
  usedPresses: string[]
}

export interface SeatWish {
  registrationId: string
  participantId: string
  device: string
  /** The device that the address asks to move the seat to. */
  switchTo: string
  switchBackPress: string
  isFreshEntry: boolean
}

function asksToMove(seat: RegistrationSeat, wish: SeatWish): boolean {
  if (wish.switchBackPress) return !seat.usedPresses.includes(wish.switchBackPress)
  // The wish may be old: it stays in a page's address after its owner has gone on elsewhere.
  const isOldWish = seat.heldBy?.includes(wish.participantId) === true && !wish.isFreshEntry
  return wish.device !== '' && wish.switchTo === wish.device && !isOldWish
}

/**
 * The pages of somebody whom the door has let in under this id. In the audience they have another
 * one.
 */
export const pagesLetInAs = ({ participants, audience }: LiveRoom, doorId: string): Participant[] => [
  ...[...participants.values()].filter(({ person }) => person.participantId === doorId),
  ...[...audience.seats.values()]
    .filter((seat) => seat.doorId === doorId)
    .map(({ participant }) => participant),
]

/** Seats somebody on their registration; false while another device sits there and nobody asked to move. */
export function takeRegistrationSeat(live: LivePlatform, room: LiveRoom, wish: SeatWish): boolean {
  const { state } = room
  if (!state) return true
  const { registrationId, participantId, device, switchBackPress } = wish
  const seat = state.seats[registrationId] ?? { participantId, device, usedPresses: [] }
  const others = seat.participantId === participantId ? [] : pagesLetInAs(room, seat.participantId)
  const isInUse = others.some(({ person }) => !room.audience.seats.get(person.participantId)?.isAway)
  if (isInUse && seat.device !== device && !asksToMove(seat, wish)) return false
  // Also from a page that is gone. Otherwise a speaker could enter as presenter again, whom the host has taken off the stage.
  if (seat.participantId !== participantId) moveRole(state, seat.participantId, participantId)
  for (const participant of others) moveAway(live, room, participant)
  setEntry(state.seats, registrationId, {
    participantId,
    device,
    heldBy: [...new Set([...(seat.heldBy ?? []), participantId])],
    usedPresses: switchBackPress ? [...seat.usedPresses, switchBackPress] : seat.usedPresses,
  })
  room.changed()
  return true
}

function moveAway(live: LivePlatform, room: LiveRoom, participant: Participant) {
  const { participantId } = participant.person
  const reason = 'joined-from-another-device'
  if (room.audience.seats.has(participantId)) participant.socket?.emit('viewer:seat-revoked', { reason })
  else
    room.tellOne(participant, 'meeting-state:force-disconnect', {
      reason,
      targetParticipantId: participantId,
    })
  leaveRoom(live, room, participant, 'joined_elsewhere')
}

/** Whether a page that was let in has lost its seat since, perhaps while it had no connection. */
export function hasLostSeat({ state }: LiveRoom, { registrationId, participantId }: AdmissionGrant): boolean {
  const seat = registrationId ? state?.seats[registrationId] : undefined
  return seat !== undefined && seat.participantId !== participantId
}
