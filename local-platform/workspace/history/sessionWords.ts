/*
 * Serves transcript and notes for a meeting as a whole, though words are kept with each recording.
 * Every route begins with `needParts`, which checks the caller's right and returns the recordings
 * by start. `listLines` joins their words on one timeline, and `answerNotes` makes the notes from
 * that. Deleting and generating are for the owner; reading is open to whoever may see the meeting.
 */
import type { FastifyInstance, FastifyRequest } from 'fastify'
import { forbidden, notFound, Refusal } from '../../ground/refusal'
import type { Platform } from '../../platform'
import type { SpokenLine, StoredRecording } from '../recordings/recordingRecords'
import { deleteTranscript, summarize, wordsOf } from '../recordings/words/recordingWords'
import { writeNotes } from '../recordings/words/writeNotes'
import { findSessionFor } from './historyAccess'
import { recordingsOf } from './savedSessions'

type WordsRequest = FastifyRequest<{ Params: { roomId: string; sessionId: string } }>

const PATH = '/transcript/:roomId/:sessionId'
const TOO_LITTLE_SPEECH = { success: true, availability: 'unavailable', reason: 'insufficient_speech' }
const STILL_WRITING = { success: true, availability: 'processing', retry_after_seconds: 10 }

/** The recordings of the meeting that the path names, which hold its words. Strangers learn of no meeting. */
function needParts(platform: Platform, request: WordsRequest, right: 'view' | 'change' = 'view') {
  const caller = platform.callers.need(request)
  const session = findSessionFor(platform, caller, request.params.sessionId)
  // Covers two cases: no session in the caller's reach, where `undefined` differs from any id, and
  // a session of another room than the path says.
  if (session?.roomId !== request.params.roomId) throw notFound()
  // Comes after the 404, so only somebody who may see the meeting learns that changing it is
  // forbidden.
  if (right === 'change' && session.ownerId !== caller.user.id)
    throw forbidden('Only the owner can change this meeting’s transcript.')
  return recordingsOf(platform, session)
}

/** What was said in all parts, timed from the start of the first. */
function listLines(platform: Platform, parts: readonly StoredRecording[]): SpokenLine[] {
  const lines = parts.flatMap(({ id, startedAt }) => {
    // Each recording times its lines from its own start. If parts began at 10:00 and 11:05, the
    // second is shifted by 3,900,000 ms, and its line at 2,000 becomes 3,902,000. This needs the
    // parts sorted by start, or offsets could be negative.
    const offsetMs = Date.parse(startedAt) - Date.parse(parts[0]?.startedAt ?? startedAt)
    const { segments } = wordsOf(platform, id)
    return segments.map((line) => ({
      ...line,
      startMs: line.startMs + offsetMs,
      endMs: line.endMs + offsetMs,
    }))
  })
  // Sorted because parts of the meeting may have been recorded at the same time.
  return lines.toSorted((one, other) => one.startMs - other.startMs)
}

const isStillWritten = ({ transcriptStatus }: StoredRecording) => transcriptStatus === 'recording'

function answerNotes(platform: Platform, parts: readonly StoredRecording[]) {
  // One unfinished part holds back the answer for all, since notes made now would lack its words.
  if (parts.some(isStillWritten)) return STILL_WRITING
  const notes = writeNotes(listLines(platform, parts))
  return notes ? { success: true, availability: 'ready', notes } : TOO_LITTLE_SPEECH
}

/** Transcript and notes of a whole meeting. */
export function sessionWordRoutes(api: FastifyInstance, platform: Platform) {
  api.get(PATH, (request: WordsRequest) => ({
    success: true,
    segments: listLines(platform, needParts(platform, request)),
  }))

  api.delete(PATH, (request: WordsRequest) => {
    const parts = needParts(platform, request, 'change')
    // Checked for all parts before the first deletion, so a refusal leaves every transcript as it
    // was. The transaction does the same if a deletion fails midway.
    if (parts.some(isStillWritten)) throw new Refusal(409, 'This transcript is still being written.')
    platform.records.transaction(() => parts.forEach((part) => deleteTranscript(platform, part)))
    return { success: true }
  })

  api.get(`${PATH}/notes`, (request: WordsRequest) => {
    const parts = needParts(platform, request)
    // `null` notes mean that nobody has asked for any and none are on their way. That differs from
    // `unavailable`, where the words were too few.
    const hasNotes = parts.some((part) => part.summaryStatus || isStillWritten(part))
    return hasNotes ? answerNotes(platform, parts) : { success: true, notes: null }
  })

  api.post(`${PATH}/generate-notes`, (request: WordsRequest) => {
    const parts = needParts(platform, request, 'change')
    // Parts without a completed transcript are passed over. The answer is then worked out from the
    // lines of all parts, so it can still be that too little was said.
    for (const part of parts) if (part.transcriptStatus === 'completed') summarize(platform, part)
    return answerNotes(platform, parts)
  })
}
