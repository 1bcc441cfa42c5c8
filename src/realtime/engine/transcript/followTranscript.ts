/*
 * Loads the transcript code when a client is bound and hands its listen to followWith. The
 * variable is shared with the flush action, which therefore reaches the latest transcript.
 */
import type { Engine } from '../core/Engine'
import { followWith } from '../core/followWith'
import type { TranscriptActions } from '../session/RealtimeSession'
import type { createTranscript } from './createTranscript'

/** Keeps the transcript of what is said in the channel. */
export function followTranscript(engine: Engine): TranscriptActions {
  let transcript: ReturnType<typeof createTranscript> | undefined
  followWith(engine.events.clientBound, async () => {
    transcript = (await import('./createTranscript')).createTranscript(engine)
    return transcript.listen
  })
  // Before the first load there is nothing to flush, and this resolves to undefined.
  return { flushPendingTranscript: async (options) => transcript?.flush(options) }
}
