import { parse } from 'csv-parse/browser/esm/sync'

function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  return first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
}

/** Spreadsheets of many countries write semicolons, or tabs. The first row decides, outside its quotes. */
function delimiterOf(csv: string): string {
  const firstRow =
    csv
      .replace(/"[^"]*"/g, '')
      .trimStart()
      .split(/[\r\n]/, 1)[0] ?? ''
  const cellsBy = (delimiter: string) => firstRow.trimEnd().split(delimiter).length
  return [';', '\t'].reduce((best, next) => (cellsBy(next) > cellsBy(best) ? next : best), ',')
}

const optionsFor = (csv: string) => ({
  bom: true,
  delimiter: delimiterOf(csv),
  record_delimiter: ['\r\n', '\n', '\r'],
  trim: true,
  relax_quotes: true,
  relax_column_count: true,
  // Much faster than to skip them as records: some files end with thousands.
  skip_empty_lines: true,
  skip_records_with_empty_values: true,
})

/** The rows of a CSV text, trimmed and without empty ones. Throws when a quote is never closed. */
export const parseCsv = (csv: string): string[][] => parse(csv, optionsFor(csv))

/**
 * As `parseCsv`, with the number that each row has in a spreadsheet, where a cell of several lines takes one row. No more
 * than `most` rows are read.
 */
export function parseNumberedCsv(csv: string, most?: number): { cells: string[]; line: number }[] {
  const lines: number[] = []
  let linesInCells = 0
  const rows = parse(csv, {
    ...optionsFor(csv),
    to: most,
    on_record(cells: string[], context) {
      // Within quotes, "\r\n" counts as two lines.
      for (const cell of cells) linesInCells += cell.match(/[\r\n]/g)?.length ?? 0
      lines.push(context.lines - linesInCells)
      return cells
    },
  })
  return rows.map((cells, index) => ({ cells, line: lines[index] ?? 0 }))
}

/**
 * The text of a chosen file, in the encoding that its byte-order mark names. If it can't be
 * decoded, it counts as Windows-1252.
 */
export async function readTextFile(file: Blob): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  try {
    return new TextDecoder(encodingOf(bytes), { fatal: true }).decode(bytes)
  } catch {
    return new TextDecoder('windows-1252').decode(bytes)
  }
}

export const readCsvFile = async (file: Blob): Promise<string[][]> => parseCsv(await readTextFile(file))
