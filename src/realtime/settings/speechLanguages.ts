import { text } from '@/lib/language/text'
import { SPEECH_LANGUAGES, type CaptionLanguage } from '@/realtime/speech/languages/captionLanguages'

const isEnglish = (language: CaptionLanguage) => language.code_deepgram === 'en'

/** The languages that somebody can say they speak: English, a mix of several, then the others. */
export const CAPTION_SPEECH_LANGUAGES: readonly Omit<CaptionLanguage, 'code_google'>[] = [
  ...SPEECH_LANGUAGES.filter(isEnglish),
  { id: 'multi', code_deepgram: 'multi', label: text('Mixed languages'), flag: '🌐' },
  ...SPEECH_LANGUAGES.filter((language) => !isEnglish(language)),
]
