/*
 * Gives walkQuestions one entry for each destructive action: what to render, the button labels on
 * the way to the question, the labels of its answers, and the requests or notes expected at the
 * end.
 */
import { vi } from 'vitest'
import { walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { OxaChatHistory } from './chat/drawer/OxaChatHistory'
import { OxaAssistantCard } from './live/tab/OxaAssistantCard'
import MeetingNoteDetail from './notes/detail/MeetingNoteDetail'
import { recordingToMeetingNote } from './notes/meetingNote'

// Vitest hoists this call above the imports, so the components already load with a signed-out
// user.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))

walkQuestions({
  'delete the transcript of a recording': {
    shows: () => <MeetingNoteDetail transcript={recordingToMeetingNote({ id: 'r1' })} onBack={() => {}} />,
    steps: ['Delete transcript'],
    no: 'Keep transcript',
    yes: 'Delete transcript',
    sends: ['DELETE /recording/r1/transcript'],
  },
  'remove Oxa from the room': {
    // Here dismiss makes no request. It writes its name through note, and that is the entry listed
    // in sends.
    shows: (note) => (
      <OxaAssistantCard
        oxa={{ isManager: true, state: {}, dismiss: async () => (note('dismiss'), { ok: true }) } as never}
      />
    ),
    steps: ['Remove Oxa'],
    no: 'Cancel',
    yes: 'Remove',
    sends: ['dismiss'],
  },
  'delete a chat with Oxa': {
    // The id c1 comes from the stubbed list in api and returns in the expected DELETE path.
    shows: (note) => (
      <OxaChatHistory currentId={null} onOpen={(id) => note(`open ${id}`)} onDeleted={() => {}} />
    ),
    steps: ['Delete chat'],
    yes: 'Tap again to delete',
    sends: ['DELETE /oxa/conversations/c1'],
    api: { 'GET /oxa/conversations': () => ({ data: [{ id: 'c1', lastMessageAt: '2030-01-01' }] }) },
  },
})
