import { getIntlLocale } from '@/lib/language/activeLocale'
import { text } from '@/lib/language/text'
import { createLive, type WritableLive } from '@/lib/live/Live'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'
import {
  DEFAULT_CAPTION_LANGUAGE,
  normalizeCaptionLanguageId,
} from '@/realtime/speech/languages/captionLanguages'

/** The sizes of captions; `rem` is that of the newest line. */
export const CAPTION_TEXT_SIZES = [
  { value: 'small', label: text('Small'), rem: 0.875 },
  { value: 'medium', label: text('Medium'), rem: 1 },
  { value: 'large', label: text('Large'), rem: 1.25 },
  { value: 'xlarge', label: text('Extra large'), rem: 1.5 },
] as const

export const normalizeCaptionTextSize = (size: string | null | undefined) =>
  CAPTION_TEXT_SIZES.find(({ value }) => value === size) ?? CAPTION_TEXT_SIZES[1]

function remembered(key: string, read: (stored: string | null) => string): WritableLive<string> {
  const choice = createLive(read(readStorageItem('localStorage', key)))
  choice.subscribe(() => void writeStorageItem('localStorage', key, choice.get()))
  return choice
}

/** The language that this person speaks and reads captions in; at first that of the interface. */
export const captionLanguage = remembered(
  'halvo:caption-language',
  (stored) => normalizeCaptionLanguageId(stored ?? getIntlLocale()) ?? DEFAULT_CAPTION_LANGUAGE,
)

export const captionTextSize = remembered(
  'halvo:caption-text-size',
  (size) => normalizeCaptionTextSize(size).value,
)

/** How this person sounds to those who hear them translated. */
export const translationVoice = remembered('halvo:translation-voice', (voice) =>
  voice === 'male' ? voice : 'female',
)
