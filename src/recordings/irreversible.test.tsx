/*
 * Lists the deletions of recordings, folders and clips, each with the question it asks, the labels
 * of its two buttons and the request that belongs to it. The shared walk takes these entries and
 * runs them.
 */
import { asking, walkQuestions } from '@/components/dialogs/testing/walkQuestions'
import { translate } from '@/lib/language/translate'
import { readClip } from './clips/clipRecord'
import { deleteClip } from './clips/library/clipActions'
import { deleteRecording } from './files/deleteRecording'
import { deleteRecordingFolder } from './folders/recordingFolders'
import { normalizeRecording } from './record/recording'

/**
 * One made-up id for all entries, so the expected paths can be built from it.
 */
const ID = 'a'.repeat(24)

walkQuestions({
  'delete a recording': {
    shows: () => asking(() => deleteRecording(translate, normalizeRecording({ id: ID }))),
    no: 'Keep recording',
    yes: 'Delete recording',
    sends: [`DELETE /recording/${ID}`],
  },
  'delete a folder': {
    // The color can stay empty, because deleting a folder uses its id and name alone.
    shows: () => asking(() => deleteRecordingFolder({ id: ID, name: 'Old', color: '' })),
    no: 'Keep folder',
    yes: 'Delete folder',
    sends: [`DELETE /recording/folders/${ID}`],
  },
  'delete a clip': {
    shows: () => asking(() => deleteClip(readClip({ id: ID }))),
    no: 'Keep clip',
    yes: 'Delete clip',
    sends: [`DELETE /entities/repurposed-clip/${ID}`],
  },
})
