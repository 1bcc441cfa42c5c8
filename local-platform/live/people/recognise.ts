import { mayBeNamesOfOne, normalizeSpokenName } from '@protocol/oxa/spokenNames'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { hasSaidGoodbye, type RoomState } from '../rooms/roomState'
import { calledId } from '../waiting-room/waitingRoom'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { idsWith } from './idsOfPeople'
import { deviceIn, isSamePerson, ownKeysOf, type PersonKey } from './personKey'
import type { RoomAttendance } from './stays'

/** Somebody whose device has died is back within this time, perhaps on another one. */
export const BACK_WITHIN_MS = 5 * 60_000

/**
 * Stands for one person in a session, on all of their pages; empty for nobody. Somebody has another
 * participant id on each of them, but nobody else ever gets it: see `isIdOfAnother`.
 */
export type PersonId = string

/** Whose participant id it is. Empty for people who have only watched. */
export const personAt = ({ owners }: Pick<RoomState, 'owners'>, id = ''): PersonId => owners[id] ?? ''

export const attendanceOf = (state: RoomState, id: string): RoomAttendance | undefined =>
  state.attendance[personAt(state, id)]

/** All participant ids of the person who has this one, the newest last. */
export const pagesOf = (state: RoomState, id: string): readonly string[] =>
  attendanceOf(state, id)?.pages ?? []

/** All by which a room may recognise somebody who comes. */
export interface Newcomer {
  participantId: string
  personKeys: readonly PersonKey[]
  name: string
  /** Whether they run the room by their account. */
  isHost: boolean
  /** In a clinic, the appointment by whose link they come. */
  appointmentId?: string
  /** Stands for the address to which that link was mailed. */
  invitee?: string
}

export const isOfOtherAppointment = (one: { appointmentId?: string }, other: { appointmentId?: string }) =>
  !!one.appointmentId && !!other.appointmentId && one.appointmentId !== other.appointmentId

const isOfSameMail = (known: RoomAttendance, from: Pick<Newcomer, 'appointmentId' | 'invitee'>) =>
  !!from.invitee && known.invitee === from.invitee && known.appointmentId === from.appointmentId

const hasAccount = (keys: readonly PersonKey[]) => keys.some((key) => key.startsWith('account:'))

/** Everybody in a room reads the participant ids there, so the id itself proves nothing. */
type Traits = Omit<Newcomer, 'participantId' | 'isHost'>

/**
 * Whether what somebody says of themselves fits a person who was there. An account or a registration
 * proves it, a browser only together with the name: two people may use it one after the other. Patients
 * always need the name, because a clinic's front desk may be signed in at the tablet. The same mail counts
 * as the same browser: patients go on at the phone when the battery of the laptop is empty.
 */
export function fits(
  known: RoomAttendance,
  { personKeys, name, ...from }: Traits,
  isPatient: boolean,
): boolean {
  if (isOfOtherAppointment(known, from)) return false
  const isProved = isSamePerson(known.personKeys, ownKeysOf(personKeys))
  if (isProved && !isPatient) return true
  const isOfAccountAlone = known.isHostOf !== undefined || hasAccount(personKeys)
  if (!isProved && hasAccount(known.personKeys) && isOfAccountAlone) return false
  const isSameMail = isOfSameMail(known, from)
  const isSameName = (one: string) =>
    isPatient && !isSameMail
      ? normalizeSpokenName(one) === normalizeSpokenName(name)
      : mayBeNamesOfOne(one, name)
  const isSameBrowser = isSamePerson(known.personKeys, personKeys)
  return (isSameMail || isSameBrowser) && known.names.some(isSameName)
}

/** Whether a host has put somebody out, and not let them in again since. */
export const isPutOut = ({ removals }: RoomState, { pages, stays }: RoomAttendance): boolean =>
  removals.some(
    ({ participantId, at }) => pages.at(-1) === participantId && at >= (stays.at(-1)?.from.at ?? 0),
  )

/** Whether somebody has lost the connection within minutes before a time, and has not left. */
export function wasCutOff(state: RoomState, person: PersonId, before: number): boolean {
  const { [person]: known } = state.attendance
  if (!known || isPutOut(state, known) || hasSaidGoodbye(state, known.pages.at(-1) ?? '')) return false
  return (known.stays.at(-1)?.to?.at ?? 0) > before - BACK_WITHIN_MS
}

/**
 * The waiting-room entry by which a host has let somebody in. People who come back by themselves have
 * none.
 */
export const knockOf = (room: LiveRoom, participantId: string) =>
  [...waitingRoomOf(room).entries.values()].find((one) => one.enteredAs === participantId)

/** By what somebody was known on a page. The browsers of a patient's other devices come after it. */
function keysOfPage({ personKeys }: RoomState, id = ''): readonly PersonKey[] {
  const { [id]: keys = [] } = personKeys
  return keys.slice(0, keys.findIndex((key) => key.startsWith('device:')) + 1)
}

/**
 * Whether a patient may be one who was there. Browser and name don't prove it: at a clinic's tablet, one
 * Maria may follow the other. Somebody who is let in again counts as another person, unless their
 * connection was lost minutes before they knocked, or they come to the same appointment, and it was the last. And
 * somebody who has gone on at another device has left this one to the next.
 */
function mayBeBack(
  room: LiveRoom,
  state: RoomState,
  person: PersonId,
  newcomer: Newcomer,
  cameAt: number,
): boolean {
  const { appointmentId, personKeys } = newcomer
  const { [person]: known } = state.attendance
  if (!known) return false
  const isOfLastVisit = appointmentId === state.currentVisit?.appointmentId
  if (appointmentId && isOfLastVisit && appointmentId === known.appointmentId) return true
  const isOwnPage = (id?: string) =>
    isOfSameMail(known, newcomer) || isSamePerson(personKeys, keysOfPage(state, id))
  if (!isOwnPage(known.pages.at(-1))) return false
  const isPlaceKept = known.pages.some((id) => isOwnPage(id) && room.participantOf(id) !== null)
  return isPlaceKept || wasCutOff(state, person, cameAt)
}

/**
 * Whether a patient's id ended with an earlier session. It is still theirs if they have knocked since they were
 * there, and the doctor lets them in now.
 */
const isOfFormerSession = (room: LiveRoom, { participantId, isHost }: Newcomer): boolean =>
  !isHost &&
  room.state?.formerIds[participantId] === true &&
  ![...waitingRoomOf(room).entries.values()].some((one) => calledId(one) === participantId)

/** Whether the door has let somebody in under this id in another browser. */
function isIdOfOtherBrowser({ idBrowsers }: LiveRoom, { participantId, personKeys }: Newcomer): boolean {
  const browser = idBrowsers.get(participantId)
  return browser !== undefined && browser !== (deviceIn(personKeys) ?? '')
}

/**
 * Whether the participant id that somebody brings along is another person's: they use that one's tab, or have read it
 * in the room. They need one of their own. A patient whom the doctor has to let in may bring it only if they are back.
 */
export function isIdOfAnother(room: LiveRoom, newcomer: Newcomer, knocksAt: number | null = null): boolean {
  if (isIdOfOtherBrowser(room, newcomer)) return true
  const { state } = room
  const person = state ? personAt(state, newcomer.participantId) : ''
  const known = state?.attendance[person]
  if (!state || !known) return isOfFormerSession(room, newcomer)
  const isPatient = !newcomer.isHost && room.isForPatients()
  const isBack = () => !isPatient || knocksAt === null || mayBeBack(room, state, person, newcomer, knocksAt)
  const name = newcomer.name || (known.names.at(-1) ?? '')
  return !fits(known, { ...newcomer, name }, isPatient) || !isBack()
}

/** The person whom somebody's account, browser and name fit. Empty if nobody like that was there. */
export function findPerson(
  { attendance, owners, personKeys: known }: RoomState,
  newcomer: Traits,
  isPatient = false,
  mayBe: (person: PersonId) => boolean = () => true,
): PersonId {
  const { personKeys, invitee } = newcomer
  const ownersOf = (ids: readonly string[]) => ids.flatMap((id) => owners[id] ?? [])
  const isInvited = (person: PersonId) => attendance[person]?.invitee === invitee
  // The surest come first: the account, and then who was there last.
  const candidates = [
    ...ownersOf(idsWith(known, ownKeysOf(personKeys))).toReversed(),
    ...ownersOf(idsWith(known, personKeys)).toReversed(),
    ...(invitee ? Object.keys(attendance).filter(isInvited) : []),
  ]
  const isThem = (person: PersonId) =>
    !!attendance[person] && fits(attendance[person], newcomer, isPatient) && mayBe(person)
  return candidates.find(isThem) ?? ''
}

/**
 * Says who somebody is who comes into a room: a person who was there before, or a new one. Only this
 * decides it. Call it before they have their place, and only if their id isn't another person's.
 */
export function recognise(
  { platform }: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  newcomer: Newcomer,
): PersonId {
  const { participantId } = newcomer
  const isPatient = !newcomer.isHost && room.isForPatients()
  const cameAt = knockOf(room, participantId)?.guest.joinedAt ?? platform.clock.now()
  const mayBe = (person: PersonId) => !isPatient || mayBeBack(room, state, person, newcomer, cameAt)
  return (
    personAt(state, participantId) ||
    findPerson(state, newcomer, isPatient, mayBe) ||
    platform.records.nextId()
  )
}
