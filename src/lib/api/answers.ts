import { isRecord, type AnyRecord } from '@protocol/fields'

/** Reading what the API answers: a list or a record may come bare or inside a named field. */

/** The first of the named fields that holds a text; empty when none does. */
export function textField(record: AnyRecord, ...names: string[]): string {
  const found = names.map((name) => record[name]).find((value) => typeof value === 'string' && value !== '')
  return (found as string | undefined) ?? ''
}

/** The list of an answer: the answer itself, else the first named field that holds one; null when there is none. */
export function findList<Item = AnyRecord>(
  answer: unknown,
  fields: readonly string[] = ['data'],
): Item[] | null {
  if (Array.isArray(answer)) return answer as Item[]
  if (!isRecord(answer)) return null
  const field = fields.find((name) => Array.isArray(answer[name]))
  return field === undefined ? null : (answer[field] as Item[])
}

/** As `findList`, for answers in which a missing list means that there is nothing to show. */
export function unwrapList<Item = AnyRecord>(answer: unknown, fields?: readonly string[]): Item[] {
  return findList<Item>(answer, fields) ?? []
}

/**
 * The record of an answer: the first named field that holds one, else the answer itself. An answer that only reports
 * success holds no record and gives null.
 */
export function unwrapRecord<Item = AnyRecord>(
  answer: unknown,
  fields: readonly string[] = ['data'],
): Item | null {
  if (!isRecord(answer)) return null
  const field = fields.find((name) => isRecord(answer[name]))
  if (field !== undefined) return answer[field] as Item
  const isReportOnly = 'success' in answer && !('id' in answer)
  return isReportOnly ? null : (answer as Item)
}

/**
 * The query of an address, with its "?"; empty when nothing is asked. Absent values are left out, a list repeats its
 * name for each entry.
 */
export function queryOf(values: object): string {
  const query = new URLSearchParams()
  for (const [name, value] of Object.entries(values)) {
    for (const entry of Array.isArray(value) ? (value as unknown[]) : [value as unknown]) {
      if (entry === undefined || entry === null) continue
      query.append(name, typeof entry === 'string' ? entry : JSON.stringify(entry))
    }
  }
  const text = query.toString()
  return text && `?${text}`
}
