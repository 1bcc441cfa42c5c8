export type CsvValue = string | number | boolean | null | undefined

export interface CsvOptions {
  /** Puts an apostrophe before numbers and phone numbers that begin with a sign, too. */
  guardsNumbers?: boolean
}

const STARTS_LIKE_FORMULA = /^[=+\-@\t\r]/
/** "-12.5", "+1 (555) 000-0000", or "-" for no value. Without letters it can't call a function. */
const NUMBER_OR_PHONE = /^([+-]\d[\d ().-]*|-)$/

/**
 * Where numbers have a decimal comma, spreadsheets begin new cells at semicolons instead, and know quotes only in the
 * first cell of a line. So a formula can also begin within what a stranger typed.
 */
const INNER_FORMULA = /([;\r\n][\t "]*)(?==|[+\-@][^;\r\n]*\w[(|])/g

/** One quoted cell. An apostrophe keeps a spreadsheet from running what a stranger typed as a formula. */
export function toCsvCell(value: CsvValue, { guardsNumbers = false }: CsvOptions = {}): string {
  const cell = String(value ?? '')
  const needsGuard = STARTS_LIKE_FORMULA.test(cell) && (guardsNumbers || !NUMBER_OR_PHONE.test(cell))
  const guarded = (needsGuard ? "'" : '') + cell.replaceAll(INNER_FORMULA, "$1'")
  return `"${guarded.replaceAll('"', '""')}"`
}

/** Rows as the text of a CSV file; the header is the first row. */
export const toCsv = (rows: readonly (readonly CsvValue[])[], options?: CsvOptions): string =>
  rows.map((row) => row.map((value) => toCsvCell(value, options)).join(',')).join('\r\n')
