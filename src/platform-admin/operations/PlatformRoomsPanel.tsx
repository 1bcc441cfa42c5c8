/*
 * Lists rooms with their owners in a paged table that staff can search, sort and resize. Search
 * text, sort field and page size are state of the panel. The first two go into the list's key and
 * the request, while the page size reaches the list through its own setting. The reply's total
 * feeds the heading, and the rows feed the table. The filters stand outside the list, so they stay
 * usable while it loads, fails or is empty.
 */
import { DoorOpen } from 'lucide-react'
import { useState } from 'react'
import type { PlatformRoom } from '@protocol/staffOperations'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { SearchField } from '@/components/ui/SearchField'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { ROOM_TYPE_LABELS, roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { platformAdminApi } from '../client'
import { AdminSelect } from '../kit/controls'
import { formatAdminDateTime, formatAdminNumber } from '../kit/formats'
import { AdminPageHeader } from '../kit/headers'
import { AdminList, AdminPager, TwoLines } from '../kit/lists'
import { usePagedList } from '../kit/paging'

/**
 * Pairs of the value sent to the API as sortBy and the label shown for it. The labels are
 * constants here and go through t when the options are built. The sort state starts on one of
 * these values, so renaming that one means changing both places.
 */
const SORTS = [
  ['roomName', text('Room name')],
  ['roomType', text('Room type')],
  ['createdAt', text('Created date')],
  ['roomPermalink', text('Permalink')],
] as const

/**
 * Kept as strings because they serve as the select's values. They become a number just where the
 * list is set up.
 */
const PAGE_SIZES = ['50', '100', '200']

const columnsOf = (t: Translate): DataTableColumn<PlatformRoom>[] => [
  {
    key: 'name',
    label: t('Room Name'),
    kind: 'primary',
    className: '@min-[44rem]:min-w-56',
    // The id stands under the name, which keeps unnamed rooms and rooms of the same name apart.
    render: ({ roomName, roomId }) => <TwoLines isTitle first={roomName || t('Unnamed')} second={roomId} />,
  },
  {
    key: 'type',
    label: t('Type'),
    // The stored type is checked first, so a room without one shows a dash and not whatever type
    // roomTypeOfRecord would work out for it. When there is a type, the whole record is passed on,
    // and the result selects the label.
    render: (room) => (
      <Badge variant="secondary">{room.roomType ? t(ROOM_TYPE_LABELS[roomTypeOfRecord(room)]) : '—'}</Badge>
    ),
  },
  { key: 'owner', label: t('Owner'), render: ({ ownerName }) => ownerName || t('Unknown') },
  {
    key: 'email',
    label: t('Owner Email'),
    // Long addresses are cut to fit, with the full one in the tooltip. An empty email shows a
    // dash.
    render: ({ ownerEmail }) => (
      <p title={ownerEmail} className="max-w-48 truncate @min-[44rem]:@max-6xl:max-w-36">
        {ownerEmail || '—'}
      </p>
    ),
  },
  {
    key: 'permalink',
    label: t('Permalink'),
    render: ({ roomPermalink }) => <span className="font-mono text-xs">{roomPermalink || '—'}</span>,
  },
  {
    key: 'created',
    label: t('Created'),
    className: 'text-right @min-[44rem]:min-w-29 @min-[44rem]:text-xs',
    render: ({ createdAt }) => (
      <span className="text-xs text-muted-foreground">{formatAdminDateTime(createdAt)}</span>
    ),
  },
]

/**
 * Builds the heading's count from four whole sentences and not from joined pieces, so that a
 * translation can order its words freely. A total of 1 with the search "daily" gives: 1 room
 * matching "daily". A total of 0 without a search gives: 0 rooms. The panel calls it once data is
 * there, so loading is not announced as zero rooms.
 */
function describeCount(t: Translate, total: number, search: string): string {
  const count = formatAdminNumber(total)
  if (!search) return total === 1 ? t('1 room') : t('{count} rooms', { count })
  return total === 1
    ? t('1 room matching "{search}"', { search })
    : t('{count} rooms matching "{search}"', { count, search })
}

/** Every room with a link of its own and its owner, for tracking down lost or doubled links. */
export default function PlatformRoomsPanel() {
  const t = useTranslation()
  const [search, setSearch] = useState('')
  const [sortBy, setSortBy] = useState('roomName')
  // A string, to match the options of the select. It has to start on one of the listed sizes.
  const [pageSize, setPageSize] = useState('50')
  // Search and sort field are in the key because each combination is a different list. Leaving one
  // out would let rows fetched for another combination appear under this one.
  const list = usePagedList({
    key: ['platform-admin', 'rooms', { search, sortBy }],
    size: Number(pageSize),
    // The signal is passed on so that a request no longer wanted can be abandoned. The order is
    // fixed to ascending, so sorting by created date asks for the oldest rooms first.
    load: (page, signal) => platformAdminApi.rooms({ search, sortBy, sortOrder: 'asc', ...page }, signal),
  })
  const rooms = list.query.data?.rooms ?? []
  return (
    <>
      <AdminPageHeader
        title={t('Rooms')}
        subtitle={list.query.data && describeCount(t, list.total, search)}
      />
      <p className="text-sm text-pretty text-muted-foreground">
        {t(
          'All persistent rooms across the platform with owner name and email. Filter by room name or owner email to troubleshoot lost or duplicated room links.',
        )}
      </p>
      <div className="flex flex-wrap gap-2">
        <SearchField
          className="flex-1 basis-72"
          label={t('Search rooms')}
          placeholder={t('Search by room name or owner email (use @ for email)')}
          value={search}
          onChange={setSearch}
        />
        <AdminSelect
          className="w-full sm:w-44"
          aria-label={t('Sort rooms')}
          value={sortBy}
          onChange={setSortBy}
          options={SORTS.map(([key, label]) => [key, t(label)])}
        />
      </div>
      <AdminList
        query={list.query}
        isEmpty={rooms.length === 0}
        emptyIcon={DoorOpen}
        words={{
          loading: t('Loading rooms'),
          failed: t('Rooms failed to load.'),
          empty: t('No rooms found'),
        }}
      >
        <DataTable label={t('Rooms')} columns={columnsOf(t)} rows={rooms} rowKey={({ id }) => id} />
      </AdminList>
      <AdminPager list={list}>
        <AdminSelect
          aria-label={t('Rows per page')}
          value={pageSize}
          onChange={setPageSize}
          options={PAGE_SIZES.map((count) => [count, t('{count} / page', { count })])}
        />
      </AdminPager>
    </>
  )
}
