/*
 * Passes the display texts of a content record through the translator and copies everything else,
 * descending into lists of records but not into a single nested record.
 */
import { isRecord, type AnyRecord } from '@protocol/fields'
import type { Translate } from '@/lib/language/translate'

const CONTENT_KEYS = [
  'kicker',
  'headline',
  'tagline',
  'buttonText',
  'question',
  'label',
  'endLabel',
  'successMessage',
]
const ITEM_KEYS = ['text', 'label', 'name', 'shortDescription', 'ctaText']

function translated(fields: AnyRecord, keys: readonly string[], t: Translate): AnyRecord {
  const entries = Object.entries(fields).map(([key, value]) => {
    // Records in a list are matched against ITEM_KEYS at any depth, so an item's `label` is
    // translated but its `headline` isn't.
    if (Array.isArray(value))
      return [key, value.map((item) => (isRecord(item) ? translated(item, ITEM_KEYS, t) : (item as unknown)))]
    return [key, value && typeof value === 'string' && keys.includes(key) ? t(value) : value]
  })
  return Object.fromEntries(entries) as AnyRecord
}

/** Ready-made content of a designed element in the host's language. Words that no catalog knows stay. */
export const localizeDesignedContent = (content: AnyRecord, t: Translate): AnyRecord =>
  translated(content, CONTENT_KEYS, t)
