import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

export interface Column<Row> {
  /** An English sentence: the table translates it. */
  heading: string
  cell: (row: Row) => ReactNode
  /** A second line in the second color. */
  note?: (row: Row) => ReactNode
  /** Figures stand at the right. */
  isFigure?: boolean
  /** The cell names its row for screen readers. */
  namesRow?: boolean
}

export interface ScrollingTableProps<Row> {
  label: string
  columns: readonly Column<Row>[]
  rows: readonly Row[]
  keyOf: (row: Row) => string
  /** The first column stays in sight while the others scroll. */
  keepsFirstColumn?: boolean
}

const KEPT_FIRST_COLUMN = '[&_th:first-child]:sticky [&_th:first-child]:left-0 [&_th:first-child]:bg-card'

const cellClasses = (isFigure = false) =>
  cn('px-3 py-2.5 whitespace-nowrap first:pl-0 last:pr-0', isFigure ? 'text-right tabular-nums' : 'text-left')

/** A quiet table inside a card. Where it is too wide it scrolls, also by the keyboard. */
export function ScrollingTable<Row>({
  label,
  columns,
  rows,
  keyOf,
  keepsFirstColumn,
}: ScrollingTableProps<Row>) {
  const t = useTranslation()
  return (
    // oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- the arrow keys scroll what has the focus
    <div tabIndex={0} className="focus-ring overflow-x-auto rounded-sm">
      <table aria-label={label} className={cn('w-full text-sm', keepsFirstColumn && KEPT_FIRST_COLUMN)}>
        <thead className="border-b text-xs text-muted-foreground">
          <tr>
            {columns.map(({ heading, isFigure }) => (
              <th key={heading} scope="col" className={cn(cellClasses(isFigure), 'font-medium')}>
                {t(heading)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody className="divide-y">
          {rows.map((row) => (
            <tr key={keyOf(row)}>
              {columns.map(({ heading, cell, note, isFigure, namesRow }) => {
                const Cell = namesRow ? 'th' : 'td'
                const second = note?.(row)
                return (
                  <Cell
                    key={heading}
                    scope={namesRow ? 'row' : undefined}
                    className={cn(cellClasses(isFigure), namesRow && 'font-medium')}
                  >
                    {cell(row)}
                    {second && <div className="mt-0.5 text-xs text-muted-foreground">{second}</div>}
                  </Cell>
                )
              })}
            </tr>
          ))}
        </tbody>
      </table>
    </div>
  )
}
