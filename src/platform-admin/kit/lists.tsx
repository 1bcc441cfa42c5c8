import { ChevronLeft, ChevronRight, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatAdminNumber } from './formats'
import type { PagedList } from './paging'
import { AdminEmptyState, AdminErrorState, AdminLoadingState, type AdminQuery } from './states'

interface AdminListProps {
  query: AdminQuery & { isPlaceholderData?: boolean }
  isEmpty: boolean
  /** Translated. */
  words: { loading: string; failed: string; retry?: string; empty: string; emptyMessage?: string }
  emptyIcon?: LucideIcon
  /** Hides the rows if they can't be loaded again. */
  hidesOldRows?: boolean
  /** The rows: a `DataTable`, or a list of one's own. */
  children: ReactNode
}

/**
 * A list, or why there is none. While the next page loads, the old rows are dimmed and can't be
 * pressed. If a refresh fails, the rows stay, with what is being typed in them.
 */
export function AdminList(props: AdminListProps) {
  const { query, isEmpty, words, emptyIcon, hidesOldRows, children } = props
  if (query.isPending) return <AdminLoadingState label={words.loading} />
  const failure = query.isError && (
    <AdminErrorState
      label={words.failed}
      retryLabel={words.retry}
      onRetry={query.refetch}
      isRetrying={query.isFetching}
    />
  )
  if (failure && (isEmpty || hidesOldRows)) return failure
  const isStale = query.isPlaceholderData === true
  return (
    <>
      {failure}
      <div aria-busy={isStale} inert={isStale} className={cn('transition-opacity', isStale && 'opacity-55')}>
        {isEmpty ? (
          <AdminEmptyState icon={emptyIcon} label={words.empty} message={words.emptyMessage} />
        ) : (
          children
        )}
      </div>
    </>
  )
}

/** A cell with a second fact in the second color. */
export const TwoLines = ({
  first,
  second,
  isTitle,
}: {
  first: ReactNode
  second?: ReactNode
  isTitle?: boolean
}) => (
  <div className="flex min-w-0 flex-col gap-0.5">
    <div className={cn(isTitle && 'font-medium')}>{first}</div>
    {second && <div className="text-xs text-muted-foreground">{second}</div>}
  </div>
)

interface AdminPagerProps {
  list: Pick<PagedList, 'page' | 'total' | 'isStale' | 'turnTo'> & { query: Pick<AdminQuery, 'isError'> }
  /** Stands beside the range: the choice of a page size. */
  children?: ReactNode
}

/** The range and the ways to the neighboring pages. A list that is empty or has failed has none. */
export function AdminPager({ list: { page, total, isStale, turnTo, query }, children }: AdminPagerProps) {
  const t = useTranslation()
  if (query.isError || total === 0) return null
  const step = (label: string, Icon: LucideIcon, offset: number | null) => (
    <Button
      variant="outline"
      size="icon"
      aria-label={label}
      disabled={offset === null || isStale}
      onClick={() => turnTo(offset ?? 0)}
    >
      <Icon aria-hidden />
    </Button>
  )
  return (
    <div className="flex flex-wrap items-center gap-3 text-sm text-muted-foreground tabular-nums">
      <p className="mr-auto">
        {t('Showing {value}-{value2} of {value3}', {
          value: formatAdminNumber(page.first),
          value2: formatAdminNumber(page.last),
          value3: formatAdminNumber(total),
        })}
      </p>
      {children}
      <div className="flex items-center gap-3 text-foreground">
        {step(t('Previous page'), ChevronLeft, page.previousOffset)}
        <p aria-live="polite">
          {t('Page {currentPage} of {totalPages}', { currentPage: page.number, totalPages: page.count })}
        </p>
        {step(t('Next page'), ChevronRight, page.nextOffset)}
      </div>
    </div>
  )
}
