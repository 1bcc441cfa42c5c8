import type { Translate, TranslationValues } from './translate'

/** What servers and networks say: a text, or a sentence with the values of its placeholders. */
export type RawErrorMessage = string | { text: string; vars?: TranslationValues } | null | undefined

/**
 * The text to show for a raw message: known ones become friendly, other sentences pass through the translator.
 * Empty for nothing and for technical noise; callers then show their own line.
 */
export function translateErrorMessage(t: Translate, message: RawErrorMessage): string {
  if (!message) return ''
  return typeof message === 'string' ? t(message) : t(message.text, message.vars)
}
