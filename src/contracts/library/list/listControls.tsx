/*
 * Holds the controls and messages around the library list: the status filter buttons, and the
 * notices about failed reads, failed openings and downloads. The filter is controlled by its
 * parent and only counts and reports. The notices subscribe to live state in the workspace, so the
 * list and the details drawer show the same outcome, and dismissing it in one place clears it in
 * both.
 */
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { DoneLine } from '../../copies/dialogParts'
import { describeContractFailure } from '../../core/messages/describeContractFailure'
import type { ContractWorkspace } from '../actions/ContractWorkspace'
import { countRows, type StatusFilter } from '../rows/filterRows'
import type { ListedRow } from '../rows/libraryRows'
import type { LibraryLists } from '../state/useLibraryLists'

/**
 * The order here is the order of the buttons. Mind the names: the filter 'draft' is labelled
 * "Templates", and "Drafts" belongs to 'unfinished'. Labels are marked with text and translated on
 * render.
 */
const FILTERS: readonly (readonly [filter: StatusFilter, label: string])[] = [
  ['all', text('All')],
  ['draft', text('Templates')],
  ['unfinished', text('Drafts')],
  ['sent', text('Sent{#many}')],
  ['partially_signed', text('Partially signed{#many}')],
  ['changes_requested', text('Changes requested')],
  ['completed', text('Completed{#many}')],
  ['expired', text('Expired{#many}')],
  ['unknown', text('Unknown status')],
]

interface StatusFiltersProps {
  rows: readonly ListedRow[]
  /** Whether all rows have been read, and can be counted. */
  isKnown: boolean
  value: StatusFilter
  onChange: (filter: StatusFilter) => void
}

/** One button for each status, with the number of rows that it shows. */
export function StatusFilters({ rows, isKnown, value, onChange }: StatusFiltersProps) {
  const t = useTranslation()
  // "Unknown status" appears only if some row has it or it is the chosen filter. The second case
  // keeps the pressed button from vanishing when its last row goes. The other filters stay, even
  // at 0.
  const filters = FILTERS.map(([filter, label]) => ({
    filter,
    label,
    count: countRows(rows, filter),
  })).filter(({ filter, count }) => filter !== 'unknown' || count > 0 || value === filter)
  return (
    <div
      role="group"
      aria-label={t('Filter contracts by status')}
      className="-m-1 flex min-w-0 gap-1 overflow-x-auto p-1"
    >
      {filters.map(({ filter, label, count }) => (
        <Button
          key={filter}
          variant="ghost"
          size="sm"
          aria-pressed={filter === value}
          className={cn(
            'px-2.5',
            filter === value ? 'bg-primary/15 inset-ring inset-ring-primary/45' : 'text-muted-foreground',
          )}
          onClick={() => onChange(filter)}
        >
          {t(label)} {isKnown && <span className="text-muted-foreground tabular-nums">{count}</span>}
        </Button>
      ))}
    </div>
  )
}

/** The row that was pressed may lie far below the notices. */
export function bringIntoView(notice: HTMLElement | null): void {
  // Serves as a ref: React calls it with the element when the notice appears and with null when it
  // goes, hence the optional call. Being one fixed function, it is not called again on every
  // render, which would keep pulling the page back.
  notice?.scrollIntoView({ block: 'center' })
}

/** What went wrong with reading and opening, and how the last download ended. */
export function LibraryNotices({
  workspace: { editor, downloads, refresh },
  read,
  isKnown,
}: { workspace: ContractWorkspace } & Pick<LibraryLists, 'read' | 'isKnown'>) {
  const t = useTranslation()
  // Both values can change without the parent rendering, so they are read through useLive and not
  // straight from the workspace.
  const opened = useLive(editor.state)
  const download = useLive(downloads.outcome)
  // The notices are independent and can stand together. Dismissing resets the source, by closing
  // the editor or setting the outcome to null, since a notice hidden only here would still show
  // elsewhere. A failed read has a retry in place of that. A started download scrolls into view
  // only through its notes, so one without notes leaves the page where it is.
  return (
    <>
      {read === 'failed' && (
        <ReadFailure
          message={
            <>
              {t('Couldn’t refresh contracts.')}{' '}
              {isKnown ? t('Showing the last available list.') : t('Try again later.')}
            </>
          }
          onRetry={refresh}
        />
      )}
      {opened.at === 'failed' && (
        <Alert ref={bringIntoView} onDismiss={() => editor.close()}>
          {t(
            describeContractFailure(opened.code, text('The contract could not be opened. Try again.'))
              .sentence,
          )}
        </Alert>
      )}
      {download?.at === 'failed' && (
        <Alert ref={bringIntoView} onDismiss={() => downloads.outcome.set(null)}>
          {t(download.sentence)}
        </Alert>
      )}
      {download?.at === 'started' && (
        <DoneLine>
          {t('Download started: {file}', { file: download.file })}
          {download.notes.map((note) => (
            <span key={note} ref={bringIntoView} className="block text-muted-foreground">
              {t(note)}
            </span>
          ))}
        </DoneLine>
      )}
    </>
  )
}
