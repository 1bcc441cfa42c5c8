import { isSameUid, toBaseUid } from '@protocol/mediaUids'
import type { SpokenSegment } from '@protocol/room/captions'
import type { CaptionMessage } from '@/realtime/speech/CaptionMessage'
import type { Studio } from '../../state/Studio'

/**
 * Every page hears everybody, but each sentence must be stored once. A page stores its own person's
 * words. The host's also stores those of speakers who have no page.
 */
function isOursToStore(studio: Studio, speakerUid: string): boolean {
  if (isSameUid(speakerUid, studio.entry.get().mediaUid)) return true
  return (
    studio.role.get().isHost && !Object.hasOwn(studio.room.get().snapshot?.participants ?? {}, speakerUid)
  )
}

/**
 * Sends a finished sentence to the room's transcript. Throws if it isn't stored but a later try may
 * succeed.
 */
export async function storeSentence(studio: Studio, caption: CaptionMessage): Promise<void> {
  const speakerUid = String(toBaseUid(caption.speakerUid))
  if (!isOursToStore(studio, speakerUid)) return
  const startMs = caption.spokenAt ?? caption.timestamp ?? Date.now()
  const segment: Omit<SpokenSegment, 'participantId'> = {
    id: `${speakerUid}|${caption.sentenceId ?? startMs}`,
    speakerUid,
    speaker: caption.speaker,
    text: caption.text,
    language: caption.language,
    startMs,
    endMs: caption.spokenUntil ?? startMs,
  }
  const outcome = await studio.room.get().emitTranscriptSegment(segment)
  if (outcome.ok || outcome.retryable === false || outcome.reason === 'not_allowed') return
  throw Object.assign(new Error(outcome.error), { retryable: true })
}
