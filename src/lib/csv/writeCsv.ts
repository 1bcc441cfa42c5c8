import { isPhoneShellHost } from '../platform/hostKind'
import { saveTextFile } from '../platform/saveFiles'

export type CsvValue = string | number | boolean | null | undefined

export interface CsvOptions {
  /** Guards numbers and phone numbers too. */
  guardsNumbers?: boolean
}

const STARTS_LIKE_FORMULA = /^[=+\-@\t\r]/
/** "-12.5", "+1 (555) 000-0000", a "-" for no value: no letters, so nothing that a spreadsheet could call. */
const NUMBER_OR_PHONE = /^([+-]\d[\d ().-]*|-)$/
/** Without it spreadsheets read the file in the computer's old code page. */
const BYTE_ORDER_MARK = '\uFEFF'
const DOWNLOAD_START_MS = 10_000

/** One quoted cell. An apostrophe keeps a spreadsheet from running what a stranger typed as a formula. */
export function toCsvCell(value: CsvValue, { guardsNumbers = false }: CsvOptions = {}): string {
  const cell = String(value ?? '')
  const needsGuard = STARTS_LIKE_FORMULA.test(cell) && (guardsNumbers || !NUMBER_OR_PHONE.test(cell))
  return `"${needsGuard ? "'" : ''}${cell.replaceAll('"', '""')}"`
}

/** Rows as the text of a CSV file; the header is the first row. */
export const toCsv = (rows: readonly (readonly CsvValue[])[], options?: CsvOptions): string =>
  rows.map((row) => row.map((value) => toCsvCell(value, options)).join(',')).join('\r\n')

/** Hands a CSV text to the person as a file. */
export async function saveCsv(csv: string, fileName: string): Promise<void> {
  const content = BYTE_ORDER_MARK + csv
  if (isPhoneShellHost()) {
    await saveTextFile(content, fileName)
    return
  }
  const href = URL.createObjectURL(new Blob([content], { type: 'text/csv' }))
  Object.assign(document.createElement('a'), { href, download: fileName }).click()
  setTimeout(() => URL.revokeObjectURL(href), DOWNLOAD_START_MS)
}
