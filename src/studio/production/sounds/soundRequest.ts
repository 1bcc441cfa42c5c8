import type { AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import type { SoundType } from '@/lib/studio/soundLibrary'

/** What a generated sound can be of. */
export const SOUND_SUBJECTS = [
  { id: 'applause', name: text('Applause'), emoji: '👏' },
  { id: 'laughter', name: text('Laughter'), emoji: '😂' },
  { id: 'drums', name: text('Drums'), emoji: '🥁' },
  { id: 'bell', name: text('Bell'), emoji: '🔔' },
  { id: 'fanfare', name: text('Fanfare'), emoji: '🎺' },
  { id: 'rain', name: text('Rain'), emoji: '🌧️' },
  { id: 'ocean', name: text('Ocean'), emoji: '🌊' },
  { id: 'forest', name: text('Forest'), emoji: '🌲' },
  { id: 'cafe', name: text('Café'), emoji: '☕' },
  { id: 'wind', name: text('Wind'), emoji: '💨' },
] as const

export const SOUND_INTENSITIES = [
  { value: 'low', label: text('Low') },
  { value: 'medium', label: text('Medium') },
  { value: 'high', label: text('High') },
]

export const SOUND_STYLES = [
  { value: 'natural', label: text('Natural') },
  { value: 'cinematic', label: text('Cinematic') },
  { value: 'playful', label: text('Playful') },
  { value: 'calm', label: text('Calm') },
]

/** What a provider is asked for. */
export interface SoundRequest {
  prompt: string
  /** In seconds. */
  duration: number
  /** One of the subjects. */
  soundType: string
  sound_type: SoundType
  intensity: string
  style: string
}

/** Makes a sound; its answer names the file in `url`. */
export type SoundProvider = (request: SoundRequest) => Promise<AnyRecord>

export const subjectOf = ({ soundType }: SoundRequest) =>
  SOUND_SUBJECTS.find(({ id }) => id === soundType) ?? SOUND_SUBJECTS[0]

/** The request with the host's own words, or else with words made from its choices. */
export function withPrompt(request: SoundRequest): SoundRequest {
  const { prompt, intensity, style, duration } = request
  const subject = subjectOf(request).name.toLowerCase()
  const usual = `Generate a ${intensity} intensity ${style} sounding ${subject} sound effect that lasts approximately ${duration} seconds`
  return { ...request, prompt: prompt || usual }
}
