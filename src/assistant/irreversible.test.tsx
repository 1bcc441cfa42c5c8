import { vi } from 'vitest'
import { walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { OxaAssistantCard } from './live/tab/OxaAssistantCard'
import MeetingNoteDetail from './notes/detail/MeetingNoteDetail'
import { recordingToMeetingNote } from './notes/meetingNote'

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
})
