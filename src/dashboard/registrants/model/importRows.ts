import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { askInParts } from './askInParts'
import type { RegistrantActionResult } from './outcomes'
import type { ImportRow } from './registrantCsv'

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
  const answers = await askInParts(rows, (some, done) => {
    if (done > 0) onProgress(done)
    return webinarsApi.importRegistrants<ImportAnswer>(webinarId, some)
  })
  const summary = { registered: 0, waitlisted: 0, duplicate: 0, rejected: 0, invalid: 0 }
  for (const answer of answers) {
    if (!answer.summary) return answer
    for (const outcome of OUTCOMES) summary[outcome] += answer.summary[outcome]
  }
  return { summary, invalidRows: answers.flatMap(({ invalidRows = [] }) => invalidRows) }
}
