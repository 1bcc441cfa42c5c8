import { getUiLocale } from '@/lib/language/activeLocale'
import { translate } from '@/lib/language/translate'
import type { LanguageEntry } from '@/realtime/speech/languages/captionLanguages'

/** The browser names these two by country; people know them by their script. */
const SCRIPT_IDS: Readonly<Record<string, string>> = { 'zh-cn': 'zh-Hans', 'zh-tw': 'zh-Hant' }

/** The browser's name for a language inside a sentence. Undefined in English, and if unknown. */
function knownName(id: string, locale?: string | null): string | undefined {
  if (!locale || locale === 'en') return undefined
  try {
    const names = new Intl.DisplayNames([locale], { type: 'language', fallback: 'none' })
    return names.of(SCRIPT_IDS[id.toLowerCase()] ?? id)
  } catch {
    return undefined
  }
}

/** The name of a language in the language of the interface; the English label where the browser knows none. */
export function languageDisplayName(id: string, fallback: string, locale?: string | null): string {
  const name = knownName(id, locale)
  return name ? name.charAt(0).toLocaleUpperCase(locale ?? undefined) + name.slice(1) : fallback
}

/** The name of an entry of the language menus, as the interface says it. */
export const languageNameOf = ({ id, label }: LanguageEntry): string =>
  languageDisplayName(id, translate(label), getUiLocale())

/** The same inside a sentence, where many languages write it with a small letter. */
export const languageInSentence = ({ id, label }: LanguageEntry): string =>
  knownName(id, getUiLocale()) ?? translate(label)

/** Flag and name, as pickers show a language. */
export const formatLanguageLabel = (entry: LanguageEntry | null | undefined): string =>
  entry ? `${entry.flag} ${languageNameOf(entry)}` : ''
