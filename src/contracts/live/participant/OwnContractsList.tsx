/*
 * Draws the participant's own copies as rows, with buttons to read the list again or fetch a
 * further page. The data and the fetching come in through `own`, and a click on a row hands the
 * copy to `onOpen`, so nothing is kept here. The texts depend on the fetch: the empty state waits
 * for a first answer without a failure, and the error text waits until no fetch is running.
 */
import { ChevronRight, FileSignature, RefreshCw } from 'lucide-react'
import type { OwnLiveCopy } from '@protocol/contracts/live'
import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { ErrorText } from '@/components/ui/ErrorText'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { OwnCopies } from './useOwnCopies'

/**
 * Shared by the plain row and the button row, so that a copy keeps its shape when it goes on or
 * off the stage.
 */
const ROW_CLASSES = 'flex min-h-14 w-full items-center gap-3 rounded-xl border bg-card px-3 py-2 text-left'

function CopyName({ name, caption }: { name: string; caption?: string }) {
  return (
    <>
      <FileSignature aria-hidden className="size-5 shrink-0 text-muted-foreground" />
      <span className="min-w-0 flex-1">
        <span className="line-clamp-2 font-medium wrap-anywhere">{name}</span>
        {caption && <span className="text-xs text-success">{caption}</span>}
      </span>
    </>
  )
}

interface OwnContractsListProps {
  own: OwnCopies
  /**
   * The group on stage, whose row is plain text. With null no row matches, and each one is a
   * button.
   */
  followedId: string | null
  /**
   * Changes only the words of the empty state.
   */
  manager?: boolean
  onOpen: (copy: OwnLiveCopy) => void
}

/** The side panel's list of a participant's own copies. The one on stage needs no button. */
export function OwnContractsList({ own, followedId, manager, onOpen }: OwnContractsListProps) {
  const t = useTranslation()
  // The failure flag is taken from `own`, the fetch flags from the query in `own.list`.
  const { list, copies, hasFailed } = own
  const { isFetching } = list
  const isEmpty = copies.length === 0
  // The `ul` hides itself when empty, so it leaves no extra gap in the grid. The `output` stays
  // mounted and only its text changes, so that screen readers announce the check. Both buttons are
  // disabled during a fetch, which keeps a refresh and a further page from being started together.
  return (
    <section
      aria-label={t('Your live contracts')}
      className={cn('grid grid-cols-1 gap-3 text-sm', isEmpty && 'my-auto')}
    >
      {list.isFetched && !hasFailed && isEmpty && (
        <EmptyState
          icon={FileSignature}
          title={manager ? t('Contracts open on stage') : t('No contracts yet')}
          message={
            manager
              ? t('Hosts launch them from Elements, and sign them on stage.')
              : t('Contracts that you are asked to sign in this session show here.')
          }
          className="pb-2"
        />
      )}
      <ul className="grid grid-cols-1 gap-2 empty:hidden">
        {copies.map((copy) => (
          <li key={copy.copyId}>
            {copy.groupId === followedId ? (
              <div className={ROW_CLASSES}>
                <CopyName name={copy.name} caption={t('Live contract')} />
              </div>
            ) : (
              <button
                type="button"
                className={`${ROW_CLASSES} focus-ring transition-colors hover:bg-accent`}
                onClick={() => onOpen(copy)}
              >
                <CopyName name={copy.name} />
                <ChevronRight aria-hidden className="size-4 shrink-0 text-muted-foreground" />
              </button>
            )}
          </li>
        ))}
      </ul>
      <div className="flex flex-wrap justify-center gap-2">
        <Button variant="ghost" size="sm" disabled={isFetching} onClick={() => void list.refetch()}>
          <RefreshCw aria-hidden />
          {t('Refresh contracts')}
        </Button>
        {list.hasNextPage && (
          <Button variant="outline" size="sm" disabled={isFetching} onClick={() => void list.fetchNextPage()}>
            {t('More contracts')}
          </Button>
        )}
      </div>
      <output className="text-center text-xs text-muted-foreground">
        {isFetching && t('Checking contracts…')}
      </output>
      {hasFailed && !isFetching && (
        <ErrorText role="alert" className="text-center">
          {t('Could not check your contracts.')}
        </ErrorText>
      )}
    </section>
  )
}
