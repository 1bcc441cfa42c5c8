/*
 * Follows the signing of a session's copies in a foldable panel and tells the host's page when all
 * are completed. The outer component checks the list of copies before the panel mounts, so the
 * reading hook runs for an acceptable list alone. The panel's open state goes into that hook,
 * which reads more often while it is open, and the answer comes back as rows, proposals and check
 * times. The same rows feed the summary count, the cards for the copies and the timer that ends in
 * onSettled.
 */
import { ChevronRight, RefreshCw } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatTimeOfDay } from '@/lib/time/formats'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import type { SessionIds } from '../launchCopies'
import { ContractSignerProgress } from './ContractSignerProgress'
import { countCompleted, type SignerProgressState, useSignerProgress } from './useSignerProgress'

/**
 * The largest number of copies that the panel follows; with 2001 it shows the unavailable notice
 * instead.
 */
const MAX_COPIES = 2000
/**
 * How long the finished count stays on view, with the panel closed, before onSettled is called.
 */
const READ_FOR_MS = 30_000

interface LiveSignerProgressProps {
  copyIds: readonly string[]
  adapters: ContractManagerApi
  liveSession: SessionIds
  /** Called when everybody has signed, and the host has had time to see it. */
  onSettled: () => void
}

/**
 * The order of the cases matters: without a first answer there is no time to name, and a failed
 * refresh outranks missing rows because the rows shown are then from the earlier check.
 */
function describeCheck(t: Translate, { rows, hasFailed, checkedAt }: SignerProgressState): string {
  // checkedAt is 0 until a read has succeeded, so a failure here means that there is nothing older
  // to show.
  if (!checkedAt)
    return hasFailed ? t("Couldn't load signer progress. Try refreshing.") : t('Checking signer progress…')
  const time = formatTimeOfDay(checkedAt)
  if (hasFailed) return t("Couldn't refresh signer progress. Showing details checked at {time}.", { time })
  // A null row is a copy that the server did not list. One is enough for this message, even when
  // the other rows are complete.
  return rows.includes(null)
    ? t('Some signer details are unavailable. Refresh or check the contract in your Library.')
    : t('Signer progress checked at {time}.', { time })
}

function Proposals({ proposals }: Pick<SignerProgressState, 'proposals'>) {
  const t = useTranslation()
  if (proposals.length === 0) return null
  return (
    <section
      aria-label={t('Proposed changes')}
      className="grid gap-2 rounded-lg border border-warning/30 bg-warning/10 p-3"
    >
      <h3 className="font-semibold">{t('Proposed changes')}</h3>
      {proposals.map(({ id, name, text, createdAt }) => (
        <div key={id}>
          <p className="text-xs text-muted-foreground">
            {name} · <time dateTime={createdAt}>{formatTimeOfDay(createdAt)}</time>
          </p>
          <p className="wrap-anywhere whitespace-pre-wrap">{text}</p>
        </div>
      ))}
    </section>
  )
}

/**
 * The details element keeps its own open state, and onToggle copies it into isOpen so that the
 * hook and the settling timer can follow it.
 */
function ProgressPanel({ copyIds, adapters, liveSession, onSettled }: LiveSignerProgressProps) {
  const t = useTranslation()
  const [isOpen, setOpen] = useState(false)
  const state = useSignerProgress(adapters, liveSession, copyIds, isOpen)
  const { rows, proposals, isReading, hasFailed, checkedAt } = state
  // Every copy must be completed and the panel closed. With 3 copies and 2 completed, 2 === 3 is
  // false and nothing starts. Before the first answer rows is empty, and 0 can't match because the
  // outer component refuses an empty list.
  const isSettled = !isOpen && countCompleted(rows) === copyIds.length
  // Reads the latest onSettled when the timer fires. As an effect dependency, a callback made anew
  // on each render would restart the wait each time.
  const settle = useEffectEvent(onSettled)
  useEffect(() => {
    if (!isSettled) return undefined
    const timer = setTimeout(() => settle(), READ_FOR_MS)
    // Opening the panel during the wait makes isSettled false and clears the timer. Closing it
    // again starts the full 30 seconds afresh, so the panel isn't taken away from somebody who is
    // reading it.
    return () => clearTimeout(timer)
  }, [isSettled])
  const checked = checkedAt ? formatTimeOfDay(checkedAt) : t('Checking…')

  return (
    <details
      className="group min-h-0 grow basis-64 overflow-y-auto open:basis-auto"
      onToggle={(event) => setOpen(event.currentTarget.open)}
    >
      <summary className="focus-ring flex min-h-11 cursor-pointer items-center gap-2 rounded-xl px-3 py-2 -outline-offset-2!">
        <ChevronRight
          aria-hidden
          className="size-4 shrink-0 text-muted-foreground transition-transform group-open:rotate-90"
        />
        <span className="flex-1 font-medium tabular-nums">
          {t('Contract signers · {signed}/{total} completed', {
            signed: checkedAt ? countCompleted(rows) : '–',
            total: copyIds.length,
          })}
          {proposals.length > 0 && (
            <span className="block text-xs text-warning">
              {proposals.length === 1
                ? t('1 change requested')
                : t('{count} changes requested', { count: proposals.length })}
            </span>
          )}
        </span>
        <span className="text-xs whitespace-nowrap text-muted-foreground">
          {hasFailed ? t('Not updated') : checked}
        </span>
      </summary>
      <div className="grid grid-cols-1 gap-2 px-3 pb-3">
        <div className="flex items-center justify-between gap-2">
          <output className="text-xs text-muted-foreground">{describeCheck(t, state)}</output>
          <Button
            variant="ghost"
            size="sm"
            aria-label={t('Refresh signer progress')}
            aria-disabled={isReading}
            onClick={state.refresh}
          >
            <RefreshCw aria-hidden className={cn(isReading && 'motion-safe:animate-spin')} />
            {t('Refresh')}
          </Button>
        </div>
        <Proposals proposals={proposals} />
        {rows.map((row, index) => {
          // The signers' names identify a copy. A null row has none, so the last six characters of
          // its id stand in: "copy-123456" gives "Copy …123456".
          const label =
            row?.recipients.map(({ name }) => name).join(' · ') ??
            t('Copy …{id}', { id: copyIds[index]?.slice(-6) })
          // Rows come in the order of copyIds, so the index finds the id even for a null row. The
          // ids are distinct here, which keeps the keys distinct too.
          return (
            <div key={copyIds[index]} role="group" aria-label={label} className="rounded-lg border px-3 py-2">
              <p className="truncate font-medium">{label}</p>
              <ContractSignerProgress copy={row} />
            </div>
          )
        })}
      </div>
    </details>
  )
}

/** A folded summary of how many of a session's copies are completed; opened, who has signed which. */
export function LiveSignerProgress(props: LiveSignerProgressProps) {
  const t = useTranslation()
  const { copyIds } = props
  // Duplicates are refused because ids serve as keys and the total is the length of the list: for
  // a, a, b the set has 2 members and the list 3, so the notice appears.
  const canFollow =
    copyIds.length > 0 && copyIds.length <= MAX_COPIES && new Set(copyIds).size === copyIds.length
  if (canFollow) return <ProgressPanel {...props} />
  return <output className="p-3 text-muted-foreground">{t('Live signer progress is unavailable.')}</output>
}
