import type { LivePlatform } from '../live'
import { isOfOtherAppointment, personAt, type PersonId } from '../people/recognise'
import { beginNextTalk } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { callNewCompany, takeNextName } from '../session/sessionName'
import type { RoomCaller } from '../socket/roomCaller'
import { clearForNextGuest } from '../stage/clearForNextGuest'
import {
  findPatientsAfter,
  goOnWithout,
  isOfFormerVisit,
  noteVisit,
  shutOutFormerPatients,
} from './currentVisit'
import { followAppointment } from './followAppointment'
import { listPatients } from './handoffs'

/** Begins the next patient's visit, and removes from the room what names the patient before. */
export function beginNextVisit(live: LivePlatform, room: LiveRoom, patient: Participant) {
  const { platform } = live
  if (!room.state) return
  live.nextPatientCame.emit(room, patient)
  beginNextTalk(live, room, room.state)
  shutOutFormerPatients(platform, room, room.state, room.state.currentVisit?.people)
  followAppointment(live, room, patient)
  clearForNextGuest(live, room)
  room.tell('telehealth:handoff-changed', undefined)
}

/**
 * The next patient was let in too early, and has left the one before with the doctor. Whether that one is
 * recorded is up to their own appointment again.
 */
function returnToFormer({ live, room, state }: Pick<RoomCaller, 'live' | 'room' | 'state'>, gone: PersonId) {
  const { attendance, currentVisit = {} } = state
  const staying = listPatients(live.platform, room)
  const isOfVisit = (person: PersonId) => !isOfOtherAppointment(attendance[person] ?? {}, currentVisit)
  const goesOn = staying.some(({ person }) => isOfVisit(personAt(state, person.participantId)))
  const [patient] = staying
  if (patient && isOfVisit(gone) && !goesOn) followAppointment(live, room, patient)
}

/**
 * A patient has gone. The visit ends if somebody is still there who came after them: it may be the
 * next patient.
 */
export function endVisitOf(live: LivePlatform, room: LiveRoom, former: Participant) {
  const { platform } = live
  const { state } = room
  if (former.standing || !state?.currentVisit || !room.isForPatients()) return
  const gone = personAt(state, former.person.participantId)
  if (isOfFormerVisit(platform, room, gone)) {
    const people = state.currentVisit.people.filter((one) => one !== gone)
    noteVisit(platform, room, state, { ...state.currentVisit, people })
    shutOutFormerPatients(platform, room, state, people)
    return
  }
  const staying = findPatientsAfter(platform, room, gone)
  const [next] = staying
  if (!next) return returnToFormer({ live, room, state }, gone)
  goOnWithout(live, room, state, gone, staying)
  beginNextVisit(live, room, next)
  callNewCompany(live, room, state, takeNextName(state))
}
