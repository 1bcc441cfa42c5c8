import { createLive } from '@/lib/live/Live'
import { studioPart } from '../../state/studioPart'

/** The host's rules for the room. No `allowedTargets` allows every language. */
export interface TranslationPolicy {
  enabled: boolean
  allowAudio: boolean
  allowCaptions: boolean
  allowedTargets?: readonly string[]
}

/** What one person wants of live translation; no language switches it off for them. */
export interface TranslationChoice {
  language: string | null
  voice: string
  captions?: boolean
  audio?: boolean
}

/** What screens read about live speech translation. Its operations never throw: a failure becomes `error`. */
export interface SpeechTranslationState {
  availability: {
    available: boolean
    targets?: readonly string[]
    languages?: readonly { code: string; label: string }[]
  }
  policy: TranslationPolicy
  settings: {
    language?: string | null
    listening?: { targetLang: string | null; audio: boolean }
    speaking?: { voice?: string | null }
  }
  speakingReadiness?: 'ready' | 'starting' | null
  voicePaused?: boolean
  busy: boolean
  error: string | null
  status: 'degraded' | null
  setMyChoice: (choice: TranslationChoice) => unknown
  setHostPolicy: (policy: Partial<TranslationPolicy>) => unknown
  resumeVoice?: () => void
}

/** Set by the client of speech translation; null in a room without one. */
export const speechTranslationOf = studioPart(() => createLive<SpeechTranslationState | null>(null))
