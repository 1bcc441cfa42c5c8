import type { Platform } from '../../platform'
import { timeTogether } from '../doors/endedFor'
import { forgetFormerGuests } from '../doors/forgetAbsentGuests'
import type { LivePlatform } from '../live'
import { isSamePerson } from '../people/personKey'
import { staysOf } from '../people/stays'
import { beginNextTalk, isNameOfOne, nextMoment } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import type { RoomState } from '../rooms/roomState'
import { tellSession } from '../session/tellSession'
import { clearForNextGuest } from '../stage/clearForNextGuest'
import { goOnWithout, shutOutFormerPatients } from './currentVisit'
import { listPatients } from './handoffs'

/**
 * Names the session after the room. Its first name is that of the doctor's appointment, which may
 * tell other patients whose it is.
 */
export function callAfterRoom({ rooms }: LivePlatform, room: LiveRoom) {
  const record = rooms.find(room.id)?.record
  if (!room.state || !record) return
  room.state.sessionName = record.name
  tellSession(room, room.state)
}

/** Begins the next patient's visit, and removes from the room what names the patient before. */
export function beginNextVisit(live: LivePlatform, room: LiveRoom, patient: Participant) {
  const { platform } = live
  if (!room.state) return
  live.nextPatientCame.emit(room, patient)
  room.state.talkSince = nextMoment(live, room.state)
  shutOutFormerPatients(platform, room, room.state)
  callAfterRoom(live, room)
  clearForNextGuest(live, room)
  room.tell('telehealth:handoff-changed', undefined)
}

/**
 * A patient who has lost the connection, for example by locking the phone, finds the drawings for
 * them again if they are back by then.
 */
const OUT_FOR_A_MOMENT_MS = 2 * 60_000

/** A doctor may let in the next patient while the one before says goodbye. */
const GOODBYE_MS = 3 * 60_000

/**
 * Whether two people were with the doctor together, such as a patient and their interpreter: for longer
 * than a goodbye, and by the link of one appointment.
 */
export function haveComeTogether(state: RoomState, one: string, other: string): boolean {
  const [appointmentId, ofOther] = [one, other].map((id) => state.attendance[id]?.appointmentId)
  const isOfOne = appointmentId !== undefined && appointmentId === ofOther
  return isOfOne && timeTogether(staysOf(state, one), staysOf(state, other)) > GOODBYE_MS
}

/**
 * Finds somebody who has stayed and came after the patient who has gone. It may be the next
 * patient, who was let in while they said goodbye. If it is a relative, they only lose what was
 * shown and drawn.
 */
function findPatientAfter(platform: Platform, room: LiveRoom, goneId: string): Participant | null {
  const { state } = room
  const known = state?.currentVisit?.memberIds ?? []
  if (!state || !known.includes(goneId)) return null
  const { attendance, personKeys } = state
  const cameAt = (id: string) => attendance[id]?.stays[0]?.from.id ?? ''
  const staying = listPatients(platform, room).filter(({ socket }) => socket !== null)
  // The patient has only closed one of their pages.
  if (staying.some(({ person }) => isSamePerson(personKeys[person.participantId], personKeys[goneId])))
    return null
  const isLater = (id: string) =>
    id !== known[0] && cameAt(id) > cameAt(goneId) && !haveComeTogether(state, id, goneId)
  return staying.find(({ person }) => isLater(person.participantId)) ?? null
}

/** Ends the visit of a patient who has gone, unless they are back by now. */
function endVisit(live: LivePlatform, room: LiveRoom, goneId: string) {
  const { platform } = live
  const next = findPatientAfter(platform, room, goneId)
  if (!next || !room.state) return
  goOnWithout(platform, room, room.state, goneId, next)
  beginNextVisit(live, room, next)
}

function endVisitLater(live: LivePlatform, room: LiveRoom, goneId: string) {
  const { state } = room
  live.platform.clock.after(OUT_FOR_A_MOMENT_MS, () => room.state === state && endVisit(live, room, goneId))
}

/**
 * Begins a talk of their own for a patient in a doctor's personal room who was let in while the one
 * before said goodbye. Somebody who was there with them for longer has come along.
 */
function endTalkOf(live: LivePlatform, room: LiveRoom, goneId: string) {
  const { state } = room
  const guests = [...room.participants.values()].filter(({ standing, socket }) => !standing && socket)
  const [next] = guests
  if (!state?.talks || !next || guests.length > 1 || !room.isForPatients()) return
  const { participantId, name } = next.person
  const { personKeys, attendance, talks } = state
  const { [participantId]: keys = [] } = personKeys
  const isOnOtherPage =
    isSamePerson(keys, personKeys[goneId]) || isNameOfOne(attendance[goneId]?.names ?? [], name)
  const [ofGone, ofNext] = [staysOf(state, goneId), staysOf(state, participantId)]
  const hasComeLater = (ofNext[0]?.from.at ?? 0) > (ofGone[0]?.from.at ?? 0)
  if (isOnOtherPage || !hasComeLater || timeTogether(ofGone, ofNext) > GOODBYE_MS) return
  beginNextTalk(live, room, state)
  state.talks = [...talks, { since: nextMoment(live, state), personKeys: keys, names: [name] }]
  forgetFormerGuests(room, state)
  callAfterRoom(live, room)
  clearForNextGuest(live, room)
}

/**
 * A patient has gone. The visit ends if somebody is still there who came after them: it may be the
 * next patient.
 */
export function endVisitOf(
  live: LivePlatform,
  room: LiveRoom,
  { person, standing }: Participant,
  isLost: boolean,
) {
  const { participantId } = person
  const { state } = room
  if (standing) return undefined
  if (!state?.currentVisit) return endTalkOf(live, room, participantId)
  const next = isLost ? findPatientAfter(live.platform, room, participantId) : null
  if (!next) return endVisit(live, room, participantId)
  // Tells the recording at once: from now on it may show the next patient.
  live.nextPatientCame.emit(room, next)
  const { lostIds = [] } = state.currentVisit
  state.currentVisit = { ...state.currentVisit, lostIds: [...lostIds, participantId] }
  endVisitLater(live, room, participantId)
}

/** After a restart. Otherwise the next patient would stay in the visit of the one before. */
export function endLostVisits(live: LivePlatform, room: LiveRoom) {
  for (const id of room.state?.currentVisit?.lostIds ?? []) endVisitLater(live, room, id)
}
