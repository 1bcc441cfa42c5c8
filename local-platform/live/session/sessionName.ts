import { listOf } from '@protocol/fields'
import { type EventRecord, findAppointment, sessionsIn } from '../../events/eventRecords'
import { isForInvited, isForOne, titleOf } from '../../events/eventSettings'
import { isAfterSession } from '../../events/isAfterSession'
import type { MeetingLink } from '../../events/schedule/showOfRoom'
import type { Platform } from '../../platform'
import { nameRunningRecording } from '../../workspace/recordings/capture/recordingLife'
import { isBetweenPatients } from '../clinic/currentVisit'
import { listPatients } from '../clinic/handoffs'
import { isForVisits } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { changeCompany, type Company, companyIn, companySince, nameFor } from '../people/companies'
import { isConnected } from '../people/presence'
import type { PersonId } from '../people/recognise'
import { guestsIn, hasTakenPart, isBetweenGuests, isForAllWhoCome } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { shortText } from '../socket/roomCaller'
import { tellSession } from './tellSession'

/**
 * How a session is called. Clients or patients may follow each other in it, and its name often tells whose it is: so each
 * company has its own. `sessionName` is what pages show, and is only set here.
 */

function show(room: LiveRoom, state: RoomState, name: string) {
  state.sessionName = name
  tellSession(room, state)
}

function callCompany(room: LiveRoom, state: RoomState, name: string) {
  changeCompany(state, { name })
  show(room, state, name)
}

/** Whether the guests of a call have gone, and the next ones haven't come. */
function isBetweenCompanies({ platform }: LivePlatform, room: LiveRoom, state: RoomState): boolean {
  const company = companyIn(state)
  const hasAudience = company !== undefined && isForAllWhoCome(company)
  return !hasAudience && (isBetweenGuests(room) || isBetweenPatients(platform, room))
}

/** A host names the session: for those who are there, or else for the next ones. */
export function callAsTyped(live: LivePlatform, room: LiveRoom, state: RoomState, name: string) {
  // The next patient may be there already, while the place of the one before is kept.
  const isPatientLost = room.isForPatients() && !listPatients(live.platform, room).every(isConnected)
  if (isPatientLost || isBetweenCompanies(live, room, state)) {
    // Somebody has stayed or may be back in a moment: nobody knows whether it is for them or for the next ones. Most who
    // have closed the page don't come back.
    const mayBeForThem = guestsIn(room).some(({ isPageClosed }) => !isPageClosed)
    state.nextName = mayBeForThem ? undefined : name
    show(room, state, name)
  } else {
    callCompany(room, state, name)
    nameRunningRecording(live.platform, room, name)
  }
}

/** An event has come into the running session: for those who are there, or else for the next ones. */
export function callAfterEvent(
  live: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  { event, name, isForPresent }: { event: EventRecord; name: string; isForPresent: boolean },
) {
  const isBetween = isBetweenCompanies(live, room, state)
  // Nobody renames a meeting under its guests.
  if (!isBetween && !isForPresent) return
  if (!isBetween) changeCompany(state, { name, eventId: event.id })
  // What hosts have typed before was for somebody else.
  state.nextName = undefined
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

interface Comer {
  person: PersonId
  /** As the function of that name says. */
  wasCutOff: boolean
  link: MeetingLink
}

/** Whether a link has an event's title. With an earlier one, a meeting may have been for another guest. */
const isLinkTo = (platform: Platform, event: EventRecord, linkedTo: string) =>
  linkedTo === shortText(titleOf(event), 200) ||
  (listOf(event.earlierTitles).includes(linkedTo) && !isForOne(platform, event))

const nameOfRoom = ({ rooms }: LivePlatform, room: LiveRoom): string => rooms.find(room.id)?.record.name ?? ''

/** Anybody may come by a room's plain link. */
const isPlainLink = (live: LivePlatform, room: LiveRoom, linkedTo: string) =>
  ['', nameOfRoom(live, room)].includes(linkedTo)

/** Whether an event's people have been with the hosts, and have gone. Whoever comes next may be somebody else. */
const hasSeenItsPeople = (state: RoomState, event: EventRecord): boolean =>
  state.talks
    ?.slice(0, -1)
    .some(
      ({ eventId, people }) => eventId === event.id && people.some((person) => hasTakenPart(state, person)),
    ) === true

/** How the session is called with people for whom no host has named it. An event's title may tell whom hosts meet there. */
function nameByDefault(live: LivePlatform, room: LiveRoom, state: RoomState, linkedTo = ''): string {
  const { platform } = live
  const event = sessionsIn(platform).get(state.eventId ?? '')
  const isForThem =
    event !== null &&
    !room.isForPatients() &&
    !isAfterSession(room, event, platform.clock.now()) &&
    (isLinkTo(platform, event, linkedTo) ||
      !isForInvited(platform, event) ||
      (!isForOne(platform, event) && isPlainLink(live, room, linkedTo) && !hasSeenItsPeople(state, event)))
  return isForThem ? titleOf(event) : nameOfRoom(live, room)
}

/** Whether the first guest has come for something else than the event for which hosts have opened the room. */
function isForOther(live: LivePlatform, room: LiveRoom, { title, appointmentId }: MeetingLink): boolean {
  const { platform } = live
  const event = sessionsIn(platform).get(room.state?.eventId ?? '')
  if (!event) return false
  if (appointmentId || isForVisits(platform, room))
    return findAppointment(platform, appointmentId)?.id !== event.id
  const isOfRoom = isPlainLink(live, room, title) && !room.isForPatients()
  return !isLinkTo(platform, event, title) && !isOfRoom
}

/** How hosts have named the session for the company that begins now. */
export function takeNextName(state: RoomState): string | undefined {
  const { nextName } = state
  state.nextName = undefined
  return nextName
}

/** Names a company that has begun: as hosts have planned for it, if they have. */
export function callNewCompany(live: LivePlatform, room: LiveRoom, state: RoomState, planned?: string) {
  if (planned === state.nextName) state.nextName = undefined
  const name = planned ?? nameByDefault(live, room, state)
  callCompany(room, state, name)
  const now = companySince(room)
  // Several hosts go on with their recording from guest to guest.
  nameRunningRecording(live.platform, room, name, (since = now) => since === now)
}

/** The audience of a show has begun to come, after a call. Its event may have come during that. */
export function callForAudience(live: LivePlatform, room: LiveRoom, state: RoomState, call: Company) {
  const event = sessionsIn(live.platform).get(state.eventId ?? '')
  const isNamedAfterCall = state.sessionName === call.name && event !== null && event.id !== call.eventId
  callNewCompany(live, room, state, isNamedAfterCall ? titleOf(event) : state.sessionName)
}

/** Names the planned meeting of those who stay after others have said goodbye, who were not to read whose it is. */
export function callAfterGoodbye(live: LivePlatform, room: LiveRoom, state: RoomState, event: EventRecord) {
  if (companyIn(state)?.name === nameOfRoom(live, room)) callNewCompany(live, room, state, titleOf(event))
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
  if (!company) return
  if (state.sessionType !== 'meeting') {
    if (before && company.since !== before.since) callForAudience(live, room, state, before)
    return
  }
  const byDefault = () => nameByDefault(live, room, state, comer.link.title)
  if (!before) {
    // The first guest finds the room as hosts have prepared it.
    const isPrepared = !isForOther(live, room, comer.link)
    return callNewCompany(live, room, state, isPrepared ? state.sessionName : byDefault())
  }
  if (company.since !== before.since) {
    // The guest before may still say goodbye, and must not read whose meeting comes next.
    const hasSomebodyStayed = company.people.length > 1
    const name = hasSomebodyStayed ? nameOfRoom(live, room) : byDefault()
    return callNewCompany(live, room, state, takeNextName(state) ?? name)
  }
  // Nobody knows whether hosts have meanwhile named the session for them or for the next guest.
  if (comer.wasCutOff) state.nextName = undefined
  const event = sessionsIn(live.platform).get(state.eventId ?? '')
  const hasEventCome = event?.id !== company.eventId && (state.eventSince ?? 0) > company.since
  const isFirstOfEvent = event !== null && hasEventCome && !before.people.includes(comer.person)
  // Until then, people of another event were there.
  if (isFirstOfEvent && byDefault() === titleOf(event)) {
    changeCompany(state, { eventId: event.id })
    callCompany(room, state, titleOf(event))
  } else if (state.sessionName !== company.name) show(room, state, company.name)
  // Hosts may have begun to record for the next guest.
  nameRunningRecording(live.platform, room, nameFor(state), (since) => since === undefined)
}
