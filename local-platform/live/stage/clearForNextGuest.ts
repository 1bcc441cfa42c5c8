import { clearFormerContracts } from '../../contracts/element/patientContracts'
import { endFormerShares } from '../../contracts/live/contractShareHandlers'
import { assistantOf } from '../assistant/RoomAssistant'
import { freeKeptAssignments } from '../breakouts/breakoutAssignments'
import { featureComment } from '../chat/featureComment'
import type { LivePlatform } from '../live'
import { isOfFormerGuest } from '../people/talks'
import { takeQuestionsOff } from '../questions/takeQuestionsOff'
import type { LiveRoom } from '../rooms/liveRoom'
import { clearFormerDrawings } from './clearFormerDrawings'
import { clearFormerElements } from './clearFormerElements'
import { clearFormerSpins } from './clearFormerSpins'
import { clearFormerVotes } from './clearFormerVotes'

/** Tells whether an author, by id and name, is somebody from before the present guests. */
export type IsFormer = (authorId: string, name: string) => boolean

/**
 * Clears what earlier people have left, when hosts see the next guest, or a doctor the next
 * patient. What hosts have put on stage themselves stays, without what was signed, chosen, won,
 * asked or drawn. In a clinic, what was shown to a patient goes with them.
 */
export function clearForNextGuest(live: LivePlatform, room: LiveRoom) {
  const { state } = room
  if (!state) return
  // In a clinic, also what the doctor has said, asked and drawn was about the patient before.
  const isClinic = room.isForPatients()
  const isFormer: IsFormer = isClinic ? () => true : (authorId, name) => isOfFormerGuest(room, authorId, name)
  freeKeptAssignments(room)
  clearFormerContracts(live.platform, room)
  endFormerShares(live.platform, room, isFormer)
  clearFormerVotes(live, room, state)
  clearFormerSpins(room, state)
  if (isClinic) clearFormerElements(live, room, state)
  clearFormerDrawings(room, state)
  const featured = state.messages.find(({ id }) => id === state.featuredMessageId)
  if (featured && isFormer(featured.userId, featured.userName ?? ''))
    featureComment({ live, room, state }, null)
  takeQuestionsOff(live, room, isFormer)
  assistantOf(live.platform, room).presence.clearStage()
}
