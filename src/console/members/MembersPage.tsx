/*
 * Shows the client's members with their totals, a search, status filters, a CSV export and the
 * dialogs for adding and importing. useMembers supplies the query, the add callback and the row
 * actions, which the page passes down to the list and the dialogs. Inside the list the members are
 * first narrowed by the search, then by the chosen status, then cut into pages. Totals and export
 * work on the full list instead, so they do not move with the search.
 */
import { ArrowLeft, Download, Flag, Plus, Upload, UserCheck, Users } from 'lucide-react'
import { Suspense, useState } from 'react'
import { Link } from 'react-router'
import { utcDayOf } from '@protocol/utcDays'
import { describeFailure } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Pager, usePage } from '@/components/tables/listPages'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { SearchField } from '@/components/ui/SearchField'
import { AnalyticsStatCard, grouped } from '@/dashboard/webinars/analytics/figures'
import { saveCsv } from '@/lib/csv/writeCsv'
import { text, useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { ViewSwitch } from '../settings/ViewSwitch'
import { AddMemberDialog } from './AddMemberDialog'
import { membersCsv, searchMembers, withStatus } from './memberList'
import type { ClientMember } from './membersApi'
import { MembersTable } from './MembersTable'
import { type MemberActions, useMembers } from './useMembers'

/**
 * Loaded on demand, so the import code is not fetched until somebody opens that dialog. This needs
 * the Suspense boundary in MembersPage, which has no fallback and so shows nothing while the
 * module loads.
 */
const ImportMembersDialog = lazyPage(() => import('./ImportMembersDialog'))

const ROWS_PER_PAGE = 20
/**
 * The order here is the order of the choices on screen, and the first entry of each pair types the
 * filter state. The status 'removed' has no choice of its own, so such members turn up under 'all'
 * only.
 */
const FILTERS = [
  ['all', text('All')],
  ['active', text('Active{#many}')],
  ['flagged', text('Flagged{#many}')],
  ['suspended', text('Suspended{#many}')],
  ['waiting', text('No account yet')],
  ['paused', text('Paused')],
  ['disabled', text('Disabled{#many}')],
] as const
/** Shown only while somebody is in them. */
const RARE: readonly string[] = ['waiting', 'paused', 'disabled']

/**
 * Mounted once the members have been read, so it can treat them as present. The search and the
 * filter live here and outlast a change of the members.
 */
function MemberList({
  members,
  actions,
  onImport,
}: {
  members: readonly ClientMember[]
  actions: MemberActions
  onImport: () => void
}) {
  const t = useTranslation()
  const [search, setSearch] = useState('')
  const [filter, setFilter] = useState<(typeof FILTERS)[number][0]>('all')
  const found = searchMembers(members, search)
  // The string in the middle changes whenever the filter or the search does, which tells usePage
  // that it has a different list before it.
  const { rows, ...pager } = usePage(withStatus(found, filter), `${filter} ${search}`, ROWS_PER_PAGE)
  // Counts over all members, not over those found. With 4 flagged members of whom a search matches
  // 1, the card still counts 4 while the chip shows 1.
  const count = (status: string) => withStatus(members, status).length
  // Writes all members, whatever the search or the filter hides at the moment. The day in the file
  // name is the UTC day, which can differ from the local one around midnight.
  const exportMembersCsv = () => saveCsv(membersCsv(members), `members-${utcDayOf()}.csv`)
  // The number on a chip follows the search, so it tells how many rows choosing that status would
  // list.
  const chipOf = (status: typeof filter, label: string) => (
    <>
      {t(label)}
      <span className="text-muted-foreground tabular-nums">{grouped(withStatus(found, status).length)}</span>
    </>
  )
  // A rare status keeps its choice while it is the chosen one. If the last paused member is
  // reactivated with 'Paused' chosen, the count falls to 0, but the choice stays and the switch
  // still has its value to show. The empty state looks at all members, so a search without a match
  // gives an empty table and not the invitation to add somebody.
  return (
    <>
      <div className="grid grid-cols-2 gap-3 max-sm:*:first:col-span-2 sm:grid-cols-3">
        <AnalyticsStatCard icon={Users} label={t('Total Members')} value={members.length} />
        <AnalyticsStatCard icon={UserCheck} label={t('Active Members')} value={count('active')} />
        <AnalyticsStatCard
          icon={Flag}
          label={t('Flagged / Suspended')}
          value={count('flagged') + count('suspended')}
        />
      </div>
      <div className="flex flex-wrap gap-2">
        <SearchField
          className="mr-auto w-full sm:max-w-sm"
          label={t('Search')}
          placeholder={t('Search by name or email...')}
          value={search}
          onChange={setSearch}
        />
        <Button variant="outline" onClick={onImport}>
          <Upload aria-hidden />
          {t('Import CSV')}
        </Button>
        <Button variant="outline" disabled={members.length === 0} onClick={() => void exportMembersCsv()}>
          <Download aria-hidden />
          {t('Export CSV')}
        </Button>
      </div>
      <ViewSwitch
        label={t('Status')}
        value={filter}
        onChange={setFilter}
        choices={FILTERS.filter(
          ([status]) => !RARE.includes(status) || status === filter || count(status) > 0,
        ).map(([status, label]) => [status, chipOf(status, label)])}
      />
      {members.length > 0 ? (
        <MembersTable members={rows} actions={actions} />
      ) : (
        <Card>
          <EmptyState
            icon={Users}
            title={t('No members yet')}
            message={t('Each member gets an account and a room of their own. Add one, or import a list.')}
          />
        </Card>
      )}
      <Pager {...pager} />
    </>
  )
}

/** The accounts that the signed-in client looks after. */
export default function MembersPage() {
  const t = useTranslation()
  const { query, add, actions } = useMembers()
  // One value for both dialogs, so they cannot be open together. Each is mounted while chosen, and
  // so starts with fresh state when it is opened again.
  const [dialog, setDialog] = useState<'add' | 'import' | null>(null)
  const dialogProps = { add, readAgain: query.refetch, onClose: () => setDialog(null) }
  // The failure message and the list do not exclude each other: when a later read fails, the
  // members read before stay in view below the message. Adding waits for the first successful
  // read.
  return (
    <main className="mx-auto flex min-h-dvh w-full max-w-300 flex-col gap-4 px-4 py-8 sm:px-8 sm:py-12">
      <Button asChild variant="ghost" size="sm" className="-ml-3 self-start text-muted-foreground">
        <Link to="/Dashboard">
          <ArrowLeft aria-hidden />
          {t('Back to dashboard')}
        </Link>
      </Button>
      <header className="mb-2 flex flex-wrap items-end justify-between gap-3">
        <div>
          <p className="text-xs font-medium tracking-wide text-highlight uppercase">{t('Members')}</p>
          <h1 className="text-2xl font-semibold tracking-tight sm:text-3xl">{t('Member Management')}</h1>
        </div>
        <Button disabled={!query.data} onClick={() => setDialog('add')}>
          <Plus aria-hidden />
          {t('Add Member')}
        </Button>
      </header>
      {query.isError && (
        <ReadFailure
          message={describeFailure(t, query.error, t('Failed to load members.'))}
          onRetry={query.refetch}
        />
      )}
      {query.isPending && <LoaderScene variant="panel" label={t('Loading members...')} />}
      {query.data && (
        <MemberList members={query.data} actions={actions} onImport={() => setDialog('import')} />
      )}
      {dialog === 'add' && <AddMemberDialog {...dialogProps} />}
      <Suspense>{dialog === 'import' && <ImportMembersDialog {...dialogProps} />}</Suspense>
    </main>
  )
}
