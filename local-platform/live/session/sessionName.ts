import { findAppointment, sessionsIn } from '../../events/eventRecords'
import { isForOne, titleOf } from '../../events/eventSettings'
import { isAfterSession } from '../../events/isAfterSession'
import { nameRunningRecording } from '../../workspace/recordings/capture/recordingLife'
import { isBetweenPatients } from '../clinic/currentVisit'
import { isForVisits } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { changeCompany, type Company, companyIn } from '../people/companies'
import type { PersonId } from '../people/recognise'
import { isBetweenGuests } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { shortText } from '../socket/roomCaller'
import { tellSession } from './tellSession'

/**
 * How a session is called. Clients or patients may follow each other in it, and its name often tells whose it is: so each
 * company has its own. `sessionName` is what pages show, and is only set here.
 */

/** How the session is called with the people who are there, or were last: for all that is kept of them. */
export const nameWithCompany = (state: RoomState): string => companyIn(state)?.name ?? state.sessionName

function show(room: LiveRoom, state: RoomState, name: string) {
  state.sessionName = name
  tellSession(room, state)
}

/** Names the present company, and what is recorded of it. */
function callCompany({ platform }: LivePlatform, room: LiveRoom, state: RoomState, name: string) {
  changeCompany(state, { name })
  nameRunningRecording(platform, room, name)
  show(room, state, name)
}

const isBetweenCompanies = ({ platform }: LivePlatform, room: LiveRoom): boolean =>
  isBetweenGuests(room) || isBetweenPatients(platform, room)

/** A host names the session. After the guests of a call have gone, that is for the next ones. */
export function callAsTyped(live: LivePlatform, room: LiveRoom, state: RoomState, name: string) {
  if (state.sessionType !== 'meeting' || !isBetweenCompanies(live, room))
    return callCompany(live, room, state, name)
  state.nextName = name
  show(room, state, name)
}

/** An event has come into the running session for those who are there, or for those who come next. */
export function callAfterEvent(live: LivePlatform, room: LiveRoom, state: RoomState, name: string) {
  if (!isBetweenCompanies(live, room)) changeCompany(state, { name, eventId: state.eventId })
  state.sessionName = name
}

/** Gives a running session the new name of its room or event, unless its host has named it. */
export function renameSession(room: LiveRoom | null, nameBefore: string, name: string): void {
  const { state } = room ?? {}
  if (!room || !state || name === nameBefore) return
  if (companyIn(state)?.name === nameBefore) changeCompany(state, { name })
  if (state.sessionName === nameBefore) show(room, state, name)
  room.changed()
}

/** How the session is called with people for whom no host has named it. An event's title may name its only guest. */
function nameForOthers({ platform, rooms }: LivePlatform, room: LiveRoom, state: RoomState): string {
  const event = sessionsIn(platform).get(state.eventId ?? '')
  const mayNameGuest =
    event !== null &&
    (room.isForPatients() || isForOne(platform, event) || isAfterSession(room, event, platform.clock.now()))
  return event && !mayNameGuest ? titleOf(event) : (rooms.find(room.id)?.record.name ?? '')
}

/** Names a company that has begun: as hosts have planned for it, if they have. */
export function callNewCompany(live: LivePlatform, room: LiveRoom, state: RoomState, planned?: string) {
  if (planned === state.nextName) state.nextName = undefined
  callCompany(live, room, state, planned ?? nameForOthers(live, room, state))
}

interface Comer {
  person: PersonId
  /** The title in their link. */
  linkedTo: string
  appointmentId?: string
}

/** Whether somebody has come for something else than the event for which hosts have opened the room. */
function isForOther(
  { platform, rooms }: LivePlatform,
  room: LiveRoom,
  { linkedTo, appointmentId }: Comer,
): boolean {
  const event = sessionsIn(platform).get(room.state?.eventId ?? '')
  if (!event) return false
  if (appointmentId || isForVisits(platform, room))
    return findAppointment(platform, appointmentId)?.id !== event.id
  const isOwnLink = linkedTo === shortText(titleOf(event), 200)
  // Any patient may come by the room's plain link.
  const isPlainLink = ['', rooms.find(room.id)?.record.name].includes(linkedTo)
  return !isOwnLink && (!isPlainLink || room.isForPatients())
}

/** A guest has come: names the company that they begin, or shows again how theirs is called. */
export function callForGuest(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  comer: Comer,
  before: Company | undefined,
) {
  const company = companyIn(state)
  if (!company || state.sessionType !== 'meeting') return
  const event = sessionsIn(live.platform).get(state.eventId ?? '')
  // The first guest finds the room as hosts have prepared it.
  if (!before)
    callNewCompany(live, room, state, isForOther(live, room, comer) ? undefined : state.sessionName)
  else if (company.since !== before.since) callNewCompany(live, room, state, state.nextName)
  else if (event && event.id !== company.eventId && !before.people.includes(comer.person) && !room.isForPatients()) {
    // The first of an event's people joins those of another one.
    changeCompany(state, { eventId: event.id })
    callCompany(live, room, state, titleOf(event))
  } else if (state.sessionName !== company.name) show(room, state, company.name)
}
