/*
 * Serves a recording's transcript, notes and chat over HTTP, and lets callers delete the
 * transcript or have the notes written again. Each handler first gets the recording through
 * `needRecording`, with 'change' for everything but reading. The transcript and notes answers add
 * an availability taken from the recording's status fields, which tells the client whether to
 * wait, show or give up.
 */
import type { FastifyInstance } from 'fastify'
import type { IdRequest } from '../../../ground/http/fields'
import { Refusal } from '../../../ground/refusal'
import type { Platform } from '../../../platform'
import { needRecording } from '../recordingAccess'
import type { StoredRecording } from '../recordingRecords'
import { deleteTranscript, isWithoutSpeech, summarize, wordsOf } from './recordingWords'

/**
 * Replaces the `none` state once the recording has ended, or clients would be told to keep asking
 * for a transcript that has no lines.
 */
const NO_SPEECH = { availability: 'no_speech', next_action: 'none' }

/**
 * Keyed by `transcriptStatus`. A new status needs an entry, because spreading a missing one would
 * leave the answer without any availability.
 */
const TRANSCRIPT_STATES = {
  none: { availability: 'processing', retry_after_seconds: 10 },
  completed: { availability: 'ready', source: 'database', isLiveTranscript: false },
  recording: { availability: 'partial', isLiveTranscript: true, retry_after_seconds: 10 },
  disabled: { availability: 'unavailable', reason: 'transcription_disabled', next_action: 'none' },
  deleted: { availability: 'unavailable', reason: 'deleted', next_action: 'none' },
}

/**
 * The order matters. Finished notes stay ready even if late lines set the transcript back to
 * `recording`. Missing speech is checked before `none`, so a failed recording with transcript
 * status `none` gives `no_speech` instead of `processing`.
 */
function notesStateOf(recording: StoredRecording) {
  const { summaryStatus, transcriptStatus } = recording
  if (summaryStatus === 'completed') return { availability: 'ready' }
  if (isWithoutSpeech(recording)) return { availability: 'unavailable', reason: 'no_speech' }
  if (transcriptStatus === 'recording' || transcriptStatus === 'none') return { availability: 'processing' }
  return { availability: 'unavailable', reason: summaryStatus }
}

/** The three answers on what was said and written, by the last word of their path; share links give the same. */
export const WORD_ANSWERS = {
  transcript: (platform: Platform, recording: StoredRecording) => ({
    success: true,
    segments: wordsOf(platform, recording.id).segments,
    ...(isWithoutSpeech(recording) ? NO_SPEECH : TRANSCRIPT_STATES[recording.transcriptStatus]),
  }),
  notes(platform: Platform, recording: StoredRecording) {
    // The state is sent both beside and inside the notes. Notes that are null spread to nothing,
    // so `notes` is still an object then.
    const state = notesStateOf(recording)
    return { success: true, ...state, notes: { ...wordsOf(platform, recording.id).notes, ...state } }
  },
  chat: (platform: Platform, { id }: StoredRecording) => ({
    success: true,
    messages: wordsOf(platform, id).messages,
  }),
}

export function wordRoutes(api: FastifyInstance, platform: Platform) {
  for (const [path, answer] of Object.entries(WORD_ANSWERS)) {
    api.get(`/recording/:id/${path}`, (request: IdRequest) =>
      answer(platform, needRecording(platform, request).recording),
    )
  }

  // For a recording of type `transcript_only`, this removes the whole recording.
  api.delete('/recording/:id/transcript', (request: IdRequest) => {
    deleteTranscript(platform, needRecording(platform, request, 'change').recording)
    return { success: true }
  })

  api.post('/recording/:id/generate-notes', (request: IdRequest) => {
    const { recording } = needRecording(platform, request, 'change')
    if (recording.transcriptStatus !== 'completed')
      throw new Refusal(409, 'A summary needs a finished transcript.')
    // The answer needs the record that `summarize` returns, since the one read above still has the
    // old `summaryStatus`. Too little speech isn't an error here: it gives `unavailable` with the
    // reason `insufficient_speech`.
    return WORD_ANSWERS.notes(platform, summarize(platform, recording))
  })

  api.post('/recording/:id/retranscribe', (request: IdRequest) => {
    needRecording(platform, request, 'change')
    // There is no speech recognition here. A transcript consists of the live captions.
    throw new Refusal(409, 'Transcripts are made from live captions and cannot be made again.')
  })
}
