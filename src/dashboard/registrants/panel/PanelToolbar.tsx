/*
 * Offers search, export, status filters and, unless the panel is read-only, the buttons for adding
 * people. Search text and chosen filter live in the `list` passed in, and the toolbar only reads
 * and sets them. The filter counts come from all registrants, whereas the export writes the rows
 * in `list.matching`. Imports go to the panel's actions, after which the signed-in user may be
 * loaded again.
 */
import { Download, Upload, UserPlus } from 'lucide-react'
import { useRef } from 'react'
import { Button } from '@/components/ui/Button'
import { SearchField } from '@/components/ui/SearchField'
import { saveCsv } from '@/lib/csv/writeCsv'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useAuth } from '@/lib/session/AuthProvider'
import { registrantsCsv } from '../model/registrantCsv'
import type { Panel } from './panel'
import { filterOf, type ListView } from './useListView'

/**
 * Apart from 'all', which is counted separately, each key must equal a value that `filterOf`
 * returns, or its filter stays at 0. The order here is the order of the buttons.
 */
const FILTERS = [
  ['all', text('All')],
  ['pending_approval', text('Needs approval')],
  ['waitlisted', text('Waitlisted')],
  ['in', text('Registered{#people}')],
  ['turned_away', text('Not coming')],
] as const

/** Adds people one by one or from a file. */
export function AddButtons({ panel: { actions, isBusy } }: { panel: Panel }) {
  const t = useTranslation()
  // The file input is hidden, so the import button opens it through this ref.
  const chooser = useRef<HTMLInputElement>(null)
  const { user, reloadUser } = useAuth()
  async function importFile(file: File) {
    // Waits for the import to end, so that the user loaded next reflects what it changed. If
    // `awaitsProof` is already set, there is nothing new to learn and the reload is skipped.
    await actions.importFile(file)
    // New hosts may have to confirm their address before they can add more.
    if (!user?.awaitsProof) void reloadUser()
  }
  return (
    <>
      <Button variant="outline" disabled={isBusy} onClick={() => chooser.current?.click()}>
        <Upload aria-hidden />
        {t('Import CSV')}
      </Button>
      <input
        ref={chooser}
        hidden
        type="file"
        accept=".csv,text/csv"
        onChange={({ target }) => {
          // Undefined if no file was chosen. The file is taken out before the input is cleared
          // below, which empties its list but leaves this object usable.
          const file = target.files?.[0]
          if (file) void importFile(file)
          // The same file can then be chosen again.
          target.value = ''
        }}
      />
      <Button disabled={isBusy} onClick={() => actions.open({ kind: 'add' })}>
        <UserPlus aria-hidden />
        {t('Add registrant')}
      </Button>
    </>
  )
}

/** Search, files, and the filters that match somebody. */
export function PanelToolbar({ panel, list }: { panel: Panel; list: ListView }) {
  const t = useTranslation()
  const { registrants, questions, readOnly, actions } = panel
  // Notes are left out of the file for read-only viewers. An empty webinar id gives the name
  // "registrants-webinar.csv".
  const exportList = () =>
    saveCsv(
      registrantsCsv(list.matching, { withNotes: !readOnly, questions }),
      `registrants-${actions.runner.webinarId || 'webinar'}.csv`,
    )
  // Filters without a match are dropped, except the chosen one: if the last waitlisted person is
  // approved while that filter is on, it stays with a 0, so the user still sees why the list is
  // empty. With no registrants at all, even 'all' goes unless it is chosen.
  const filters = FILTERS.map(([key, label]) => ({
    key,
    label,
    count: key === 'all' ? registrants.length : registrants.filter((one) => filterOf(one) === key).length,
  })).filter(({ key, count }) => count > 0 || key === list.filter)
  return (
    <>
      <div className="flex flex-wrap gap-2 max-sm:*:grow">
        <SearchField
          className="mr-auto w-full sm:w-72"
          placeholder={t('Search name or email')}
          label={t('Search registrants')}
          value={list.search}
          onChange={list.setSearch}
        />
        <Button variant="outline" disabled={list.matching.length === 0} onClick={() => void exportList()}>
          <Download aria-hidden />
          {t('Export CSV')}
        </Button>
        {!readOnly && <AddButtons panel={panel} />}
      </div>
      <div role="group" aria-label={t('Filter by status')} className="-m-1 flex gap-1.5 overflow-x-auto p-1">
        {filters.map(({ key, label, count }) => (
          <Button
            key={key}
            size="sm"
            variant="ghost"
            aria-pressed={key === list.filter}
            className="rounded-full text-muted-foreground aria-pressed:bg-primary/15 aria-pressed:text-foreground"
            onClick={() => list.setFilter(key)}
          >
            {t(label)}
            <span
              className={cn(
                'rounded-full bg-muted px-1.5 text-xs tabular-nums',
                key === 'pending_approval' && 'font-semibold text-warning',
              )}
            >
              {count}
            </span>
          </Button>
        ))}
      </div>
    </>
  )
}
