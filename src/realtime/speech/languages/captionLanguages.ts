import { text } from '@/lib/language/text'

/** A language as menus show it. */
export interface LanguageEntry {
  /** Lower case; what is stored and compared. */
  readonly id: string
  readonly label: string
  readonly flag: string
}

/** A language of captions and translation, with the codes by which the outside services know it. */
export interface CaptionLanguage extends LanguageEntry {
  readonly code_google: string
  readonly code_agora?: string
  readonly code_deepgram?: string
}

type Row = [id: string, label: string, flag: string, google: string, agora?: string, deepgram?: string]

const ROWS: readonly Row[] = [
  ['af', 'Afrikaans', '🇿🇦', 'af', 'af-ZA'],
  ['sq', 'Albanian', '🇦🇱', 'sq', 'sq-AL'],
  ['ar', 'Arabic', '🇸🇦', 'ar', 'ar-SA', 'ar'],
  ['hy', 'Armenian', '🇦🇲', 'hy', 'hy-AM'],
  ['az', 'Azerbaijani', '🇦🇿', 'az', 'az-AZ'],
  ['be', 'Belarusian', '🇧🇾', 'be', 'be-BY'],
  ['bn', 'Bengali', '🇧🇩', 'bn', 'bn-IN'],
  ['bg', 'Bulgarian', '🇧🇬', 'bg', 'bg-BG'],
  ['ca', 'Catalan', '🏴', 'ca', 'ca-ES'],
  ['zh-cn', 'Chinese (Simplified)', '🇨🇳', 'zh-CN', 'zh-CN', 'zh-CN'],
  ['zh-tw', 'Chinese (Traditional)', '🇹🇼', 'zh-TW', 'zh-TW', 'zh-TW'],
  ['hr', 'Croatian', '🇭🇷', 'hr', 'hr-HR'],
  ['cs', 'Czech', '🇨🇿', 'cs', 'cs-CZ'],
  ['da', 'Danish', '🇩🇰', 'da', 'da-DK'],
  ['nl', 'Dutch', '🇳🇱', 'nl', 'nl-NL', 'nl'],
  ['en', 'English', '🇺🇸', 'en', 'en-US', 'en'],
  ['et', 'Estonian', '🇪🇪', 'et', 'et-EE'],
  ['ee', 'Ewe', '🇬🇭', 'ee'],
  ['tl', 'Filipino', '🇵🇭', 'fil', 'fil-PH'],
  ['fi', 'Finnish', '🇫🇮', 'fi', 'fi-FI'],
  ['fr', 'French', '🇫🇷', 'fr', 'fr-FR', 'fr'],
  ['gaa', 'Ga', '🇬🇭', 'gaa'],
  ['gl', 'Galician', '🇪🇸', 'gl', 'gl-ES'],
  ['ka', 'Georgian', '🇬🇪', 'ka', 'ka-GE'],
  ['de', 'German', '🇩🇪', 'de', 'de-DE', 'de'],
  ['el', 'Greek', '🇬🇷', 'el', 'el-GR'],
  ['gu', 'Gujarati', '🇮🇳', 'gu', 'gu-IN'],
  ['ht', 'Haitian Creole', '🇭🇹', 'ht'],
  ['he', 'Hebrew', '🇮🇱', 'he', 'he-IL'],
  ['hi', 'Hindi', '🇮🇳', 'hi', 'hi-IN', 'hi'],
  ['hu', 'Hungarian', '🇭🇺', 'hu', 'hu-HU'],
  ['is', 'Icelandic', '🇮🇸', 'is', 'is-IS'],
  ['id', 'Indonesian (Bahasa)', '🇮🇩', 'id', 'id-ID', 'id'],
  ['ga', 'Irish', '🇮🇪', 'ga', 'ga-IE'],
  ['it', 'Italian', '🇮🇹', 'it', 'it-IT', 'it'],
  ['ja', 'Japanese', '🇯🇵', 'ja', 'ja-JP', 'ja'],
  ['kn', 'Kannada', '🇮🇳', 'kn', 'kn-IN'],
  ['kk', 'Kazakh', '🇰🇿', 'kk', 'kk-KZ'],
  ['ko', 'Korean', '🇰🇷', 'ko', 'ko-KR', 'ko'],
  ['lv', 'Latvian', '🇱🇻', 'lv', 'lv-LV'],
  ['lt', 'Lithuanian', '🇱🇹', 'lt', 'lt-LT'],
  ['mk', 'Macedonian', '🇲🇰', 'mk', 'mk-MK'],
  ['ms', 'Malay', '🇲🇾', 'ms', 'ms-MY'],
  ['mr', 'Marathi', '🇮🇳', 'mr', 'mr-IN'],
  ['ne', 'Nepali', '🇳🇵', 'ne', 'ne-NP'],
  ['no', 'Norwegian', '🇳🇴', 'no', 'nb-NO'],
  ['fa', 'Persian', '🇮🇷', 'fa', 'fa-IR'],
  ['pl', 'Polish', '🇵🇱', 'pl', 'pl-PL', 'pl'],
  ['pt-br', 'Portuguese (Brazil)', '🇧🇷', 'pt', 'pt-BR', 'pt-BR'],
  ['pa', 'Punjabi', '🇮🇳', 'pa', 'pa-IN'],
  ['ro', 'Romanian', '🇷🇴', 'ro', 'ro-RO'],
  ['ru', 'Russian', '🇷🇺', 'ru', 'ru-RU', 'ru'],
  ['sr', 'Serbian', '🇷🇸', 'sr', 'sr-RS'],
  ['sk', 'Slovak', '🇸🇰', 'sk', 'sk-SK'],
  ['sl', 'Slovenian', '🇸🇮', 'sl', 'sl-SI'],
  ['es', 'Spanish', '🇪🇸', 'es', 'es-ES', 'es'],
  ['sw', 'Swahili', '🇰🇪', 'sw', 'sw-KE'],
  ['sv', 'Swedish', '🇸🇪', 'sv', 'sv-SE'],
  ['ta', 'Tamil', '🇮🇳', 'ta', 'ta-IN'],
  ['te', 'Telugu', '🇮🇳', 'te', 'te-IN'],
  ['th', 'Thai', '🇹🇭', 'th', 'th-TH', 'th'],
  ['tr', 'Turkish', '🇹🇷', 'tr', 'tr-TR', 'tr'],
  ['ak', 'Twi (Akan)', '🇬🇭', 'ak'],
  ['uk', 'Ukrainian', '🇺🇦', 'uk', 'uk-UA', 'uk'],
  ['ur', 'Urdu', '🇵🇰', 'ur', 'ur-IN'],
  ['vi', 'Vietnamese', '🇻🇳', 'vi', 'vi-VN', 'vi'],
  ['cy', 'Welsh', '🏴', 'cy', 'cy-GB'],
]

/** Every language on offer, in the order of the menus. */
export const CAPTION_LANGUAGES: readonly CaptionLanguage[] = ROWS.map(
  ([id, label, flag, code_google, code_agora, code_deepgram]) => ({
    id,
    label,
    flag,
    code_google,
    code_agora,
    code_deepgram,
  }),
)

/** The languages that can be chosen as the one that somebody speaks. */
export const SPEECH_LANGUAGES = CAPTION_LANGUAGES.filter((language) => language.code_deepgram)

export const DEFAULT_CAPTION_LANGUAGE = 'en'

/** Stands for the speaker's own language. It is a source of translations, never a target. */
export const AUTO_DETECT_LANGUAGE: LanguageEntry = { id: 'auto', label: text('Auto-detect'), flag: '🌐' }

/** Codes of other parties that are not the start of one of our ids. */
const CAPTION_LANGUAGE_ALIASES: ReadonlyMap<string, string> = new Map([
  ['zh-hans', 'zh-cn'],
  ['zh-hant', 'zh-tw'],
  ['fil', 'tl'],
  ['nb', 'no'],
  ['pt', 'pt-br'],
])

const findById = (id: unknown) => CAPTION_LANGUAGES.find((language) => language.id === id)

/** The entry with exactly this id. */
export const findCaptionLanguage = (id: string | null | undefined): LanguageEntry | undefined =>
  id === AUTO_DETECT_LANGUAGE.id ? AUTO_DETECT_LANGUAGE : findById(id)

/** Our id for a language code of any source, such as "en-US", "fil" or "zh-Hans"; null when we lack the language. */
export function normalizeCaptionLanguageId(code: string | null | undefined): string | null {
  const wanted = (code ?? '').trim().toLowerCase()
  const [base = ''] = wanted.split('-')
  const findByAlias = (one: string) => findById(CAPTION_LANGUAGE_ALIASES.get(one) ?? one)
  const spoken = CAPTION_LANGUAGES.find((language) => language.code_agora?.toLowerCase() === wanted)
  return (spoken ?? findByAlias(wanted) ?? findByAlias(base))?.id ?? null
}

/** The code in another party's list that stands for our id. */
export function matchCaptionLanguage(
  id: string | null | undefined,
  codes: readonly string[] = [],
): string | null {
  if (!id) return null
  return codes.includes(id) ? id : (codes.find((code) => normalizeCaptionLanguageId(code) === id) ?? null)
}

/** Whether this id asks for the spoken language to be detected. */
export const isAutoDetectLanguage = (language: string | null | undefined): boolean =>
  language === AUTO_DETECT_LANGUAGE.id || language === 'multi'
