import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import type { RegistrantActionResult } from './outcomes'
import type { ImportRow } from './registrantCsv'

/** Each person takes some hundredths of a second, and a request must not take a minute. */
const ROWS_PER_REQUEST = 500

const OUTCOMES = ['registered', 'waitlisted', 'duplicate', 'rejected', 'invalid'] as const

export interface ImportAnswer extends RegistrantActionResult {
  summary?: Record<(typeof OUTCOMES)[number], number>
  invalidRows?: readonly { row: number; reason: string }[]
}

/**
 * Registers the people of a file, however long it is, and tells before each further request how many rows
 * are done. If a request fails, the people before it are on the list, and the same file can be imported
 * again.
 */
export async function importRows(
  webinarId: string,
  rows: readonly ImportRow[],
  onProgress: (done: number) => void,
): Promise<ImportAnswer> {
  const summary = { registered: 0, waitlisted: 0, duplicate: 0, rejected: 0, invalid: 0 }
  const invalidRows: { row: number; reason: string }[] = []
  for (let start = 0; start < rows.length; start += ROWS_PER_REQUEST) {
    if (start > 0) onProgress(start)
    const some = rows.slice(start, start + ROWS_PER_REQUEST)
    const answer = await webinarsApi.importRegistrants<ImportAnswer>(webinarId, some)
    if (!answer.summary) return answer
    for (const outcome of OUTCOMES) summary[outcome] += answer.summary[outcome]
    invalidRows.push(...(answer.invalidRows ?? []))
  }
  return { summary, invalidRows }
}
