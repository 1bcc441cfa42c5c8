import type { TranslationCaptionNotice } from '@protocol/room/translation'
import type { Live } from '@/lib/live/Live'
import type { RecordingAudioPublicationState } from '@/realtime/engine/session/RealtimeSession'
import type { MediaClient } from '@/realtime/media/MediaClient'
import type { SpeechTranslationState, TranslatedCaption } from './SpeechTranslationState'

export const KEPT_CAPTIONS = 50
/** The translation at full volume, the speaker at a fifth of it. */
export const DEFAULT_BALANCE = 0.9

/** What the page tells the client of either transport. */
export interface TranslationInputs {
  rtcClient: MediaClient | null
  getLocalAudioState: () => RecordingAudioPublicationState
  isMuted: boolean
  playbackMuted: boolean
  /** Translated voices must be silent, because the page is leaving the room. */
  holdAudio: boolean
}

/** The client of one transport. It lives as long as one connection to the room. */
export interface TranslationClient extends Live<SpeechTranslationState> {
  /** Called when the room has named the same transport again. */
  refresh?: () => void
}

/** Both play in full at the middle of the balance; towards an end the other one fades. */
export function volumesOf(balance: number) {
  const factorOf = (share: number) => Math.round(Math.max(0, Math.min(1, share * 2)) * 100) / 100
  return { translated: factorOf(balance), original: factorOf(1 - balance) }
}

export const captionOf = ({
  speakerId,
  sequence,
  text,
  targetLang,
}: TranslationCaptionNotice): TranslatedCaption => ({
  id: `${speakerId}:${sequence}`,
  speakerId,
  text,
  targetLang,
  at: Date.now(),
})

/** Repeats some work until the signal aborts. */
export function repeat(everyMs: number, work: () => void, signal: AbortSignal): void {
  if (signal.aborted) return
  const timer = setInterval(work, everyMs)
  signal.addEventListener('abort', () => clearInterval(timer))
}
