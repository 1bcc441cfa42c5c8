import { WaitingGuestPrompt } from '@/audience/people/waiting/WaitingGuestPrompt'
import { useLive } from '@/lib/live/useLive'
import { useStudio } from '../../state/useStudio'
import { waitingGuestsOf } from './peopleOf'

/**
 * Lists the waiting guests over the stage, unless the panel with their list is open. In a sales
 * room, toasts do this.
 */
export default function StudioWaitingPrompt() {
  const studio = useStudio()
  const { panels, waitingRoom } = studio
  // A specialist is named by the notice of the doctor's request.
  const guests = useLive(waitingRoom.store, ({ waitingParticipants, chatsByParticipant }) =>
    waitingParticipants
      .filter((guest) => !guest.isHandoffClaimant)
      .map((guest) => {
        const messages = chatsByParticipant[guest.odId] ?? []
        return { ...guest, messageCount: messages.filter(({ fromHost }) => !fromHost).length }
      }),
  )
  const isListOpen = useLive(panels, ({ isPanelOpen, tab }) => isPanelOpen && tab === 'participants')
  const review = (threadId?: string) => {
    if (threadId) waitingGuestsOf(studio).state.patch({ openThreadId: threadId })
    panels.openPanel('participants')
  }
  return isListOpen || studio.entry.get().room.kind === 'sales' ? null : (
    <WaitingGuestPrompt guests={guests} onAdmit={waitingRoom.admitParticipant} onReview={review} />
  )
}
