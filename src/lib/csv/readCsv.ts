import { parse } from 'csv-parse/browser/esm/sync'

function encodingOf([first, second]: Uint8Array): string {
  if (first === 0xff && second === 0xfe) return 'utf-16le'
  return first === 0xfe && second === 0xff ? 'utf-16be' : 'utf-8'
}

/** Spreadsheets of many countries write semicolons. The first row decides, outside its quotes. */
function delimiterOf(csv: string): string {
  const firstRow =
    csv
      .replace(/"[^"]*"/g, '')
      .trimStart()
      .split(/[\r\n]/, 1)[0] ?? ''
  return firstRow.split(';').length > firstRow.split(',').length ? ';' : ','
}

/** The rows of a CSV text, trimmed and without empty ones. Throws when a quote is never closed. */
export const parseCsv = (csv: string): string[][] =>
  parse(csv, {
    bom: true,
    delimiter: delimiterOf(csv),
    record_delimiter: ['\r\n', '\n', '\r'],
    trim: true,
    relax_quotes: true,
    relax_column_count: true,
    skip_records_with_empty_values: true,
  })

/** The rows of a chosen file, in the encoding that its byte-order mark names. */
export async function readCsvFile(file: Blob): Promise<string[][]> {
  const bytes = new Uint8Array(await file.arrayBuffer())
  return parseCsv(new TextDecoder(encodingOf(bytes)).decode(bytes))
}
