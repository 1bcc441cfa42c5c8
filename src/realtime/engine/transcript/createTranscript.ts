/*
 * Connects the stream messages of a client to the page and to the transcript. A message from a
 * platform uid is parsed to a caption, which goes to the page as a draft and then to
 * TranscriptAdmission. The admission outlives a single binding, so sentences still open when one
 * client goes can be sent again under the next.
 */
import { isPlatformUid } from '@protocol/mediaUids'
import { logger } from '@/lib/logging/logger'
import type { CaptionDraft, CaptionMessage } from '@/realtime/speech/CaptionMessage'
import { parseSttStreamMessage } from '@/realtime/speech/messages/parseSttStreamMessage'
import { isMarkedFinal } from '@/realtime/speech/sentences/mergeSentence'
import type { ClientBinding, Engine } from '../core/Engine'
import { TRANSCRIPT_IDLE_FLUSH_MS } from '../timings'
import { TranscriptAdmission } from './TranscriptAdmission'

function draftOf(caption: CaptionMessage): CaptionDraft {
  const { text, speaker, speakerUid, sourceUid, language, sentenceId = null } = caption
  const isFinal = sentenceId ? isMarkedFinal(caption) : caption.isFinal
  return { text, isFinal, detectedLanguage: language, speaker, speakerUid, sourceUid, seq: sentenceId }
}

/** Hears the transcription agent: every caption goes to the page at once, every finished sentence to the transcript. */
export function createTranscript({ inputs }: Pick<Engine, 'inputs'>) {
  // The handler is looked up at every send, so a replaced one is used at once. Without a handler
  // the result is undefined, which the admission takes as stored.
  const admission = new TranscriptAdmission((caption, options) =>
    inputs.get().onTranscript?.(caption, options),
  )
  // flush needs its binding because it uses private fields; listen does not use this and can be
  // passed on alone.
  return {
    flush: admission.flush.bind(admission),
    listen(binding: ClientBinding): void {
      binding.on('stream-message', (uid, payload) => {
        // A message names its speaker: from a guest's client, it could put words into anybody's mouth.
        if (!isPlatformUid(uid)) return
        const { participants, onCaptionDraft } = inputs.get()
        const caption = parseSttStreamMessage(
          payload,
          uid,
          participants,
          binding.client.getNtpWallTimeInMs?.(),
        )
        if (!caption) return
        // An error in the page's handler must not keep the caption from the transcript.
        try {
          onCaptionDraft?.(draftOf(caption))
        } catch (error) {
          logger.warn('[Agora] Caption draft handler threw:', error instanceof Error ? error.message : error)
        }
        admission.hear(caption)
      })
      binding.every(TRANSCRIPT_IDLE_FLUSH_MS, () => admission.flushIdle())
      // Nobody waits for this last flush.
      binding.onUnbind(() => void admission.flush())
    },
  }
}
