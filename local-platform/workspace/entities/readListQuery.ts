import { type AnyRecord, numberOf, textOf } from '@protocol/fields'
import { toCamelCase, toSnakeCase } from '@protocol/recordKeys'
import { badRequest } from '../../ground/refusal'
import { holding, isFieldName, type Match, type Plain } from '../../ground/storage/conditions'
import type { Listing, RecordKind } from '../../ground/storage/records'
import { counterpartOf } from '../../ground/storage/spellings'

const MAX_CONDITIONS = 20

/** For fields with two names, the ones under which records store them. */
const STORED_NAMES = ['id', 'name', 'order', 'created_at', 'updated_at']

/**
 * Some colleagues only get a part of these fields. Sorting or filtering by them would reveal the
 * rest, letter by letter.
 */
const SHOWN_IN_PART = ['data', 'replayShareToken']

/** What a list request asks for: fields to match, an order, and a part of the whole. */
export function readListQuery(
  { searches }: RecordKind<AnyRecord>,
  { sort, limit, skip, ...conditions }: AnyRecord,
): { match: Match<AnyRecord>; listing: Listing<AnyRecord> } {
  const fields = new Map(Object.entries(conditions).map(([key, wanted]) => [fieldOf(key), wanted]))
  if (fields.size > MAX_CONDITIONS) throw badRequest('The list is asked for by too many fields.')
  const indexed = ['id', ...searches.map(([first]) => first)]
  const conditionFor = (field: string, wanted: unknown) => {
    const values = [wanted].flat().flatMap((one) => meaningsOf(textOf(one)))
    return indexed.includes(field) && values.length === 1 ? values[0] : holding(values)
  }
  const order = textOf(sort)
  return {
    match: Object.fromEntries([...fields].map(([field, wanted]) => [field, conditionFor(field, wanted)])),
    listing: {
      orderBy: order ? fieldOf(order.replace(/^-/, '')) : undefined,
      descending: order.startsWith('-'),
      limit: countOf(limit),
      skip: countOf(skip),
    },
  }
}

function fieldOf(key: string): string {
  const counterpart = counterpartOf(key)
  const field = toCamelCase(counterpart && !STORED_NAMES.includes(toSnakeCase(key)) ? counterpart : key)
  if (!isFieldName(field) || field === 'anyOf' || SHOWN_IN_PART.includes(field))
    throw badRequest('The list is asked for by something that is no field.')
  return field
}

/** An address only contains texts, so these are all values that the text may mean in a record. */
function meaningsOf(text: string): Plain[] {
  if (text === '' || text === 'null') return [null, '']
  if (text === 'true' || text === 'false') return [text, text === 'true']
  return String(numberOf(text, NaN)) === text && text !== 'NaN' ? [text, Number(text)] : [text]
}

function countOf(value: unknown): number | undefined {
  const count = numberOf(value, -1)
  return Number.isSafeInteger(count) && count >= 0 ? count : undefined
}
