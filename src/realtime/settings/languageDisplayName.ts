import { getUiLocale } from '@/lib/language/activeLocale'
import { translate } from '@/lib/language/translate'
import type { LanguageEntry } from '@/realtime/speech/languages/captionLanguages'

/** The browser names these two by country; people know them by their script. */
const SCRIPT_IDS: Readonly<Record<string, string>> = { 'zh-cn': 'zh-Hans', 'zh-tw': 'zh-Hant' }

/** The name of a language in the language of the interface; the English label where the browser knows none. */
export function languageDisplayName(id: string, fallback: string, locale?: string | null): string {
  if (!locale || locale === 'en') return fallback
  try {
    const name = new Intl.DisplayNames([locale], { type: 'language', fallback: 'none' }).of(
      SCRIPT_IDS[id.toLowerCase()] ?? id,
    )
    return name ? name.charAt(0).toLocaleUpperCase(locale) + name.slice(1) : fallback
  } catch {
    return fallback
  }
}

/** The name of an entry of the language menus, as the interface says it. */
export const languageNameOf = ({ id, label }: LanguageEntry): string =>
  languageDisplayName(id, translate(label), getUiLocale())

/** Flag and name, as pickers show a language. */
export const formatLanguageLabel = (entry: LanguageEntry | null | undefined): string =>
  entry ? `${entry.flag} ${languageNameOf(entry)}` : ''
