import { type AnyRecord, numberOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { soundUrlOf } from '@/lib/studio/soundLibrary'
import { clampVolume, readClipSource, trimOf, type ClipSource, type Trim } from './playback'

export const AUDIO_MAX_UPLOAD_MB = 50
export const DEFAULT_AUDIO_VOLUME = 80

/** People talk over background sounds, so by default these don't lower the microphones. */
export const AUDIO_CATEGORIES = [
  { id: 'background_music', name: text('Background Music'), defaultDucking: false },
  { id: 'music', name: text('Music'), defaultDucking: true },
  { id: 'ambient', name: text('Ambient'), defaultDucking: false },
  { id: 'voice', name: text('Voice'), defaultDucking: true },
  { id: 'notification', name: text('Notification'), defaultDucking: false },
  { id: 'sound_effect', name: text('Sound Effect'), defaultDucking: false },
] as const

/** The data of an audio element and of a sound effect. */
export interface AudioPayload extends ClipSource {
  category: string
  /** "trigger" marks a one-shot sound effect. */
  sound_type: 'ambient' | 'trigger'
  playback: Trim & {
    autoplay: boolean
    loop: boolean
    volume: number
    /** Lowers the microphones while it plays. */
    ducking: boolean
    fade_in: number
    fade_out: number
  }
}

/** Reads any data as a sound. Missing fields get the values of a new one. */
export function readAudio(data: unknown, forcedSoundType?: 'trigger'): AudioPayload {
  const record = recordOf(data)
  const playback = recordOf(record.playback)
  const isTrigger = (forcedSoundType ?? record.sound_type) === 'trigger'
  const source = readClipSource(record)
  return {
    ...source,
    category: isTrigger ? 'sound_effect' : textOf(record.category) || 'background_music',
    sound_type: isTrigger ? 'trigger' : 'ambient',
    playback: {
      ...trimOf(playback, source.duration),
      autoplay: typeof playback.autoplay === 'boolean' ? playback.autoplay : isTrigger,
      loop: playback.loop === true,
      volume: clampVolume(playback.volume ?? DEFAULT_AUDIO_VOLUME),
      ducking: playback.ducking === true,
      fade_in: numberOf(playback.fade_in),
      fade_out: numberOf(playback.fade_out),
    },
  }
}

/** The data of a sound effect that plays one of the built-in sounds. */
export function toSoundEffectPresetElement(preset: AnyRecord = {}) {
  const url = soundUrlOf(preset)
  const duration = numberOf(preset.duration)
  return {
    preset_id: textOf(preset.id),
    name: textOf(preset.name) || 'Sound Effect',
    description: textOf(preset.description),
    src_type: textOf(preset.src_type) || 'preset',
    file_url: url,
    url,
    duration,
    category: 'sound_effect',
    sound_type: 'trigger',
    playback: {
      autoplay: true,
      loop: false,
      start_at: 0,
      end_at: duration || null,
      volume: DEFAULT_AUDIO_VOLUME,
      ducking: false,
      fade_in: 0,
      fade_out: 0,
      ...recordOf(preset.playback),
    },
  }
}

/** Whether the sound is one of those that a recording may silence. */
export const isNotificationSoundGateEligible = (audio: { category?: unknown; sound_type?: unknown }) =>
  audio.category === 'notification' || audio.sound_type === 'trigger'
