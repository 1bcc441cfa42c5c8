/** The browser names these two by country; people know them by their script. */
const SCRIPT_IDS: Readonly<Record<string, string>> = { 'zh-CN': 'zh-Hans', 'zh-TW': 'zh-Hant' }

/** The name of a language in the language of the interface; the English label where the browser knows none. */
export function languageDisplayName(id: string, fallback: string, locale?: string | null): string {
  if (!locale || locale === 'en') return fallback
  try {
    const name = new Intl.DisplayNames([locale], { type: 'language', fallback: 'none' }).of(
      SCRIPT_IDS[id] ?? id,
    )
    return name ? name.charAt(0).toLocaleUpperCase(locale) + name.slice(1) : fallback
  } catch {
    return fallback
  }
}
