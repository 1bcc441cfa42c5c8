import { ArrowDown, ArrowUp } from 'lucide-react'
import { Fragment, useId, type Key, type MouseEvent, type ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { ChoiceSelect } from '../ui/ChoiceSelect'
import { Label } from '../ui/Label'
import './dataTable.css'

export type SortDirection = 'asc' | 'desc'

export interface DataTableColumn<Row> {
  /** Also the key by which it is sorted. */
  key: string
  /** Translated. In a narrow table it stands before each value. */
  label: string
  sortable?: boolean
  sortLabels?: Readonly<Record<SortDirection, string>>
  /** "primary" heads a row's card in a narrow table, "actions" ends it, "select" holds its checkbox. */
  kind?: 'primary' | 'actions' | 'select'
  /** Stands in the header in place of the label: the checkbox for all rows. */
  header?: ReactNode
  className?: string
  render: (row: Row) => ReactNode
}

export interface DataTableSort {
  key: string
  direction: SortDirection
  /** Without a direction, the table's owner chooses one. */
  onChange: (key: string, direction?: SortDirection) => void
}

export interface DataTableProps<Row> {
  label: string
  columns: readonly DataTableColumn<Row>[]
  rows: readonly Row[]
  rowKey: (row: Row, index: number) => Key
  /** Stands above the table: what can be done with the selected rows. */
  selection?: ReactNode
  isRowSelected?: (row: Row) => boolean
  /** What opens under a row, across all columns; nothing while that row is closed. */
  detailsOf?: (row: Row) => ReactNode
  /** A click on a row beside its controls. Keyboards need a button in the row for the same. */
  onRowClick?: (row: Row) => void
  sort?: DataTableSort
  /** The header stays in sight while the box around the table scrolls. */
  keepsHeader?: boolean
}

/** React also passes the row the clicks in a menu that it has opened elsewhere on the page. */
const isBesideControls = ({ target, currentTarget }: MouseEvent) =>
  target instanceof Element && currentTarget.contains(target) && !target.closest('button, a, input')

/** Rows and columns where there is room, a card for each row where there is not. Sort and selection are its owner's. */
export function DataTable<Row>({
  label,
  columns,
  rows,
  rowKey,
  selection,
  isRowSelected,
  detailsOf,
  onRowClick,
  sort,
  keepsHeader = false,
}: DataTableProps<Row>) {
  const t = useTranslation()
  const id = useId()
  const sortable = sort ? columns.filter((column) => column.sortable) : []
  // Roles are spelled out: a table that is laid out as cards loses its own in some browsers.
  /* oxlint-disable jsx-a11y/no-redundant-roles, jsx-a11y/no-interactive-element-to-noninteractive-role */
  const wideRow = (kind: 'details' | 'empty', content: ReactNode) =>
    content && (
      <tr role="row">
        <td role="cell" colSpan={columns.length} data-kind={kind}>
          {content}
        </td>
      </tr>
    )
  return (
    <div className="data-table">
      {(selection || sortable.length > 0) && (
        <div className="data-table-toolbar" data-selection={selection ? '' : undefined}>
          {selection}
          {sort && sortable.length > 0 && <SortSelects columns={sortable} sort={sort} />}
        </div>
      )}
      <div className="data-table-frame" data-keeps-header={keepsHeader ? '' : undefined}>
        <table role="table" aria-label={label}>
          <thead>
            <tr role="row">
              {columns.map((column) => (
                <HeaderCell key={column.key} id={`${id}-${column.key}`} column={column} sort={sort} />
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((row, index) => (
              <Fragment key={rowKey(row, index)}>
                <tr
                  role="row"
                  data-selected={isRowSelected?.(row) ? '' : undefined}
                  onClick={onRowClick && ((event) => isBesideControls(event) && onRowClick(row))}
                >
                  {columns.map(({ key, label: name, kind, className, render }) => (
                    <td
                      role="cell"
                      key={key}
                      headers={`${id}-${key}`}
                      data-kind={kind}
                      data-label={name}
                      className={className}
                    >
                      {render(row)}
                    </td>
                  ))}
                </tr>
                {wideRow('details', detailsOf?.(row))}
              </Fragment>
            ))}
            {rows.length === 0 && wideRow('empty', t('No results'))}
          </tbody>
        </table>
        {/* oxlint-enable jsx-a11y/no-redundant-roles, jsx-a11y/no-interactive-element-to-noninteractive-role */}
      </div>
    </div>
  )
}

const SORT_STATES = { asc: 'ascending', desc: 'descending' } as const

function HeaderCell<Row>({
  id,
  column,
  sort,
}: {
  id: string
  column: DataTableColumn<Row>
  sort?: DataTableSort
}) {
  const { key, label, kind, header, sortable, className } = column
  const direction = sort?.key === key ? sort.direction : undefined
  const Arrow = direction === 'desc' ? ArrowDown : ArrowUp
  return (
    <th
      id={id}
      scope="col"
      aria-sort={direction && SORT_STATES[direction]}
      data-kind={kind}
      className={className}
    >
      {sort && sortable && (
        <button type="button" className="focus-ring" onClick={() => sort.onChange(key)}>
          {label}
          <Arrow aria-hidden className={cn('size-3.5', !direction && 'invisible')} />
        </button>
      )}
      {header}
      <span className={cn(header && 'sr-only')}>{label}</span>
    </th>
  )
}

function SortSelects<Row>({
  columns,
  sort,
}: {
  columns: readonly DataTableColumn<Row>[]
  sort: DataTableSort
}) {
  const t = useTranslation()
  const { asc = t('Ascending'), desc = t('Descending') } =
    columns.find(({ key }) => key === sort.key)?.sortLabels ?? {}
  const directions = [
    { key: 'asc', label: asc },
    { key: 'desc', label: desc },
  ]
  return (
    <div className="data-table-sort">
      <Choice
        label={t('Sort by')}
        value={sort.key}
        choices={columns}
        onChange={(key) => sort.onChange(key)}
      />
      <Choice
        label={t('Order')}
        value={sort.direction}
        choices={directions}
        onChange={(direction) => sort.onChange(sort.key, direction as SortDirection)}
      />
    </div>
  )
}

interface ChoiceProps {
  label: string
  value: string
  choices: readonly { key: string; label: string }[]
  onChange: (key: string) => void
}

function Choice({ label, value, choices, onChange }: ChoiceProps) {
  const id = useId()
  return (
    <div className="grid min-w-0 gap-1.5">
      <Label htmlFor={id}>{label}</Label>
      <ChoiceSelect
        id={id}
        value={value}
        choices={choices.map((choice) => [choice.key, choice.label])}
        onChange={onChange}
      />
    </div>
  )
}
