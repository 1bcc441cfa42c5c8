/*
 * Connects the shared Q&A manager to the studio: displaying a question sets this host's preview,
 * and answering one takes it off the live stage. Typed text is held by the studio, so it outlives
 * this component.
 */
import { publicationWindowOf } from '@protocol/room/questions'
import { WebinarQaManager } from '@/audience/questions/WebinarQaManager'
import { useLive } from '@/lib/live/useLive'
import { isPatient } from '../../state/isPatient'
import { useStudio, useStudioRole } from '../../state/useStudio'
import { chatOf } from '../chat/chatOf'
import { typedQuestionOf } from './questionsOf'
import { questionStageOf } from './questionStageOf'

/** The Q&A tab of the side panel. */
export default function StudioQuestionsPanel() {
  const studio = useStudio()
  const entry = useLive(studio.entry)
  // The account's email comes before the one given on entry, but neither is passed on for a
  // patient in a visit room. Patients are identified by participant id instead.
  const { room, email, user, participantId } = entry
  // In a visit, the account may be the front desk's, which is signed in at the tablet.
  const mayBeFrontDesks = entry.isVisitRoom && isPatient(entry)
  // The room key is handed to the manager only once this window has a meeting start.
  const publication = useLive(studio.room, ({ snapshot }) => publicationWindowOf(snapshot))
  return (
    <WebinarQaManager
      currentRoomId={publication.meetingStartMs ? room.key : ''}
      canManageSession={useStudioRole().canManage}
      publication={publication}
      onDisplayQuestion={questionStageOf(studio).preview.set}
      onAnswered={({ id }) => void questionStageOf(studio).removeLive(id)}
      userName={useLive(chatOf(studio).viewer, ({ name }) => name)}
      userEmail={mayBeFrontDesks ? '' : user?.email || email}
      askerId={isPatient(entry) ? participantId : undefined}
      typed={typedQuestionOf(studio)}
    />
  )
}
