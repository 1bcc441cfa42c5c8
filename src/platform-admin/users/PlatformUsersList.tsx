/*
 * Shows the accounts of the platform as a table that can be searched, filtered, sorted and paged.
 * One object, `wanted`, holds all the search settings: the controls replace it, and it goes both
 * into the query key and into the request, so any change of it asks for another list. Clicking a
 * row passes the user's id to the parent, which decides what to show next. The page size is
 * separate state, handed to the paging hook beside the key.
 */
import { useQuery } from '@tanstack/react-query'
import { Users } from 'lucide-react'
import { useState } from 'react'
import type { PlatformAdminUserRow, UserFilter, UserSort } from '@protocol/staff'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { SearchField } from '@/components/ui/SearchField'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../client'
import { type AdminOption, AdminSelect } from '../kit/controls'
import { formatAdminDateTime, formatAdminNumber, platformRoleLabel } from '../kit/formats'
import { AdminPageHeader } from '../kit/headers'
import { AdminList, AdminPager } from '../kit/lists'
import { usePagedList } from '../kit/paging'
import { CreateUserDialog } from './CreateUserDialog'
import { TagChips, UserStatusBadge } from './userMarks'
import { USER_TAGS_KEY, USERS_KEY } from './userQueries'

/**
 * The first size is the one the list starts with.
 */
const PAGE_SIZES = [50, 100, 200] as const
/**
 * Applies to the table alone. Of five tags a row shows the first three, with no hint here that
 * there are more; the user's own page shows them all.
 */
const MAX_TAGS_SHOWN = 3

/**
 * The labels stand here as constants, outside any component, and go through `t` when the options
 * are drawn, so that they follow the language of the reader.
 */
const USER_LIST_FILTERS: readonly AdminOption<UserFilter>[] = [
  ['all', text('All users')],
  ['active', text('Active this week')],
  ['paused', text('Paused')],
  ['disabled', text('Disabled{#many}')],
  ['staff', text('Staff')],
  ['partners', text('Partners')],
]

/**
 * The `Record` type makes the compiler demand a note for each filter. The list of options above
 * has no such check, so a new filter must be added there by hand or staff cannot choose it.
 */
const USER_FILTER_NOTES: Record<UserFilter, string> = {
  all: text('Showing accounts.'),
  active: text('Showing accounts that were used in the last seven days.'),
  paused: text('Showing accounts that staff have paused.'),
  disabled: text('Showing accounts that staff have disabled.'),
  staff: text('Showing accounts with a staff role.'),
  partners: text(
    'Showing accounts with a partner profile, such as clinics. The tab “Partners” has the white-label ones.',
  ),
}

/**
 * The order here is that of the menu only. The sort the list starts with is set in the state of
 * `PlatformUsersList`.
 */
const SORTS: readonly AdminOption<UserSort>[] = [
  ['created_at', text('Newest')],
  ['last_active', text('Last active')],
  ['email', text('Email')],
  ['full_name', text('Name')],
  ['status', text('User status')],
]

/**
 * These run from A to Z; a sort that is missing here runs downwards. A new sort by text therefore
 * belongs in this list too, or it starts at Z.
 */
const ALPHABETICAL_SORTS: readonly UserSort[] = ['email', 'full_name']

/**
 * Spread as it is into the request and used whole in the query key, so a field added here reaches
 * both without further work. Its names must be those the request expects.
 */
interface UserSearch {
  search: string
  filter: UserFilter
  tag: string
  sortBy: UserSort
}

/**
 * Keeps none of the settings itself. Each control reports a full copy of `value` with its own
 * field replaced, so changing the sort leaves the search text, filter and tag as they were.
 */
function SearchControls({ value, onChange }: { value: UserSearch; onChange: (value: UserSearch) => void }) {
  const t = useTranslation()
  // A failure here does not stop the search: the tag menu then holds a single entry that says the
  // tags are unavailable, and the other controls work on. While the tags load, that single entry
  // reads “All tags”.
  const tags = useQuery({ queryKey: USER_TAGS_KEY, queryFn: platformAdminApi.userTags })
  return (
    <div className="grid grid-cols-2 gap-2 @3xl:grid-cols-[minmax(0,1fr)_repeat(3,12rem)]">
      <SearchField
        className="@max-3xl:col-span-2"
        placeholder={t('Search users')}
        value={value.search}
        onChange={(search) => onChange({ ...value, search })}
      />
      <AdminSelect
        className="@max-3xl:col-span-2"
        aria-label={t('User filter')}
        value={value.filter}
        onChange={(filter) => onChange({ ...value, filter })}
        options={USER_LIST_FILTERS.map(([filter, label]) => [filter, t(label)])}
      />
      <AdminSelect
        aria-label={t('Tag filter')}
        value={value.tag}
        onChange={(tag) => onChange({ ...value, tag })}
        options={[
          ['', tags.isError ? t('Tags unavailable') : t('All tags')],
          ...(tags.data ?? []).map((tag) => [tag, tag] as const),
        ]}
      />
      <AdminSelect
        aria-label={t('Sort users')}
        value={value.sortBy}
        onChange={(sortBy) => onChange({ ...value, sortBy })}
        options={SORTS.map(([sort, label]) => [sort, t(label)])}
      />
    </div>
  )
}

/**
 * Takes `t` and `open` as arguments because it is a plain function, not a component with hooks of
 * its own. The button in the first column stretches over its row only because the table's wrapper
 * makes each `tr` `relative`; without that, the button's cover would be laid out against some
 * element further out and could catch clicks meant for others.
 */
const columnsOf = (t: Translate, open: (userId: string) => void): DataTableColumn<PlatformAdminUserRow>[] => [
  {
    key: 'user',
    label: t('User'),
    kind: 'primary',
    // The button's `after` covers the row, so that the whole row opens the user.
    render: ({ id, name, email }) => (
      <button
        type="button"
        aria-label={t('Open {value} details', { value: name || email || t('user') })}
        className="text-left outline-none after:absolute after:inset-0 after:rounded-lg after:-outline-offset-2 after:outline-ring focus-visible:after:outline-2"
        onClick={() => open(id)}
      >
        <span className="block font-semibold">{name || t('Unnamed')}</span>
        <span className="block text-xs text-muted-foreground">{email}</span>
      </button>
    ),
  },
  { key: 'status', label: t('User status'), render: (user) => <UserStatusBadge user={user} /> },
  {
    key: 'role',
    label: t('Role'),
    className: 'whitespace-nowrap',
    render: ({ adminRole }) => t(platformRoleLabel(adminRole)),
  },
  { key: 'tags', label: t('Tags'), render: ({ tags }) => <TagChips tags={tags.slice(0, MAX_TAGS_SHOWN)} /> },
  {
    key: 'lastActive',
    label: t('Last Active'),
    className: 'text-right whitespace-nowrap tabular-nums',
    render: ({ lastLogin }) => (
      <span className="text-muted-foreground">{formatAdminDateTime(lastLogin)}</span>
    ),
  },
]

/**
 * `canWrite` decides here only whether the button for a new account appears; the list itself reads
 * the same without it.
 */
interface PlatformUsersListProps {
  canWrite: boolean
  onSelectUser: (userId: string) => void
}

/** Every real account of the platform. */
export function PlatformUsersList({ canWrite, onSelectUser }: PlatformUsersListProps) {
  const t = useTranslation()
  const [wanted, setWanted] = useState<UserSearch>({
    search: '',
    filter: 'all',
    tag: '',
    sortBy: 'created_at',
  })
  // The menu works with strings and the request with numbers, so 100 is shown as '100' and turned
  // back by `Number` when chosen.
  const [size, setSize] = useState<number>(PAGE_SIZES[0])
  // 'email' gives 'asc', from A to Z; 'last_active' gives 'desc', the latest first.
  const sortOrder = ALPHABETICAL_SORTS.includes(wanted.sortBy) ? 'asc' : 'desc'
  // `sortOrder` can stay out of the key, since it follows from `wanted.sortBy`: two lists can
  // never differ in it alone. If staff could choose the direction, it would have to join the key,
  // or both directions would share one cached list.
  const list = usePagedList({
    key: [...USERS_KEY, wanted],
    size,
    // `page` is spread last, so its fields win over any of the same name.
    load: (page) => platformAdminApi.users({ ...wanted, sortOrder, ...page }),
  })
  // Also empty before the first answer and after a failed one, which is why `AdminList` gets the
  // query as well as `isEmpty`.
  const users = list.query.data?.users ?? []
  // Text for display only. The choice between one account and several compares the number in
  // `list.total`.
  const count = formatAdminNumber(list.query.data?.total)
  // The sentence about left-out fixtures disappears when the tag is 'qa' in any spelling, such as
  // 'QA', since the list is then a search for just those.
  return (
    <>
      <AdminPageHeader
        title={t('Users')}
        subtitle={list.total === 1 ? t('1 matching account') : t('{count} matching accounts', { count })}
        actions={canWrite && <CreateUserDialog />}
      />
      <SearchControls value={wanted} onChange={setWanted} />
      <p className="-my-1 text-xs text-muted-foreground">
        {t(USER_FILTER_NOTES[wanted.filter])}{' '}
        {wanted.tag.toLowerCase() !== 'qa' && t('Load-test and QA fixtures are excluded.')}
      </p>
      <AdminList
        query={list.query}
        isEmpty={users.length === 0}
        emptyIcon={Users}
        words={{
          loading: t('Loading users'),
          failed: t('Users failed to load.'),
          empty: t('No users found'),
        }}
      >
        <div className="[&_tr]:relative">
          <DataTable
            label={t('Users')}
            columns={columnsOf(t, onSelectUser)}
            rows={users}
            rowKey={({ id }) => id}
          />
        </div>
      </AdminList>
      <AdminPager list={list}>
        <AdminSelect
          className="text-foreground"
          aria-label={t('Rows per page')}
          value={String(size)}
          onChange={(chosen) => setSize(Number(chosen))}
          options={PAGE_SIZES.map((rows) => [String(rows), t('{count} / page', { count: rows })])}
        />
      </AdminPager>
    </>
  )
}
