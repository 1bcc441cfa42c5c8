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

type Ground = Pick<Platform, 'records'>
type Lists = Pick<RecordingWords, 'segments' | 'messages'>

/** The most text in one record. A long meeting has more than the store accepts at once. */
const RECORD_LENGTH = 1_000_000

/**
 * The transcript, chat and notes of a recording, or empty ones. A long sentence is only stored
 * after shorter ones that others said meanwhile, so lines are sorted by their start.
 */
export function wordsOf({ records }: Ground, recordingId: string): RecordingWords {
  const stored = records.of(RECORDING_WORDS).list({ recordingId })
  return {
    recordingId,
    segments: stored
      .flatMap(({ segments }) => segments)
      .toSorted((one, other) => one.startMs - other.startMs),
    messages: stored.flatMap(({ messages }) => messages),
    notes: stored.find(({ notes }) => notes)?.notes ?? null,
  }
}

/** Adds to the words of a recording, at a cost that doesn't grow with them. */
export function addWords({ records }: Ground, recording: StoredRecording, added: Partial<Lists>): void {
  const { id: recordingId, ownerId } = recording
  records
    .of(RECORDING_WORDS)
    .create({ segments: [], messages: [], notes: null, ...added, recordingId, ownerId })
}

function splitForRecords<Item>(items: readonly Item[]): Item[][] {
  const parts: Item[][] = [[]]
  let length = 0
  for (const item of items) {
    const own = JSON.stringify(item).length
    length += own
    if (length > RECORD_LENGTH) {
      parts.push([])
      length = own
    }
    parts.at(-1)?.push(item)
  }
  return parts
}

export function changeWords(ground: Ground, recording: StoredRecording, changes: Partial<RecordingWords>) {
  const { id: recordingId, ownerId } = recording
  const words = ground.records.of(RECORDING_WORDS)
  ground.records.transaction(() => {
    const { notes, ...lists } = { ...wordsOf(ground, recordingId), ...changes }
    const [segments, messages] = [splitForRecords(lists.segments), splitForRecords(lists.messages)]
    words.removeWhere({ recordingId })
    for (let at = 0; at < Math.max(segments.length, messages.length); at += 1) {
      const part = {
        segments: segments[at] ?? [],
        messages: messages[at] ?? [],
        notes: at === 0 ? notes : null,
      }
      words.create({ ...part, recordingId, ownerId })
    }
  })
}

/** Gives a chat message other words, or removes it. No two of a recording have the same time. */
export function rewriteMessage(
  { records }: Ground,
  recordingId: string,
  timestamp: string,
  text: string | null,
) {
  const words = records.of(RECORDING_WORDS)
  for (const { id, messages } of words.list({ recordingId })) {
    const at = messages.findIndex((message) => message.timestamp === timestamp)
    if (at < 0) continue
    const rewritten = text === null ? [] : messages.slice(at, at + 1).map((one) => ({ ...one, text }))
    words.update(id, { messages: messages.toSpliced(at, 1, ...rewritten) })
  }
}

/** Adds lines to a recording's transcript. The last ones may come after its video is finished. */
export function addSpokenLines(platform: Platform, id: string, lines: readonly SpokenLine[]): void {
  const recording = platform.records.of(RECORDINGS).get(id)
  if (!recording || recording.transcriptStatus === 'deleted') return
  addWords(platform, recording, { segments: [...lines] })
  const growing =
    recording.transcriptStatus === 'recording'
      ? recording
      : changeRecording(platform, id, { transcriptStatus: 'recording' })
  if (growing.file || growing.status === 'failed') settleTranscript(platform, growing)
}

/** Call this when the recording has ended. Its transcript is now complete and gets summarized. */
export function settleTranscript(platform: Platform, recording: StoredRecording): void {
  if (recording.transcriptStatus !== 'recording') return
  summarize(platform, changeRecording(platform, recording.id, { transcriptStatus: 'completed' }))
}

/** Whether the recording has ended without any transcribed speech. */
export const isWithoutSpeech = ({ status, transcriptStatus }: StoredRecording): boolean =>
  transcriptStatus === 'none' && (status === 'completed' || status === 'failed')

/** Writes the notes of a recording again from its transcript. */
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
  platform.records.transaction(() => {
    changeWords(platform, recording, { segments: [], notes: null })
    changeRecording(platform, recording.id, { transcriptStatus: 'deleted', summaryStatus: undefined })
  })
}
