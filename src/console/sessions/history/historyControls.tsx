/*
 * Renders the controls around the meeting history: its totals, the search and filter row, the
 * switch between list and grid, and the pager. Apart from that switch, they work on the `history`
 * object from `useMeetingHistory` and hold no state of their own. A changed filter or a turned
 * page goes out through that object's functions, and its result comes back through the props. The
 * chosen layout, and what else happens once a page is turned, are left to the parent, which passes
 * in callbacks.
 */
import { LayoutGrid, List } from 'lucide-react'
import { numberOf } from '@protocol/fields'
import { PageTurner } from '@/components/tables/PageTurner'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { formatMinutes } from '@/lib/time/formats'
import type { HistoryState } from './useMeetingHistory'

interface OfHistory {
  history: HistoryState
  clinicHandoffs: boolean
}

/**
 * The first word of an entry must be a key of the server's `stats`, since `write` looks the figure
 * up by it. The last is what a screen reader hears while the figure loads.
 */
const TOTALS = [
  ['totalMeetings', text('Total Meetings'), text('Loading total meetings')],
  ['totalMinutes', text('Total Duration'), text('Loading total duration')],
  ['withRecording', text('With Recording'), text('Loading meetings with a recording')],
  ['withSummary', text('AI Summaries'), text('Loading AI summaries')],
  ['withHandoff', text('With Handoff'), text('Loading meetings with a handoff')],
] as const

/** The figures of all meetings that match, on whatever page. */
export function HistoryTotals({ history: { query }, clinicHandoffs }: OfHistory) {
  const t = useTranslation()
  // Called only once the query is no longer pending, so missing data means that the request
  // failed. The dash keeps that apart from a real 0.
  const write = (field: string) => {
    if (!query.data) return '–'
    const total = numberOf(query.data.stats[field])
    return field === 'totalMinutes' ? formatMinutes(total) : total.toLocaleString(getIntlLocale())
  }
  return (
    <dl className="grid grid-cols-2 gap-3 md:auto-cols-fr md:grid-flow-col md:grid-cols-none">
      {TOTALS.filter(([field]) => clinicHandoffs || field !== 'withHandoff').map(
        ([field, label, loading]) => (
          <Card key={field} className="flex flex-col gap-1 p-4">
            <dt className="text-xs text-muted-foreground">{t(label)}</dt>
            <dd className="text-2xl font-semibold tracking-tight tabular-nums">
              {query.isPending ? (
                <div role="status" aria-busy aria-label={t(loading)}>
                  <Skeleton className="h-8 w-16" />
                </div>
              ) : (
                write(field)
              )}
            </dd>
          </Card>
        ),
      )}
    </dl>
  )
}

/**
 * The keys go to the server as they stand. `all` must stay the same word as in `UNFILTERED`,
 * because `isFiltered` compares with it.
 */
const DATE_FILTERS = {
  all: text('All Time'),
  '7d': text('Last 7 Days'),
  '30d': text('Last 30 Days'),
  '90d': text('Last 90 Days'),
}

const CONTENT_FILTERS = {
  all: text('All Meetings'),
  recording: text('Has Recording'),
  transcript: text('Has Transcript'),
  summary: text('Has Summary'),
}

export function HistoryFilters({ history, clinicHandoffs }: OfHistory) {
  const t = useTranslation()
  // `name` is both the field that is read and the key that is written: choosing "Last 7 Days"
  // calls `narrow({ dateFilter: '7d' })`, which also leads back to the first page.
  const select = (name: 'dateFilter' | 'contentFilter', label: string, choices: Record<string, string>) => (
    <ChoiceSelect
      aria-label={label}
      className="w-auto grow md:w-48 md:grow-0"
      value={history.filter[name]}
      choices={Object.entries(choices).map(([value, words]) => [value, t(words)])}
      onChange={(value) => history.narrow({ [name]: value })}
    />
  )
  // The search box shows `typed`, which follows each key at once; `filter.search` lags behind by
  // the typing pause and would make the box stutter.
  return (
    <div className="flex flex-wrap gap-3">
      <SearchField
        className="flex-1 max-md:basis-full"
        placeholder={t('Search meetings...')}
        value={history.typed}
        onChange={history.setTyped}
      />
      {select('dateFilter', t('Filter by date'), DATE_FILTERS)}
      {select('contentFilter', t('Filter by content'), {
        ...CONTENT_FILTERS,
        ...(clinicHandoffs && { handoff: text('With Handoff') }),
      })}
    </div>
  )
}

export type HistoryLayout = 'list' | 'grid'

const LAYOUTS = [
  ['list', text('List view'), List],
  ['grid', text('Grid view'), LayoutGrid],
] as const

/** Only where two cards fit beside each other. */
export function LayoutToggle({
  layout,
  onChoose,
}: {
  layout: HistoryLayout
  onChoose: (layout: HistoryLayout) => void
}) {
  const t = useTranslation()
  return (
    <div className="flex gap-1 max-xl:hidden">
      {LAYOUTS.map(([id, label, Icon]) => (
        <Button
          key={id}
          variant="ghost"
          size="icon"
          className="text-muted-foreground aria-pressed:bg-accent aria-pressed:text-foreground"
          aria-label={t(label)}
          aria-pressed={id === layout}
          onClick={() => onChoose(id)}
        >
          <Icon aria-hidden />
        </Button>
      ))}
    </div>
  )
}

export function HistoryPager({ history, onTurned }: { history: HistoryState; onTurned: () => void }) {
  const t = useTranslation()
  const { page, turnBack, turnOn, query } = history
  // Also true while the first page loads, because `turnOn` needs the cursor from its answer.
  if (!turnBack && !turnOn) return null
  // Gives no handler while a request runs, the periodic refresh included, so that nobody turns on
  // from a cursor that is just being replaced. `onTurned` follows the state change but runs before
  // the new page is rendered.
  const turning = (turn?: () => void) =>
    turn && !query.isFetching
      ? () => {
          turn()
          onTurned()
        }
      : undefined
  return (
    <PageTurner
      label={t('Meeting history pages')}
      position={t('Page {page}', { page })}
      onBack={turning(turnBack)}
      onNext={turning(turnOn)}
    />
  )
}
