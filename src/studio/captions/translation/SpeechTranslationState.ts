import type {
  TranslationAvailability,
  TranslationListening,
  TranslationPolicy,
  TranslationReply,
  TranslationSettings,
  TranslationSpeakerState,
} from '@protocol/room/translation'
import { createLive } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** What one person wants of live translation; no language switches it off for them. */
export interface TranslationChoice {
  language: string | null
  voice: string
  captions?: boolean
  audio?: boolean
}

export interface TranslatedCaption {
  /** The speaker's id, a colon and the sequence. */
  id: string
  speakerId: string
  text: string
  targetLang: string
  /** When it arrived here. */
  at: number
}

/** What screens read about live speech translation. Its operations never throw: a failure becomes `error`. */
export interface SpeechTranslationState {
  transport: 'native' | 'legacy'
  availability: TranslationAvailability
  policy: TranslationPolicy
  settings: TranslationSettings
  /** The last fifty, oldest first. */
  captions: readonly TranslatedCaption[]
  speakerStatus: Readonly<Record<string, TranslationSpeakerState>>
  status: 'degraded' | null
  /** Participant ids and media uids of those whose own voice plays at `originalSpeechVolume`. */
  duckedSpeakerIds: readonly string[]
  originalSpeechVolume: number
  error: string | null
  busy: boolean
  /** The page sends the microphone's sound to the server. */
  isTapping: boolean
  setHostPolicy: (policy: Partial<TranslationPolicy>) => Promise<TranslationReply>
  setMyChoice: (choice: TranslationChoice) => Promise<TranslationReply>
  setListening: (listening: TranslationListening) => Promise<TranslationReply>

  // Only from the native transport.
  captionStatus?: 'recovering' | 'live' | 'waiting' | null
  speakingReadiness?: 'ready' | 'starting' | null
  /** Media uids of the speakers whose captions come translated. */
  translatedSourceUids?: readonly string[]
  /** The last time that a translated voice came back through its speaker's microphone. */
  roomEcho?: { at: number; paused: boolean } | null
  voicePaused?: boolean
  resumeVoice?: () => void

  // Only from the legacy transport.
  /** From 0, only the speaker, to 1, only the translation. */
  balance?: number
  setBalance?: (balance: number) => void
  setSpeakerConsent?: (consented: boolean, spokenLang: string | null) => Promise<TranslationReply>
}

/** Null until the room has said which transport it uses. */
export const speechTranslationOf = studioPart(() => createLive<SpeechTranslationState | null>(null))
