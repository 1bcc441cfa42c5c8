/*
 * Lays out library rows in a table and, below an unfolded group, its copies in a second table with
 * the same columns. A click on a group folds or unfolds it, and a click on any other row asks the
 * parent for its details. Which groups are open is the only state held here; rows, permitted
 * actions and the run function come from the parent.
 */
import { useState } from 'react'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { useTranslation } from '@/lib/language/translate'
import type { LibraryRow, ListedRow } from '../rows/libraryRows'
import type { RowAction } from '../rows/rowActions'
import { LibraryDate } from './LibraryDate'
import './libraryTable.css'
import { LibraryRowActions, type RowActionsProps } from './LibraryRowActions'
import { NameCell, RecipientsCell, SourceCell, StatusCell } from './rowCells'

interface LibraryTableProps extends Pick<RowActionsProps, 'run'> {
  rows: readonly ListedRow[]
  /**
   * Asked anew for each row that is drawn, nested copies included.
   */
  actionsOf: (row: LibraryRow) => RowAction[]
  onOpenDetails: (row: LibraryRow) => void
}

const keyOf = ({ uiKey }: LibraryRow) => uiKey

/** The rows of the library. A group unfolds into a table of its copies. */
export function LibraryTable({ rows, actionsOf, run, onOpenDetails }: LibraryTableProps) {
  const t = useTranslation()
  // Holds keys and not rows, so a group stays open when a refresh brings new row objects. The
  // parent removes the table when no row matches, and the open groups are then forgotten.
  const [expanded, setExpanded] = useState<readonly string[]>([])
  const isExpanded = ({ uiKey }: LibraryRow) => expanded.includes(uiKey)
  // Shared by the name cell and the row click of both tables, so that they act alike.
  const open = (row: LibraryRow) => {
    if (row.kind !== 'group') return onOpenDetails(row)
    // Makes a new array each time, as React needs one to notice the change: with a and b open, a
    // click on b leaves a.
    return setExpanded(
      isExpanded(row) ? expanded.filter((key) => key !== row.uiKey) : [...expanded, row.uiKey],
    )
  }
  // Typed for LibraryRow and not ListedRow, because the nested table draws its copies with these
  // columns too.
  const columns: DataTableColumn<LibraryRow>[] = [
    {
      key: 'contract',
      label: t('Contract'),
      kind: 'primary',
      render: (row) => <NameCell row={row} isExpanded={isExpanded(row)} onOpen={() => open(row)} />,
    },
    {
      key: 'recipients',
      label: t('Recipients'),
      className: 'w-[15.5%]',
      render: (row) => <RecipientsCell row={row} />,
    },
    { key: 'source', label: t('Source'), className: 'w-48', render: (row) => <SourceCell row={row} /> },
    { key: 'status', label: t('Status'), className: 'w-43', render: (row) => <StatusCell row={row} /> },
    {
      key: 'updated',
      label: t('Updated'),
      className: 'w-20',
      render: (row) => <LibraryDate time={row.updatedAt} />,
    },
    {
      key: 'action',
      label: t('Action'),
      kind: 'actions',
      render: (row) => <LibraryRowActions row={row} actions={actionsOf(row)} run={run} />,
    },
  ]
  // Gives false for a folded group and for other kinds, so nothing is drawn below them. Filtering
  // can leave fewer nested copies than the group has signers; the line above them then says so, as
  // in "Showing 2 of 5".
  const copiesOf = (row: ListedRow) =>
    row.kind === 'group' &&
    isExpanded(row) && (
      <div className="contracts-table-copies">
        {row.nested.length !== row.totalSigners && (
          <p className="px-3 pt-1 pb-2 text-xs text-muted-foreground">
            {t(
              'Showing {count} of {totalSigners} participant copies matching your search and status filter.',
              {
                count: row.nested.length,
                totalSigners: row.totalSigners,
              },
            )}
          </p>
        )}
        <DataTable<LibraryRow>
          label={t('Copies of {title}', { title: row.title })}
          columns={columns}
          rows={row.nested}
          rowKey={keyOf}
          onRowClick={open}
        />
      </div>
    )
  return (
    <section aria-label={t('Contracts')} className="contracts-table @container">
      <DataTable<ListedRow>
        label={t('Contracts')}
        columns={columns}
        rows={rows}
        rowKey={keyOf}
        detailsOf={copiesOf}
        onRowClick={open}
      />
    </section>
  )
}
