/*
 * Opens the assistant's dialog and gives it two ways into the studio: one reads the facts of the
 * room, the other sends an urgent question to the host. The facts combine the entry, the room's
 * snapshot, the roles and the messages of the current talk.
 */
import { RoomAssistantDialog } from '@/assistant/studio-ai/RoomAssistantDialog'
import type { RoomFacts } from '@/assistant/studio-ai/roomPrompts'
import { translate } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import type { DialogProps } from '../../../places/Place'
import type { Studio } from '../../../state/Studio'
import { useStudio } from '../../../state/useStudio'
import { talkMessagesOf } from '../talkMessages'
import { writeToHost } from '../writeToHost'

function readRoom(studio: Studio): RoomFacts {
  const { room, participantId: ownId } = studio.entry.get()
  const { snapshot, currentHostId, cohostIds, roleAssignments } = studio.room.get()
  const { shownType, isWebinarLike } = studio.role.get()
  // The first match wins: the current host, then a cohost, then an assigned role. Somebody with
  // none of these is a viewer in a webinar-like session and an attendee elsewhere.
  const roleOf = (id: string) => {
    if (id === currentHostId) return 'host'
    if (cohostIds.includes(id)) return 'cohost'
    return roleAssignments[id] ?? (isWebinarLike ? 'viewer' : 'attendee')
  }
  // The title falls back to the room's name when the session has none, and without a snapshot the
  // list of participants is empty.
  return {
    details: { Title: snapshot?.sessionName || room.name, Room: room.name, 'Session type': shownType },
    messages: talkMessagesOf(studio),
    participants: Object.values(snapshot?.participants ?? {}).map(({ name, participantId }) => ({
      name,
      role: roleOf(participantId ?? ''),
      isLocal: participantId === ownId,
    })),
  }
}

/** The room assistant. An urgent question reaches the host as a private message, which raises their alert. */
export default function StudioRoomAssistant(dialog: DialogProps) {
  // The dialog gets a function instead of the facts, so it reads the room as it is at the moment
  // of asking.
  const studio = useStudio()
  return (
    <RoomAssistantDialog
      {...dialog}
      isAuthenticated={useAuth().isAuthenticated}
      readRoom={() => readRoom(studio)}
      onFlagUrgent={({ message }) => writeToHost(studio, translate('Urgent: {message}', { message }))}
    />
  )
}
