import { useMemo } from 'react'

/** Values for the placeholders of a sentence: `{ name: 'Ada' }` fills "{name}". */
export type TranslationValues = Readonly<Record<string, string | number | null | undefined>>

/** Gives the sentence of a language, with its placeholders filled. */
export type Translate = (sentence: string, values?: TranslationValues) => string

/** Fills "{name}" placeholders; one without a value stays, so that callers can split the sentence around it. */
export function fillPlaceholders(sentence: string, values?: TranslationValues): string {
  if (!values) return sentence
  return sentence.replace(/\{(\w+)\}/g, (placeholder, name: string) => {
    const value = Object.hasOwn(values, name) ? values[name] : undefined
    return value === undefined || value === null ? placeholder : String(value)
  })
}

/** Marks a sentence held in a table, so that it is collected for the catalogs. It is translated where it is shown. */
export const text = <Sentence extends string>(sentence: Sentence): Sentence => sentence

/** Translates outside components: errors, toasts, texts made by plain functions. */
export const translate: Translate = (sentence, values) => fillPlaceholders(sentence, values)

/** The sentence in a given language, whatever language is shown now. */
export function translateForLocale(sentence: string, _locale: string, values?: TranslationValues): string {
  return fillPlaceholders(sentence, values)
}

/** The translating function of the language around this component. */
export function useTranslation(): Translate {
  return useMemo<Translate>(() => (sentence, values) => fillPlaceholders(sentence, values), [])
}
