import {
  firstField,
  isRecord,
  listOf,
  textOf,
  type AnyRecord,
  firstFilled,
  parseJson,
} from '@protocol/fields'
import { text } from '@/lib/language/text'
import { readStorageItem } from '@/lib/platform/storage'
import { BUILD_ENV } from '@/lib/settings/buildEnv'

export type SoundType = 'ambient' | 'trigger'

/** Sent on the window after each change of the generated sounds. */
export const GENERATED_SOUNDS_EVENT = 'halvo:generated-sounds-updated'
const GENERATED_SOUNDS_KEY = 'halvo.generatedSounds'

/** Where the file of a built-in sound is. */
const builtInSoundUrl = (id: string) => `${BUILD_ENV.SOUND_LIBRARY_URL}/${id}.mp3`

export const BUILT_IN_AMBIENT_SOUNDS = [
  {
    id: 'rain',
    url: builtInSoundUrl('rain'),
    name: text('Rain'),
    description: text('Loopable ambience for a calm scene bed.'),
    sound_type: 'ambient',
    category: 'ambient',
    duration: 30,
    playback: { autoplay: true, loop: true, volume: 70, fade_in: 1, fade_out: 1 },
  },
] as const

const trigger = (id: string, name: string, description: string, duration: number) => ({
  id,
  url: builtInSoundUrl(id),
  name,
  description,
  sound_type: 'trigger',
  category: 'sound_effect',
  duration,
  playback: {
    autoplay: true,
    loop: false,
    volume: 80,
    start_at: 0,
    end_at: null,
    fade_in: 0,
    fade_out: 0,
    ducking: false,
  },
})

/** Sound effects that every host has; `scripts/sounds/` makes their files. */
export const BUILT_IN_TRIGGER_SOUNDS = [
  trigger('cash-register', text('Cash Register'), text('A short sale or purchase sting.'), 2),
  trigger('drum-roll', text('Drum Roll'), text('Build anticipation before a reveal.'), 4),
  trigger('celebration', text('Celebration'), text('A quick win or announcement flourish.'), 3),
  trigger('notification', text('Notification'), text('A concise alert chime.'), 1),
  trigger('swoosh', text('Swoosh'), text('A transition or movement cue.'), 1),
]

export const normalizeSoundType = (type: unknown): SoundType => (type === 'trigger' ? 'trigger' : 'ambient')

/** Where a sound's file is, whichever field names it; empty when none does. */
export const soundUrlOf = (sound: AnyRecord): string =>
  firstFilled(sound.url, sound.file_url, sound.fileUrl, sound.src)

/** The sounds that were generated on this device, newest first. */
export const readGeneratedSounds = (): AnyRecord[] =>
  listOf(parseJson(readStorageItem('localStorage', GENERATED_SOUNDS_KEY))).filter(isRecord)

/** Throws when the browser refuses: a sound that was paid for must not vanish in silence. */
function writeGeneratedSounds(sounds: readonly AnyRecord[]): void {
  window.localStorage.setItem(GENERATED_SOUNDS_KEY, JSON.stringify(sounds))
  window.dispatchEvent(new Event(GENERATED_SOUNDS_EVENT))
}

export const generatedSoundsOfType = (type: unknown): AnyRecord[] =>
  readGeneratedSounds().filter(
    ({ sound_type }) => normalizeSoundType(sound_type) === normalizeSoundType(type),
  )

const othersThan = (id: unknown) => readGeneratedSounds().filter((sound) => sound.id !== id)

/** Puts a sound at the front of the list, in place of one with its id. Null for one without a file. */
export function saveGeneratedSound(sound: AnyRecord): AnyRecord | null {
  const url = soundUrlOf(sound)
  if (!url) return null
  const type = normalizeSoundType(sound.sound_type)
  const saved = {
    ...sound,
    id: sound.id || `ai-sound-${Date.now()}`,
    name: textOf(sound.name) || 'Generated Sound',
    url,
    file_url: textOf(firstField(sound, 'file_url', 'fileUrl')) || url,
    sound_type: type,
    category: type === 'trigger' ? 'sound_effect' : 'ambient',
  }
  writeGeneratedSounds([saved, ...othersThan(saved.id)])
  return saved
}

export const removeGeneratedSound = (id: unknown): void => writeGeneratedSounds(othersThan(id))
