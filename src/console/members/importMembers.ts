import { parseNumberedCsv } from '@/lib/csv/readCsv'
import { text } from '@/lib/language/translate'
import type { ClientMember, importClientMembers, NewMember } from './membersApi'

const ROWS_PER_REQUEST = 250

export interface ImportReport {
  total: number
  imported: number
  /** The rows that were left out, by their numbers in a spreadsheet. */
  faults: { line: number; label: string; message: string }[]
}

function readRows(csv: string) {
  let parsed: ReturnType<typeof parseNumberedCsv>
  try {
    parsed = parseNumberedCsv(csv)
  } catch (cause) {
    throw new Error(text('This file cannot be read as CSV. A quote in it may be left open.'), { cause })
  }
  const [header, ...rows] = parsed
  const columns = header?.cells.map((cell) => cell.toLowerCase().replace('-', '')) ?? []
  if (!columns.includes('name') || !columns.includes('email'))
    throw new Error(text('The first row must name the columns Name and Email.'))
  return rows.map(({ cells, line }) => {
    // An export guards cells against spreadsheets with an apostrophe.
    const read = (column: string) => (cells[columns.indexOf(column)] ?? '').replace(/^'(?=[=+\-@])/, '')
    return {
      line,
      member: { name: read('name'), email: read('email'), phone: read('phone'), notes: read('notes') },
    }
  })
}

/** Imports the good rows of a file, and tells after each batch who was added and how far it has come. */
export async function importMembers(
  csv: string,
  sendBatch: (members: readonly NewMember[]) => ReturnType<typeof importClientMembers>,
  onProgress: (added: ClientMember[], report: ImportReport) => void,
) {
  const rows = readRows(csv)
  let report: ImportReport = { total: rows.length, imported: 0, faults: [] }
  onProgress([], report)
  for (let start = 0; start < rows.length; start += ROWS_PER_REQUEST) {
    const batch = rows.slice(start, start + ROWS_PER_REQUEST)
    const { members, errors } = await sendBatch(batch.map(({ member }) => member))
    const faults = errors.map(({ index, message }) => {
      const { line = 0, member } = batch[index] ?? {}
      return { line, label: member?.email || (member?.name ?? ''), message }
    })
    report = { ...report, imported: report.imported + members.length, faults: [...report.faults, ...faults] }
    onProgress(members, report)
  }
}
