import { type AnyRecord, idText, isRecord, listOf, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { statusOf } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { text } from '@/lib/language/translate'
import { recordingPath } from '@/recordings/record/recordingRequests'
import { notesHaveContent } from '@/recordings/record/transcriptState'
import type { MeetingHistorySession } from '../history/historyRequests'

const USUAL_RETRY_SECONDS = 30

/** Where a meeting's transcript and notes are asked for: first by its room and session, then through its recording. */
export interface WordPaths {
  ofSession: string
  ofRecording: string | null
}

/** The notes of a meeting, or why there are none. */
export interface MeetingNotes {
  notes: AnyRecord | null
  /** The server's word, or "load_failed". */
  availability: string | null
  reason: string | null
  retrySeconds: number | null
}

export const NO_NOTES: MeetingNotes = { notes: null, availability: null, reason: null, retrySeconds: null }

/** Null for a session that lacks its room or its id. */
export function wordPathsOf(session: MeetingHistorySession): WordPaths | null {
  const ids = [session.roomId, session.sessionId].map(idText)
  const recordingId = idText(session.recordingId)
  if (!ids.every(Boolean)) return null
  return {
    ofSession: `/transcript/${ids.map(encodeURIComponent).join('/')}`,
    ofRecording: recordingId ? recordingPath(recordingId) : null,
  }
}

/** Without a fallback text, because each caller has its own sentence for a failure. */
export const fetchMeetingJson = (path: string, request?: JsonRequest) =>
  requestJson(path, { fallbackText: '', mustBeJson: true, ...request })

const isNotFound = (error: unknown) => statusOf(error) === 404

/**
 * The lines of the transcript, from the first place that has one. Rejects if no place has one and a
 * request has failed.
 */
export async function loadMeetingTranscript({ ofSession, ofRecording }: WordPaths, signal: AbortSignal) {
  let failure: unknown = null
  for (const path of ofRecording ? [ofSession, `${ofRecording}/transcript`] : [ofSession]) {
    try {
      const answer: AnyRecord = await fetchMeetingJson(path, { signal })
      return listOf(answer.segments ?? recordOf(answer.data).segments).filter(isRecord)
    } catch (error) {
      if (!isNotFound(error)) failure ??= error
    }
  }
  if (failure) throw failure
  return []
}

function readNotesAnswer(answer: AnyRecord): MeetingNotes {
  const found = [answer.notes, recordOf(answer.data).notes, answer.data].map(recordOf).find(notesHaveContent)
  return {
    notes: found ?? null,
    availability: textOf(answer.availability) || null,
    reason: textOf(answer.reason) || null,
    retrySeconds: numberOrNull(answer.retry_after_seconds),
  }
}

export async function loadMeetingNotes({ ofSession, ofRecording }: WordPaths, signal: AbortSignal) {
  let hasFailed = false
  for (const path of ofRecording ? [ofSession, ofRecording] : [ofSession]) {
    try {
      const read = readNotesAnswer(await fetchMeetingJson(`${path}/notes`, { signal }))
      if (read.notes || read.availability || read.retrySeconds !== null) return read
    } catch (error) {
      hasFailed ||= !isNotFound(error)
    }
  }
  return hasFailed ? { ...NO_NOTES, availability: 'load_failed' } : NO_NOTES
}

export async function generateMeetingNotes({ ofSession }: WordPaths): Promise<MeetingNotes> {
  const read = readNotesAnswer(await fetchMeetingJson(`${ofSession}/generate-notes`, { method: 'POST' }))
  if (read.availability && read.availability !== 'ready') {
    const isProcessing = read.availability === 'processing'
    return {
      ...read,
      notes: null,
      retrySeconds: isProcessing ? (read.retrySeconds ?? USUAL_RETRY_SECONDS) : null,
    }
  }
  if (!read.notes) throw new Error(text('AI notes generation did not return notes. Please try again.'))
  return { ...NO_NOTES, availability: 'ready', notes: read.notes }
}
