/*
 * Draws the affiliates list for staff: program totals, a search box and type filter, a table, and
 * a pager. Search text and type go into the query key and to the API, while the sort is applied in
 * the browser to the rows already loaded. State lives in AffiliatesTable and reaches the cells as
 * callbacks through columnsOf, so a click in a cell comes back up as an id. The totals and the
 * table keep their queries under the same key prefix, so a change made through useAffiliateChange
 * or the type form refreshes both.
 */
import { useQuery } from '@tanstack/react-query'
import { Pencil, Users } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import type { AffiliateRecord } from '@protocol/partners/affiliateAdmin'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { DataTable, type DataTableColumn, type SortDirection } from '@/components/tables/DataTable'
import { SearchField } from '@/components/ui/SearchField'
import { Switch } from '@/components/ui/Switch'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatDay } from '@/lib/time/formats'
import { AdminStatCard } from '../../kit/cards'
import { AdminSelect } from '../../kit/controls'
import { formatAdminNumber } from '../../kit/formats'
import { AdminList, AdminPager } from '../../kit/lists'
import { usePagedList, useSettledSearch } from '../../kit/paging'
import { AFFILIATE_KEYS, affiliatesApi } from '../affiliatesApi'
import { MessageLine } from '../panelParts'
import { useAffiliateChange } from '../useAffiliateChange'
import {
  AFFILIATE_TABLE_COLUMNS,
  AFFILIATE_TYPE_OPTIONS,
  type AffiliateColumnKey,
  commissionOf,
  affiliateDisplayName,
  levelOf,
  sortAffiliates,
  typeLabelOf,
} from './affiliateColumns'
import { TypeChangeForm } from './TypeChangeForm'

const AFFILIATES_PAGE_SIZE = 50
const IN_CELL_BUTTON =
  'focus-ring inline-flex items-center gap-1.5 rounded-sm text-left pointer-coarse:min-h-11'

/** What a row offers; a missing action is not possible now. */
interface RowActions {
  /**
   * Without it the name is drawn as plain text instead of a button.
   */
  open?: (id: string) => void
  changeType: (id: string) => void
  /**
   * Left out while a toggle is running, which disables the switch in each row until the request
   * and the reload after it have ended.
   */
  setActive?: (id: string, isActive: boolean) => void
}

/**
 * Joins the column list of affiliateColumns, which sets order, labels and sort values, with the
 * cell renderers below. It is called on each render, because the callbacks and the language can
 * change.
 */
function columnsOf(
  t: Translate,
  { open, changeType, setActive }: RowActions,
): DataTableColumn<AffiliateRecord>[] {
  // The Record type ties the renderers to the column keys: a column added to
  // AFFILIATE_TABLE_COLUMNS without a renderer here does not compile.
  const cells: Record<AffiliateColumnKey, (row: AffiliateRecord) => ReactNode> = {
    name: (row) =>
      open ? (
        <button
          type="button"
          className={`${IN_CELL_BUTTON} font-medium text-highlight hover:underline`}
          onClick={() => open(row._id)}
        >
          {affiliateDisplayName(row)}
        </button>
      ) : (
        <span className="font-medium">{affiliateDisplayName(row)}</span>
      ),
    // The cell cuts long addresses short, so the title carries the full text. A record without a
    // user gives an empty cell, and the column sorts it as an empty string.
    email: ({ userId }) => (
      <p title={userId?.email} className="max-w-44 truncate text-muted-foreground @min-[44rem]:max-w-32">
        {userId?.email}
      </p>
    ),
    type: (row) => (
      <button
        type="button"
        title={t('Change type')}
        className={IN_CELL_BUTTON}
        onClick={() => changeType(row._id)}
      >
        {t(typeLabelOf(row))}
        <Pencil aria-label={t('Change type')} className="size-3 text-muted-foreground" />
      </button>
    ),
    level: (row) => <span className="text-muted-foreground capitalize">{levelOf(row)}</span>,
    slug: ({ shareSlug }) => (
      <p title={shareSlug} className="max-w-32 truncate font-mono text-xs @min-[44rem]:max-w-24">
        {shareSlug}
      </p>
    ),
    balance: (row) => formatCentsAsUsd(row.pendingBalanceCents),
    conversions: (row) => formatAdminNumber(row.conversionCount),
    // The switch shows the loaded row, not the click, so it moves once the reloaded list arrives
    // and stays put when the request fails. A missing isActive counts as off, the same test that
    // the column's sort value uses.
    status: (row) => (
      <Switch
        aria-label={`${t('Active')}: ${affiliateDisplayName(row)}`}
        checked={row.isActive === true}
        disabled={!setActive}
        onCheckedChange={(isActive) => setActive?.(row._id, isActive)}
      />
    ),
    commission: commissionOf,
    // A record without a date shows N/A and sorts as 0, so the initial order, newest first, puts
    // it at the end of its page.
    createdAt: ({ createdAt }) => (
      <span className="text-muted-foreground">{createdAt ? formatDay(createdAt) : 'N/A'}</span>
    ),
  }
  return AFFILIATE_TABLE_COLUMNS.map(({ key, label }) => ({
    key,
    label: t(label),
    sortable: true,
    kind: key === 'name' ? 'primary' : undefined,
    className: cn(
      'tabular-nums @min-[44rem]:pr-0 @min-[44rem]:pl-2.5 @min-[44rem]:whitespace-normal @min-[44rem]:last:pr-2.5 @min-[68rem]:whitespace-nowrap',
      key === 'name' ? '@min-[44rem]:min-w-20' : '@min-[44rem]:min-w-0',
    ),
    render: cells[key],
  }))
}

function ProgramFigures() {
  const t = useTranslation()
  // The empty default lets the cards draw before the figures arrive or when they fail to load;
  // each figure is then undefined and left to the formatters.
  const { data: stats = {} } = useQuery({
    queryKey: [...AFFILIATE_KEYS.lists, 'stats'],
    queryFn: affiliatesApi.getAffiliateStats,
  })
  // An undefined amount goes through the number formatter, so it looks like the unknown counts
  // beside it. Zero cents is a real amount and is still written as money.
  const amount = (cents?: number) =>
    cents === undefined ? formatAdminNumber(cents) : formatCentsAsUsd(cents)
  return (
    <div className="grid grid-cols-2 gap-4 @2xl:grid-cols-4">
      <AdminStatCard
        label={t('Active affiliates')}
        value={`${formatAdminNumber(stats.active)} / ${formatAdminNumber(stats.total)}`}
      />
      <AdminStatCard label={t('Conversions')} value={formatAdminNumber(stats.conversions)} />
      <AdminStatCard label={t('Commission owed')} value={amount(stats.pendingCents)} />
      <AdminStatCard label={t('Commission paid')} value={amount(stats.paidCents)} />
    </div>
  )
}

/** Every affiliate. Without `onSelectAffiliate` no detail opens. */
export function AffiliatesTable({ onSelectAffiliate }: { onSelectAffiliate?: (id: string) => void }) {
  const t = useTranslation()
  const [typed, setTyped] = useState('')
  // The field shows `typed` at once, while the query uses the settled text, so the two can differ
  // for a moment.
  const search = useSettledSearch(typed)
  const [type, setType] = useState('')
  // Kept out of the query key on purpose of reuse: a new sort reorders the loaded rows without
  // another request. Newest first is the starting order.
  const [sort, setSort] = useState({ key: 'createdAt', direction: 'desc' as SortDirection })
  // The id of the row whose type form is open, or an empty string for none. A single id means that
  // opening one form closes another.
  const [changingId, setChangingId] = useState('')
  // One action serves all rows, so its busy state and its error belong to the whole table; the
  // error appears above the list, not in the row.
  const toggle = useAffiliateChange(affiliatesApi.toggleAffiliateActive)
  // Search and type are part of the key, so each combination has its own cached result and an
  // answer to an earlier filter cannot show up under the current one.
  const list = usePagedList({
    key: [...AFFILIATE_KEYS.lists, 'table', search, type],
    size: AFFILIATES_PAGE_SIZE,
    load: (page, signal) => affiliatesApi.listAffiliates({ search, type_filter: type, ...page }, signal),
  })
  // Sorting makes a new array and leaves the cached one as it was. It covers the loaded page, so
  // the top row is the highest of that page, not of all affiliates.
  const rows = sortAffiliates(list.query.data?.data ?? [], sort.key, sort.direction)
  const columns = columnsOf(t, {
    open: onSelectAffiliate,
    // A second click on the same row closes its form. With "a" open, clicking "a" gives an empty
    // string, and clicking "b" gives "b".
    changeType: (id) => setChangingId(id === changingId ? '' : id),
    setActive: toggle.isBusy ? undefined : toggle.run,
  })
  // An explicit direction wins. Otherwise a new column starts ascending and a repeated one flips:
  // from createdAt descending, choosing createdAt gives ascending, then descending again, and
  // choosing name gives name ascending.
  const sortBy = (key: string, direction?: SortDirection) =>
    setSort({ key, direction: direction ?? (key === sort.key && sort.direction === 'asc' ? 'desc' : 'asc') })

  return (
    <>
      <ProgramFigures />
      <div className="flex flex-wrap gap-2">
        <SearchField
          className="flex-1 basis-64"
          placeholder={t('Search affiliates')}
          value={typed}
          onChange={setTyped}
        />
        <AdminSelect
          className="w-full sm:w-44"
          aria-label={t('Filter by type')}
          value={type}
          onChange={setType}
          options={[
            ['', t('All types')],
            ...[...AFFILIATE_TYPE_OPTIONS].map(([key, label]) => [key, t(label)] as const),
          ]}
        />
      </div>
      <MessageLine message={toggle.error} />
      <AdminList
        query={list.query}
        isEmpty={rows.length === 0}
        emptyIcon={Users}
        words={{
          loading: t('Loading affiliates'),
          failed: t('Affiliates could not load'),
          empty: t('No affiliates found'),
        }}
      >
        <DataTable
          label={t('Affiliates')}
          columns={columns}
          rows={rows}
          rowKey={({ _id }) => _id}
          sort={{ ...sort, onChange: sortBy }}
          detailsOf={(row) =>
            row._id === changingId && (
              <TypeChangeForm
                affiliate={row}
                // When a change is through, the form of another affiliate may be open.
                onClose={() => setChangingId((id) => (id === row._id ? '' : id))}
              />
            )
          }
        />
      </AdminList>
      <AdminPager list={list} />
    </>
  )
}
