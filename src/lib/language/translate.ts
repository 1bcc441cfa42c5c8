import { useSyncExternalStore } from 'react'
import { getUiLocale } from './activeLocale'
import { findTranslation } from './catalogs'
import { normalizeLocale, type InterfaceLocale } from './interfaceLocale'
import { useUiLocale } from './LocaleScope'
import { getTextsRevision, subscribeTextsRevision } from './textsRevision'

/** `text` has a module of its own, because the local platform uses it, too. */
export { text } from './text'

/** Values for the placeholders of a sentence: `{ name: 'Ada' }` fills "{name}". */
export type TranslationValues = Readonly<Record<string, string | number | null | undefined>>

/** Gives the sentence of a language, with its placeholders filled. */
export type Translate = (sentence: string, values?: TranslationValues) => string

/** Fills "{name}" placeholders; one without a value stays, so that callers can split the sentence around it. */
function fillPlaceholders(sentence: string, values?: TranslationValues): string {
  if (!values) return sentence
  return sentence.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined
    return value === undefined || value === null ? placeholder : String(value)
  })
}

/** Translates outside components: errors, toasts, texts made by plain functions. */
export const translate: Translate = (sentence, values) =>
  fillPlaceholders(findTranslation(getUiLocale(), sentence), values)

/** The sentence in a given language, whatever language is shown now: a change of language is confirmed in the new one. */
export function translateForLocale(sentence: string, locale: string, values?: TranslationValues): string {
  return fillPlaceholders(findTranslation(normalizeLocale(locale), sentence), values)
}

const translators = new Map<InterfaceLocale, { revision: number; translator: Translate }>()

/** One function for each language until its texts change; its identity tells React when to render them again. */
function getTranslator(locale: InterfaceLocale): Translate {
  const revision = getTextsRevision()
  const known = translators.get(locale)
  if (known?.revision === revision) return known.translator
  const translator: Translate = (sentence, values) =>
    fillPlaceholders(findTranslation(locale, sentence), values)
  translators.set(locale, { revision, translator })
  return translator
}

/** The translating function of the language around this component. */
export function useTranslation(): Translate {
  const locale = useUiLocale()
  const read = (): Translate => getTranslator(locale)
  return useSyncExternalStore(subscribeTextsRevision, read, read)
}
