/*
 * Walks through the question asked before transcription is turned off, and expects one change to
 * be sent on yes.
 */
import { walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { SessionTab } from './SessionTab'

walkQuestions({
  'turn transcription off for good': {
    // Empty `controls` count as transcription on, so the switch can be moved.
    shows: (note) => (
      <SessionTab
        host={
          {
            controls: {},
            areControlsLoaded: true,
            onChange: async (changes: object) => note(JSON.stringify(changes)),
          } as never
        }
      />
    ),
    steps: ['Live transcription'],
    no: 'Keep transcribing',
    yes: 'Turn off transcription',
    sends: ['{"transcriptionOff":true}'],
  },
})
