import { clearFormerContracts } from '../../contracts/element/patientContracts'
import { endFormerShares } from '../../contracts/live/contractShareHandlers'
import { assistantOf } from '../assistant/RoomAssistant'
import { freeKeptAssignments } from '../breakouts/breakoutAssignments'
import { featureComment } from '../chat/featureComment'
import { formerPatientSince } from '../clinic/isForPatients'
import type { LivePlatform } from '../live'
import { isOfCompany } from '../people/companies'
import { personAt } from '../people/recognise'
import { formerGuests } from '../people/talks'
import { takeQuestionsOff } from '../questions/takeQuestionsOff'
import type { LiveRoom } from '../rooms/liveRoom'
import { clearFormerDrawings } from './clearFormerDrawings'
import { clearFormerElements } from './clearFormerElements'
import { clearFormerSpins } from './clearFormerSpins'
import { clearFormerVotes } from './clearFormerVotes'

/** Tells whether what a participant id has left is from somebody who is there no more. */
export type IsFormer = (participantId: string) => boolean

/**
 * Clears what earlier people have left, when hosts see the next guest, or a doctor the next
 * patient. What hosts have put on stage themselves stays, without what was signed, chosen, won,
 * asked or drawn. In a clinic, what was shown to a patient goes with them.
 */
export function clearForNextGuest(live: LivePlatform, room: LiveRoom) {
  const { state } = room
  if (!state) return
  const patientSince = formerPatientSince(live.platform, room)
  const isClinic = patientSince !== null
  const former = formerGuests(room)
  const isGone: IsFormer = (id) => {
    const author = personAt(state, id)
    return isClinic ? !isOfCompany(state, author) : former.has(author)
  }
  // In a clinic, also what the doctor has said, asked and drawn was about the patient before.
  const isFormer: IsFormer = (id) => isClinic || isGone(id)
  freeKeptAssignments(room, isGone)
  clearFormerContracts(live.platform, room, state, isGone)
  endFormerShares(live.platform, room, isFormer)
  clearFormerVotes(live, room, state, isFormer)
  clearFormerSpins(room, state)
  if (isClinic) clearFormerElements(live, room, state, patientSince)
  clearFormerDrawings(room, state, isFormer)
  const featured = state.messages.find(({ id }) => id === state.featuredMessageId)
  if (featured && isFormer(featured.userId)) featureComment({ live, room, state }, null)
  takeQuestionsOff(live, room, isFormer)
  assistantOf(live.platform, room).presence.clearStage()
}
