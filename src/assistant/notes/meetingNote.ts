/** A recording with its notes, as the meeting notes page reads it. Field names are the record's own. */
import {
  type AnyRecord,
  idText,
  isRecord,
  listOf,
  numberOf,
  numberOrNull,
  recordOf,
  textOf,
  trimmedTextOf,
} from '@protocol/fields'
import type { OxaRecapDigest } from '@protocol/oxa/records'
import { formatMinuteClock } from '@/lib/time/formats'
import { oxaRecapKey } from './recap/recapTexts'

interface TranscriptEntry {
  speaker_name: string
  text: string
  startMs: number
  elapsedLabel: string
}

export interface MeetingNote {
  /** The recording's id. */
  id: string
  title: string
  meeting_type: string
  start_time: string | null
  duration_minutes: number
  participants: AnyRecord[]
  transcript_entries: TranscriptEntry[] | null
  summary: { high_level: string; key_points: readonly unknown[] } | null
  topics?: readonly unknown[]
  action_items: AnyRecord[]
  decisions: AnyRecord[]
  questions: AnyRecord[]
  /** By meeting type. */
  scenario_insights: AnyRecord
  risks_blockers: AnyRecord[]
  opportunities: readonly unknown[]
  /** The record that the note was built from. */
  recording: AnyRecord
}

/** Makes records of all entries. An entry may be a plain text, which becomes this field. */
const recordsWith = (field: string, list: unknown): AnyRecord[] =>
  listOf(list).map((entry) => (isRecord(entry) ? entry : { [field]: entry }))

/** Whether a recording of the user's own carries a transcript, a summary or notes. */
export function hasMeetingNotes(recording: unknown): recording is AnyRecord {
  if (!isRecord(recording) || recording.recordingType === 'chat' || recording.access === 'viewer')
    return false
  return (
    ['transcriptS3Key', 'notesS3Key', 'summary', 'structuredNotes'].some((field) => recording[field]) ||
    ['keyPoints', 'actionItems', 'decisions', 'topics'].some(
      (field) => listOf(recording[field]).length > 0,
    ) ||
    ['transcriptStatus', 'notesStatus', 'summaryStatus'].some((field) => recording[field] === 'completed') ||
    recording.recordingType === 'transcript_only'
  )
}

export function recordingToMeetingNote(recording: AnyRecord): MeetingNote {
  const [seconds, summary] = [numberOf(recording.duration), textOf(recording.summary)]
  return {
    id: idText(recording._id || recording.id),
    title: textOf(recording.roomName || recording.name) || 'Meeting',
    meeting_type: textOf(recording.meetingType || recording.meeting_type) || 'other',
    start_time: textOf(recording.createdAt || recording.startedAt) || null,
    duration_minutes: seconds ? Math.max(1, Math.round(seconds / 60)) : 0,
    participants: recordsWith('name', recording.participants),
    transcript_entries: null,
    summary: summary ? { high_level: summary, key_points: listOf(recording.keyPoints) } : null,
    action_items: recordsWith('task', recording.actionItems),
    decisions: recordsWith('decision', recording.decisions),
    questions: [],
    scenario_insights: recordOf(recording.scenarioInsights),
    risks_blockers: recordsWith('description', recording.risksBlockers),
    opportunities: listOf(recording.opportunities),
    recording,
  }
}

function readSummaryOf(notes: AnyRecord): Partial<MeetingNote> {
  const { summary } = notes
  // The platform's notes may have key points outside their summary, too.
  const besides = listOf(notes.keyPoints || notes.key_points)
  if (!isRecord(summary))
    return textOf(summary) ? { summary: { high_level: textOf(summary), key_points: besides } } : {}
  const own = [...listOf(summary.keyTakeaways), ...listOf(summary.key_points)]
  return {
    summary: {
      high_level: textOf(summary.purpose || summary.high_level),
      key_points: own.length > 0 ? own : besides,
    },
    ...(Array.isArray(summary.topics) && { topics: summary.topics }),
  }
}

/** The note, with the fields that the structured notes have. The others stay. */
export function mergeStructuredNotes(note: MeetingNote, notes: unknown): MeetingNote {
  if (!isRecord(notes)) return note
  const actionItems = recordsWith('task', notes.assignments || notes.action_items || notes.actionItems).map(
    ({ task, assignee, owner, due_date, priority }) => ({
      task,
      owner: assignee || owner,
      due_date,
      priority,
    }),
  )
  const decisions = recordsWith('decision', notes.decisions)
  const asked = [
    ...listOf(notes.yourQuestions),
    ...listOf(notes.theirQuestions || notes.questions || notes.openQuestions),
  ]
  const questions = recordsWith('question', asked).map(({ question, askedBy, asked_by, answer }) => ({
    question,
    asked_by: askedBy || asked_by,
    answer,
    answered: Boolean(answer),
  }))
  return {
    ...note,
    title: textOf(notes.title) || note.title,
    ...readSummaryOf(notes),
    ...(actionItems.length > 0 && { action_items: actionItems }),
    ...(decisions.length > 0 && { decisions }),
    ...(questions.length > 0 && { questions }),
  }
}

/** The structured notes in an answer, wherever it keeps them. */
export const extractStructuredNotes = (answer: unknown): AnyRecord | null => {
  const { notes, data } = recordOf(answer)
  return [notes, recordOf(data).notes, data].find(isRecord) ?? null
}

/** The lines of a transcript that say anything. */
export const normalizeTranscriptEntries = (list: unknown): TranscriptEntry[] =>
  listOf(list)
    .map(recordOf)
    .filter(({ text }) => trimmedTextOf(text))
    .map((entry) => {
      const startMs = numberOrNull(entry.startMs) ?? numberOrNull(entry.timestamp) ?? 0
      const speaker_name = textOf(entry.speaker_name || entry.speakerName || entry.speaker) || 'Speaker'
      return {
        speaker_name,
        text: textOf(entry.text),
        startMs,
        elapsedLabel: formatMinuteClock(startMs / 1000),
      }
    })

/** The totals over recordings and recaps. A meeting that has both counts once, with the larger of its numbers. */
export function meetingNotesStats(notes: readonly MeetingNote[], digests: readonly OxaRecapDigest[]) {
  // A session with several guests has a recap for each, all with the same key.
  const unpaired = [...digests]
  const pairs = notes.map((note) => {
    const key = oxaRecapKey(note.recording)
    const place = unpaired.findIndex(({ meetingKey }) => meetingKey === key)
    return { note, digest: place < 0 ? undefined : unpaired.splice(place, 1)[0] }
  })
  const meetings = [
    ...pairs.map(({ note, digest }) => ({
      actionItems: Math.max(note.action_items.length, digest?.actionItems ?? 0),
      decisions: Math.max(note.decisions.length, digest?.decisions ?? 0),
    })),
    ...unpaired,
  ]
  const sum = (numbers: number[]) => numbers.reduce((total, number) => total + number, 0)
  return {
    meetings: meetings.length,
    actionItems: sum(meetings.map(({ actionItems }) => actionItems)),
    decisions: sum(meetings.map(({ decisions }) => decisions)),
    hours: Math.round(sum(notes.map(({ duration_minutes }) => duration_minutes)) / 60),
  }
}
