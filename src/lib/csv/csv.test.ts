/*
 * Covers both directions of CSV: cells are quoted and guarded against formulas on writing, and
 * encoding, delimiter and row numbers are worked out on reading.
 */
import { expect, test } from 'vitest'
import { parseCsv, parseNumberedCsv, readCsvFile } from './readCsv'
import { toCsv, toCsvCell } from './toCsv'

test.each([
  ['=HYPERLINK("x")', `"'=HYPERLINK(""x"")"`],
  ['@SUM(A1)', `"'@SUM(A1)"`],
  ['-2+cmd|calc', `"'-2+cmd|calc"`],
  ['\t=1', `"'\t=1"`],
  ['none;=1+1;', `"none;'=1+1;"`],
  ['none;"=1+1;', `"none;""'=1+1;"`],
  ['none; -1 + SUM(A1)', `"none; '-1 + SUM(A1)"`],
  ['none\n-1+SUM(A1)', `"none\n'-1+SUM(A1)"`],
  ['Bring:\n- Ana (aunt)\n-5 chairs\n@ben ;-(', '"Bring:\n- Ana (aunt)\n-5 chairs\n@ben ;-("'],
  ['+1 (555) 000-0000', '"+1 (555) 000-0000"'],
  [-12.5, '"-12.5"'],
  [null, '""'],
])('the cell %j is written %s', (value, cell) => expect(toCsvCell(value)).toBe(cell))

// Without the option this phone number would pass unguarded, like the one in the table above.
test('numbers are guarded on request', () =>
  expect(toCsvCell('+49 30', { guardsNumbers: true })).toBe(`"'+49 30"`))

test('commas, quotes and line breaks come back as they were written', () => {
  const rows = [
    ['Name', 'Note'],
    ['Okafor, Ada', 'said "hi";\nleft'],
  ]
  expect(parseCsv(toCsv(rows))).toEqual(rows)
})

test('a UTF-16 file with semicolons and empty lines is read', async () => {
  // The mark at the start selects UTF-16. The commas stand within quotes, so the one semicolon
  // outside them decides the delimiter.
  const file = new Blob([Buffer.from('\uFEFF"a,b,c";mail\n\nJoão; j@example.com\n', 'utf16le')])
  expect(await readCsvFile(file)).toEqual([
    ['a,b,c', 'mail'],
    ['João', 'j@example.com'],
  ])
})

test.each(['\n', '\r\n'])('rows are numbered as in a spreadsheet, with %j within a cell', (lineBreak) => {
  const csv = ['name,note', `Ada,"two${lineBreak}lines"`, '', 'Ben,'].join('\r\n')
  // Ada's two-line cell takes one row, number 2; the empty row is left out but still counts as 3,
  // so Ben is 4.
  expect(parseNumberedCsv(csv).map(({ line }) => line)).toEqual([1, 2, 4])
})
