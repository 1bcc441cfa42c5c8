import { type AnyRecord, isRecord, listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { firstFilledText, timeOf } from '../../record/playbackState'
import { recordingPath } from '../../record/recordingRequests'
import { type PreparedSegment, prepareTranscriptSegments } from './preparedSegments'

const MAX_STRUCTURED_NOTES_CHARS = 2000

/** What is known of a recording's words. A field is there only when it holds something. */
export interface RecordingNotes {
  transcriptSegments?: readonly unknown[]
  summary?: string
  keyPoints?: readonly string[]
  topics?: readonly string[]
  actionItems?: readonly string[]
  decisions?: readonly string[]
  structuredNotes?: unknown
}

/** A recording as the finder reads it. */
export interface SearchedRecording {
  /** The recording with its notes on top. */
  record: AnyRecord
  segments: readonly PreparedSegment[]
  notesBlocks: readonly string[]
}

/** The lines in the answer to a transcript request. */
export const segmentsOfAnswer = (answer: AnyRecord): readonly unknown[] =>
  listOf(answer.segments ?? recordOf(answer.data).segments ?? recordOf(answer.transcript).segments)

const firstFilledList = (...lists: unknown[]) => lists.map(listOf).find((list) => list.length > 0) ?? []

/** An item of the notes is a text, or a task with whom it was given to. */
function itemText(item: unknown): string {
  if (!isRecord(item)) return textOf(item)
  return [textOf(item.assignee), textOf(item.task)].filter(Boolean).join(': ').trim()
}

const textsOf = (...lists: unknown[]) =>
  firstFilledList(...lists)
    .map(itemText)
    .filter(Boolean)

/** Reads transcript and notes together. A request that fails only leaves its part out. */
export async function loadRecordingNotes(recordingId: string, signal?: AbortSignal): Promise<RecordingNotes> {
  const ask = (below: string) =>
    requestJson(recordingPath(recordingId, below), { signal }).then(recordOf, () => recordOf(null))
  const [transcript, answer] = await Promise.all([ask('/transcript'), ask('/notes')])
  const notes = recordOf(answer.notes ?? answer.data ?? answer)
  const summary = recordOf(notes.summary)
  const isStructured = isRecord(notes.summary) || Array.isArray(notes.assignments)
  const found: RecordingNotes = {
    transcriptSegments: firstFilledList(segmentsOfAnswer(transcript), notes.fullTranscript),
    summary: textOf(notes.summary) || textOf(summary.purpose),
    keyPoints: textsOf(notes.keyPoints, summary.keyTakeaways),
    topics: textsOf(notes.topics, summary.topics),
    actionItems: textsOf(notes.actionItems, notes.assignments),
    decisions: textsOf(notes.decisions, summary.nextSteps),
    structuredNotes: notes.structuredNotes ?? (isStructured && notes),
  }
  return Object.fromEntries(
    Object.entries(found).filter(([, value]) => (Array.isArray(value) ? value.length : value)),
  )
}

/** The notes as the model reads them, one block for each kind. */
function buildNotesBlocks(record: AnyRecord, segments: readonly PreparedSegment[]): string[] {
  const numbered = (list: unknown) =>
    textsOf(list)
      .map((item, index) => `${index + 1}. ${item}`)
      .join('\n')
  const { structuredNotes } = record
  const structured = isRecord(structuredNotes)
    ? JSON.stringify(structuredNotes, null, 2)
    : textOf(structuredNotes)
  const plainTranscript = firstFilledText(record, 'transcript', 'transcriptText', 'transcript_text')
  const blocks = [
    ['Summary:\n', textOf(record.summary)],
    ['Transcript:\n', segments.length === 0 ? plainTranscript : ''],
    ['Key Points:\n', numbered(record.keyPoints)],
    ['Topics Covered: ', textsOf(record.topics).join(', ')],
    ['Action Items:\n', numbered(record.actionItems)],
    ['Key Decisions:\n', numbered(record.decisions)],
    ['Structured Notes:\n', structured.slice(0, MAX_STRUCTURED_NOTES_CHARS)],
  ] as const
  return blocks.filter(([, content]) => content).map(([heading, content]) => heading + content)
}

export const durationOf = (record: AnyRecord): number =>
  numberOf(record.duration_seconds) || numberOf(record.duration)

export const recordingTypeOf = (record: AnyRecord): string =>
  firstFilledText(record, 'recordingType', 'recording_type', 'type') || 'general'

const START_FIELDS = [
  'recordingStartedAt',
  'recording_started_at',
  'startedAt',
  'started_at',
  'createdAt',
  'created_at',
  'created_date',
]

/** When a recording began, in milliseconds since the epoch. */
export const recordingStartMs = (record: AnyRecord): number | null =>
  START_FIELDS.map((field) => timeOf(record[field])).find((time) => time !== null) ?? null

export function toClipSource(recording: AnyRecord, notes: RecordingNotes = {}): SearchedRecording {
  const record = { ...recording, ...notes }
  const segments = prepareTranscriptSegments(record.transcriptSegments, {
    recordingStartMs: recordingStartMs(record),
  })
  return { record, segments, notesBlocks: buildNotesBlocks(record, segments) }
}
