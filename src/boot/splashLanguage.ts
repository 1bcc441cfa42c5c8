type SplashLocale = 'en' | 'es' | 'pt-BR'

/** Translations of the splash's texts, by language. A language without a table is shown in English. */
export type SplashWords = Partial<Record<string, Readonly<Record<string, string>>>>

export const SPLASH_WORDS: SplashWords = {}

function localeOfTag(tag: string): SplashLocale | undefined {
  const language = /^(es|pt|en)(-.+)?$/.exec(tag.trim().toLowerCase())?.[1]
  return language === 'pt' ? 'pt-BR' : (language as 'en' | 'es' | undefined)
}

/** The person's own choice, else the first of the browser's languages that we know at all. */
export function chooseSplashLocale(
  chosen: string | null,
  preferred: readonly string[],
  words: SplashWords = SPLASH_WORDS,
): string {
  if (chosen && (chosen === 'en' || words[chosen])) return chosen
  const locale = preferred.map(localeOfTag).find((known) => known !== undefined)
  return locale && words[locale] ? locale : 'en'
}
