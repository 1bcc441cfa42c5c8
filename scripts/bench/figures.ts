/** One row of the bench. */
export interface Figure {
  what: string
  measured: number
  unit: string
  /** The most that it should be; without one, the figure only explains its neighbors. */
  aim?: number
  /** The value must be exactly the aim. */
  isExact?: boolean
}

export const misses = ({ measured, aim, isExact }: Figure): boolean =>
  aim !== undefined && (isExact ? measured !== aim : !(measured <= aim))

const numberOf = (value: number): string =>
  value.toLocaleString('en', { maximumFractionDigits: Math.abs(value) < 10 ? 1 : 0 })

function aimOf({ aim, isExact }: Figure): string {
  if (aim === undefined) return ''
  return isExact || aim === 0 ? numberOf(aim) : `≤ ${numberOf(aim)}`
}

/** Shows figures as a table. A star marks those that miss their aim. */
export function tableOf(figures: readonly Figure[]): string {
  const rows = figures.map((figure) => [
    misses(figure) ? '*' : ' ',
    figure.what,
    numberOf(figure.measured),
    figure.unit,
    aimOf(figure),
  ])
  const widths = [0, 1, 2, 3, 4].map((column) => Math.max(...rows.map((row) => row[column]!.length)))
  return rows
    .map(([mark = '', what = '', measured = '', unit = '', aim = '']) =>
      `${mark} ${what.padEnd(widths[1]!)}  ${measured.padStart(widths[2]!)} ${unit.padEnd(widths[3]!)}  ${aim.padStart(widths[4]!)}`.trimEnd(),
    )
    .join('\n')
}

/** The one in the middle. */
export const medianOf = (values: readonly number[]): number =>
  values.toSorted((one, other) => one - other)[values.length >> 1] ?? NaN
