import { mayBeNamesOfOne, normalizeSpokenName } from '@protocol/oxa/spokenNames'
import type { AdmissionGrant } from '../doors/admissionGrants'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import { hasSaidGoodbye, type RoomState } from '../rooms/roomState'
import { BACK_WITHIN_MS } from '../session/eventProgress'
import { waitingRoomOf } from '../waiting-room/waitingRoomOf'
import { idsWith } from './idsOfPeople'
import { isSamePerson, ownKeysOf, type PersonKey } from './personKey'
import type { RoomAttendance } from './stays'

/**
 * Stands for one person in a session, on all of their pages; empty for nobody. Participant ids don't:
 * somebody has another one on each device, and at a clinic's tablet, one patient after the other has the
 * same.
 */
export type PersonId = string

/** Since when a participant id is a person's. */
export interface Ownership {
  person: PersonId
  since: number
  /** The latest grant by which they came. While the id is nobody's, that of the one before. */
  grantId?: string
}

/** Who had a participant id at a time, or has it now. Empty for people who have only watched. */
export function personAt({ owners }: Pick<RoomState, 'owners'>, id = '', at = Infinity): PersonId {
  const { [id]: known = [] } = owners
  return (known.findLast(({ since }) => since <= at) ?? known[0])?.person ?? ''
}

/**
 * Whether a grant was made for somebody whose tab the next person uses by now. They may have kept a copy,
 * and must not hear and read by it what that one does.
 */
export function isOfFormerOwner(
  state: RoomState | null,
  { id, participantId }: Pick<AdmissionGrant, 'id' | 'participantId'>,
): boolean {
  const owners = state?.owners[participantId] ?? []
  const { person = '', grantId = '' } = owners.at(-1) ?? {}
  if (owners.length < 2) return false
  return person ? id < grantId : id <= grantId
}

/** Whether the next person in a tab has not come in yet, and its id is nobody's. */
export const isFreeId = (state: RoomState | null, participantId: string): boolean =>
  state?.owners[participantId]?.at(-1)?.person === ''

export const attendanceOf = (state: RoomState, id: string, at?: number): RoomAttendance | undefined =>
  state.attendance[personAt(state, id, at)]

/** All participant ids that somebody has now, the newest last. They are named by an id that they had at a time. */
export function pagesOf(state: RoomState, id: string, at?: number): string[] {
  const person = personAt(state, id, at)
  const { pages = [] } = state.attendance[person] ?? {}
  return pages.filter((page) => personAt(state, page) === person)
}

/** Whether somebody with another name had a participant id: the next person uses the same tab. */
export const isOfNextInTab = (state: RoomState, id: string, name: string): boolean =>
  attendanceOf(state, id)?.names.every((one) => !mayBeNamesOfOne(one, name)) === true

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

/** What can be told of somebody before they come in. */
type Traits = Omit<Newcomer, 'participantId' | 'isHost'> & Partial<Pick<Newcomer, 'participantId'>>

/**
 * Whether what somebody says of themselves fits a person who was there. An account or a registration
 * proves it, a browser only together with the name: two people may use it one after the other. Patients
 * always need the name, because a clinic's front desk may be signed in at the tablet. The same mail counts
 * as the same browser: patients go on at the phone when the battery of the laptop is empty.
 */
export function fits(
  known: RoomAttendance,
  { participantId = '', personKeys, name, ...from }: Traits,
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
  // The door gives a page's id to nobody else.
  const isSameBrowser = known.pages.includes(participantId) || isSamePerson(known.personKeys, personKeys)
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
 * connection was lost minutes before they knocked, or they come to the same appointment. And somebody who
 * has gone on at another device has left this one to the next.
 */
function mayBeBack(
  room: LiveRoom,
  state: RoomState,
  person: PersonId,
  { now, ...newcomer }: Newcomer & { now: number },
): boolean {
  const { currentVisit, attendance } = state
  const { participantId, appointmentId, personKeys } = newcomer
  const { [person]: known } = attendance
  if (!known) return false
  const knock = knockOf(room, participantId)
  if (!knock && personAt(state, participantId) === person) return true
  const isOfVisit = currentVisit?.people.includes(person) || currentVisit?.formerPatient === person
  if (isOfVisit && !!appointmentId && appointmentId === currentVisit?.appointmentId) return true
  const pages = known.pages.filter((id) => personAt(state, id) === person)
  const isOwnPage = (id?: string) =>
    isOfSameMail(known, newcomer) || isSamePerson(personKeys, keysOfPage(state, id))
  if (!isOwnPage(pages.at(-1))) return false
  const isPlaceKept = pages.some((id) => isOwnPage(id) && room.participantOf(id) !== null)
  return isPlaceKept || wasCutOff(state, person, knock?.guest.joinedAt ?? now)
}

/** The person whom somebody's account, browser and name fit. Empty if nobody like that was there. */
export function findPerson(
  { attendance, owners, personKeys: known }: RoomState,
  newcomer: Newcomer,
  isPatient = false,
  mayBe: (person: PersonId) => boolean = () => true,
): PersonId {
  const { participantId, personKeys, invitee } = newcomer
  const ownersOf = (ids: readonly string[]) =>
    ids.flatMap((id) => owners[id] ?? []).map(({ person }) => person)
  const isInvited = (person: PersonId) => attendance[person]?.invitee === invitee
  // The surest come first: the page itself, the account, and then who was there last.
  const candidates = [
    ...ownersOf([participantId]).toReversed(),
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
 * decides it. Call it before they have their place.
 */
export function recognise(
  { platform }: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  newcomer: Newcomer,
): PersonId {
  const isPatient = !newcomer.isHost && room.isForPatients()
  const now = platform.clock.now()
  const mayBe = (person: PersonId) => !isPatient || mayBeBack(room, state, person, { ...newcomer, now })
  return findPerson(state, newcomer, isPatient, mayBe) || platform.records.nextId()
}
