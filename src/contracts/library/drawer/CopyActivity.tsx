/*
 * Reads the activity log of one sent copy and draws it as a timeline, in the order in which the
 * pages deliver it. The component asks through a query, whose abort signal goes along to every
 * page request. It draws entries only once the whole read is done, and otherwise shows a waiting
 * line, a retry or a note that the log is empty.
 */
import { useQuery } from '@tanstack/react-query'
import { Button } from '@/components/ui/Button'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { useTranslation } from '@/lib/language/translate'
import { WaitingLine } from '../../copies/dialogParts'
import type { SentCopy } from '../../copies/sentCopy'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { translateActivity } from '../../core/document/activity'
import { fullDate } from '../list/LibraryDate'
import { readAllPages } from '../state/readAllPages'

/** Later pages name the version of the first, so that a log which grows meanwhile is not read askew. */
function readActivity(api: ContractManagerApi, { id, revision }: SentCopy, signal: AbortSignal) {
  // Kept outside the page callback so that it lasts from one request to the next. The first
  // request goes out with undefined and cursor 0.
  let version: number | undefined
  return readAllPages(async (cursor?: number) => {
    const page = await api.getCopyActivity(id, revision, { cursor: cursor ?? 0, version, signal })
    version = page.version
    return page
  }, signal)
}

/** All that has happened to a copy. */
export function CopyActivity({ api, copy }: { api: ContractManagerApi; copy: SentCopy }) {
  const t = useTranslation()
  const {
    data: items,
    isLoading,
    refetch,
  } = useQuery({
    ...ASKED_ONCE,
    queryKey: ['contract-activity', copy.id, copy.revision, copy.updatedAt],
    // The key holds updatedAt, so a copy that has changed gets a read of its own instead of the
    // log cached for its earlier state.
    queryFn: ({ signal }) => readActivity(api, copy, signal),
  })
  if (isLoading) return <WaitingLine>{t('Loading activity…')}</WaitingLine>
  // No data after loading means a failed read. An empty log is an empty array, which is truthy and
  // passes on to the next check.
  if (!items)
    return (
      <p role="alert" className="flex items-center justify-between gap-3 text-muted-foreground">
        {t('Activity could not be loaded.')}
        <Button variant="outline" size="sm" onClick={() => void refetch()}>
          {t('Retry')}
        </Button>
      </p>
    )
  if (items.length === 0) return <p className="text-muted-foreground">{t('No recorded activity yet.')}</p>
  return (
    <ol className="ml-1 grid gap-3 border-l pl-4">
      {items.map(({ at, text }, index) => (
        <li key={index} className="relative wrap-anywhere">
          <span
            aria-hidden
            className="absolute top-1.5 -left-[20.5px] size-2 rounded-full bg-muted-foreground"
          />
          {translateActivity(t, text)}
          <time dateTime={at} className="block text-xs text-muted-foreground">
            {fullDate(at)}
          </time>
        </li>
      ))}
    </ol>
  )
}
