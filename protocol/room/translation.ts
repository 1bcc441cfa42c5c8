/** Samples a second of all sound that travels on the room socket: 16 bits, mono, little-endian. */
export const TRANSLATION_SAMPLE_RATE = 16_000
/** A microphone frame lasts 100 ms. */
export const TRANSLATION_TAP_FRAME_SAMPLES = 1_600

/** Native: translated voices are participants of the media channel. Legacy: sound travels on the room socket. */
export type TranslationTransport = 'native-agora' | 'legacy-socket'

export type TranslationVoice = 'female' | 'male'

/** The host's rules for the room. Without `allowedTargets`, every language is allowed. */
export interface TranslationPolicy {
  enabled: boolean
  allowAudio: boolean
  allowCaptions: boolean
  allowedTargets?: readonly string[]
}

export interface TranslationListening {
  /** Null means that nothing is translated for this person. */
  targetLang: string | null
  captions: boolean
  audio: boolean
}

/** One person's choice, as the server keeps it. */
export interface TranslationSettings {
  /** What they speak, hear and read in the native transport. */
  language: string | null
  listening: TranslationListening
  /** `voice` is how they sound to others; null until they have chosen. */
  speaking: { consented: boolean; spokenLang: string | null; voice: TranslationVoice | null }
}

/** Whether translation can run in a room at all, and between which languages. */
export interface TranslationAvailability {
  available: boolean
  featureEnabled?: boolean
  reason?: string
  targets?: readonly string[]
  sources?: readonly string[]
  languages?: readonly { code: string; label: string }[]
}

export const NO_TRANSLATION_POLICY: TranslationPolicy = {
  enabled: false,
  allowAudio: false,
  allowCaptions: false,
}

export const NO_TRANSLATION_SETTINGS: TranslationSettings = {
  language: null,
  listening: { targetLang: null, captions: false, audio: false },
  speaking: { consented: false, spokenLang: null, voice: null },
}

export const allowsTarget = ({ allowedTargets = [] }: TranslationPolicy, language: string): boolean =>
  allowedTargets.length === 0 || allowedTargets.includes(language)

/** One speaker's voice in one language, as a participant of the media channel. */
export interface TranslationTrack {
  uid: number
  /** The speaker's own media uid. */
  sourceUid: number
  participantId: string
  language: string
  spokenLanguage: string
  ready: boolean
}

export type TranslationSpeakerState = 'starting' | 'ready' | 'degraded' | 'capacity' | 'stopped'

export interface TranslationSpeakerStatus {
  participantId: string
  state: TranslationSpeakerState
  /** "captions" is about the speaker's captions; anything else about their voices. */
  scope?: string
  languages?: readonly string[]
  sourceUid?: number
}

/** A later text of the same speaker and sequence replaces the line. */
export interface TranslationCaptionNotice {
  speakerId: string
  sequence: number
  text: string
  targetLang: string
}

export type Pcm = ArrayBuffer | Uint8Array

/** A piece of a translated segment of speech. `aborted` comes with `end`, and takes the segment back. */
export interface TranslatedAudioChunk {
  speakerId: string
  targetLang: string
  sequence: number
  chunkIndex?: number
  end?: boolean
  aborted?: boolean
  pcm?: Pcm
  sampleRate?: number
}

/**
 * The local platform creates no sound, so it asks the speaker's page to send the translated voice.
 */
export interface LocalVoiceOrder {
  uid: number
  voice: TranslationVoice
  appId: string
  channel: string
  token: string
  /** A test's switch: the voice also comes back through the speaker's microphone. */
  isFedBack: boolean
}

/** The answer to any request of translation; each fills what concerns it. */
export interface TranslationReply {
  ok: boolean
  reason?: string
  policy?: TranslationPolicy
  settings?: TranslationSettings
  /** Of a room echo: nobody else listens to that voice. */
  sole?: boolean
}

export interface TranslationStateReply extends TranslationReply {
  transport?: TranslationTransport
  participantId?: string
  availability?: TranslationAvailability
  tracks?: readonly TranslationTrack[]
  revision?: number
}

type InMeeting<Fields = object> = Fields & { meetingId: string }
type Ask<Fields, Answer = TranslationReply> = { payload: InMeeting<Fields>; answer: Answer }

export interface TranslationRoomRequests {
  'translation:get-state': Ask<object, TranslationStateReply>
  'translation:set-host-policy': Ask<Partial<TranslationPolicy>>
  'translation:set-my-language': Ask<{
    language: string | null
    captions: boolean
    audio: boolean
    voice: TranslationVoice
  }>
  'translation:set-listener': Ask<TranslationListening>
  'translation:set-speaker-consent': Ask<{ consented: boolean; spokenLang: string | null }>
  /** `source` "voice": the sound goes out under the uid of the phone's voice engine. */
  'translation:publication': Ask<{ published: boolean; source?: 'voice' }>
  'translation:room-echo': Ask<{ speakerId: string; language: string }>
  'translation:audio': Ask<{ pcm: Pcm }, void>
  'translation:local-voice-state': Ask<{ uid: number; isRunning: boolean }>
}

export interface TranslationRoomNotices {
  'translation:policy-changed': InMeeting<{ policy?: TranslationPolicy }>
  /** Always the whole list. */
  'translation:tracks': InMeeting<{ revision?: number; tracks: readonly TranslationTrack[] }>
  'translation:caption': InMeeting<TranslationCaptionNotice>
  'translation:audio': InMeeting<TranslatedAudioChunk>
  'translation:speaker-status': InMeeting<TranslationSpeakerStatus>
  /** The room has taken this page in: translation can be asked now. */
  'translation:viewer-ready': InMeeting
  'translation:local-voices': InMeeting<{ orders: readonly LocalVoiceOrder[] }>
}
