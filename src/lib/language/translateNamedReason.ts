import { type AnyRecord, recordOf, textOf } from '@protocol/fields'
import { translate, type TranslationValues } from './translate'

/** Why the server refused, in the page's language, when its sentence came with values; empty for any other refusal. */
export function translateNamedReason(refusal: AnyRecord): string {
  const { text, vars } = recordOf(refusal.details)
  return textOf(text) && translate(textOf(text), recordOf(vars) as TranslationValues)
}
