import type { Platform } from '../../../platform'
import { changeRecording, removeRecording } from '../changeRecording'
import {
  RECORDING_WORDS,
  RECORDINGS,
  type RecordingWords,
  type SpokenLine,
  type StoredRecording,
} from '../recordingRecords'
import { writeNotes } from './writeNotes'

const NO_WORDS = { segments: [], messages: [], notes: null }

/** Transcript, chat and notes of a recording; empty where there are none. */
export const wordsOf = ({ records }: Platform, recordingId: string): RecordingWords =>
  records.of(RECORDING_WORDS).find({ recordingId }) ?? { ...NO_WORDS, recordingId }

export function changeWords(
  { records }: Platform,
  recording: StoredRecording,
  changes: Partial<RecordingWords>,
) {
  const { id: recordingId, ownerId } = recording
  const words = records.of(RECORDING_WORDS)
  const stored = words.find({ recordingId })
  if (stored) words.update(stored.id, changes)
  else words.create({ ...NO_WORDS, ...changes, recordingId, ownerId })
}

/** Adds what was said to a recording's transcript. The last words may come when its video is finished already. */
export function addSpokenLines(platform: Platform, id: string, lines: readonly SpokenLine[]): void {
  const recording = platform.records.of(RECORDINGS).get(id)
  if (!recording || recording.transcriptStatus === 'deleted') return
  changeWords(platform, recording, { segments: [...wordsOf(platform, id).segments, ...lines] })
  const growing =
    recording.transcriptStatus === 'recording'
      ? recording
      : changeRecording(platform, id, { transcriptStatus: 'recording' })
  if (growing.file || growing.status === 'failed') settleTranscript(platform, growing)
}

/** The capture is over: the words that were taken down are its transcript, and are summarised. */
export function settleTranscript(platform: Platform, recording: StoredRecording): void {
  if (recording.transcriptStatus !== 'recording') return
  summarize(platform, changeRecording(platform, recording.id, { transcriptStatus: 'completed' }))
}

/** Whether the capture is over, and transcription has heard nobody in it. */
export const isWithoutSpeech = ({ status, transcriptStatus }: StoredRecording): boolean =>
  transcriptStatus === 'none' && (status === 'completed' || status === 'failed')

/** Writes the notes of a recording anew from its transcript. */
export function summarize(platform: Platform, recording: StoredRecording): StoredRecording {
  const notes = writeNotes(wordsOf(platform, recording.id).segments)
  changeWords(platform, recording, { notes })
  return changeRecording(platform, recording.id, {
    summaryStatus: notes ? 'completed' : 'insufficient_speech',
  })
}

/** Deletes the transcript of a recording, and the notes that were made from it. */
export function deleteTranscript(platform: Platform, recording: StoredRecording): void {
  if (recording.recordingType === 'transcript_only') return removeRecording(platform, recording)
  platform.records.together(() => {
    changeWords(platform, recording, { segments: [], notes: null })
    changeRecording(platform, recording.id, { transcriptStatus: 'deleted', summaryStatus: undefined })
  })
}
