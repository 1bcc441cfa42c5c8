/*
 * Lists an agency's members with counters, filter buttons and a row button that suspends or
 * activates an account. The list comes from the members query and, until that has data, from the
 * overview passed in. One action object serves all rows: the row button calls toggle, which asks
 * before suspending and then runs the action, and the answer replaces the cached list. The chosen
 * filter is local state and narrows the table rows only, not the figures in the cards.
 */
import { HardDrive, Mail, Plus, Upload, UserCheck, Users } from 'lucide-react'
import { useState } from 'react'
import { type AgencyMember, type AgencyMembers, FLAGGED_STORAGE_GB } from '@protocol/partners/agency'
import { type Action, useAction } from '@/components/actions/useAction'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { agencyApi } from '@/lib/api/resources/agencyApi'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { text, type Translate } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useAgencyCache, useAgencyQuery } from '../agencyQueries'
import type { AgencyPageProps } from '../agencyTabs'
import { formatAgencyDate } from '../records/agencyFormats'
import {
  AgencyAvatar,
  AgencyButton,
  AgencyMetricCard,
  AgencyMetrics,
  AgencyPageHeader,
  EmptyLine,
  QueryNotice,
  TwoLines,
} from '../shell/pageParts'

/**
 * Only these two states can be requested here; the other statuses are shown but not set from this
 * page.
 */
type Update = Action<[id: string, status: 'active' | 'suspended']>

/**
 * The keys double as the type of the filter state. With satisfies, the predicates are checked
 * against AgencyMember while the exact key names are kept, so a misspelt filter fails to compile.
 */
const FILTERS = {
  all: () => true,
  active: ({ status }) => status === 'active',
  invited: ({ status }) => status === 'invited',
  // Either sign is enough: the flag on the record, or usage at or above the limit. A member
  // exactly at FLAGGED_STORAGE_GB already matches without the flag.
  flagged: ({ storageFlagged, storageUsedGb }) => storageFlagged || storageUsedGb >= FLAGGED_STORAGE_GB,
  suspended: ({ status }) => status === 'suspended',
  paused: ({ status }) => status === 'paused',
  disabled: ({ status }) => status === 'disabled',
} satisfies Record<string, (member: AgencyMember) => boolean>

/** Filters that are offered only while they find somebody. */
const RARE: ReadonlySet<string> = new Set(['paused', 'disabled', 'invited'])

/**
 * Badge text and colour for each status. The status column reads an entry without a fallback, so a
 * new status needs one here. The labels pass through t only when a row is drawn, because no
 * translator exists at module level.
 */
const STATUSES = {
  active: { label: text('Active'), variant: 'success' },
  invited: { label: text('No account yet'), variant: 'secondary' },
  suspended: { label: text('Suspended'), variant: 'destructive' },
  paused: { label: text('Paused'), variant: 'warning' },
  disabled: { label: text('Disabled'), variant: 'destructive' },
} as const

/** A suspended member is signed out at once, so it is asked first. */
async function toggle(t: Translate, update: Update, { id, name, email, status }: AgencyMember) {
  // Whatever is not suspended gets suspended, so an invited member goes that way as well as an
  // active one.
  const isSuspending = status !== 'suspended'
  // Only the title has a placeholder and is translated here; a member without a name is asked
  // about by email.
  const question = {
    title: t('Suspend {name}?', { name: name || email }),
    description:
      status === 'invited'
        ? text('They cannot accept their account until you activate them again.')
        : text(
            'They will be signed out and cannot sign in. Their meetings end and none begins, unless colleagues run it.',
          ),
    confirmLabel: text('Suspend'),
    cancelLabel: text('Cancel'),
    icon: 'shield',
  } as const
  // Activating skips the dialog through the short circuit. A declined question returns before the
  // action runs, so nothing is sent.
  if (isSuspending && !(await confirmDialog(question))) return
  await update.run(id, isSuspending ? 'suspended' : 'active')
}

/**
 * The owner and members who are paused or disabled get no status button, only the mail link. The
 * busy flag belongs to the shared action, so one running change disables the button in all rows.
 * The address is percent-encoded for the link, which turns a plus sign into %2B, and then the
 * first %40 is turned back into @.
 */
const rowActions = (t: Translate, update: Update, member: AgencyMember) => (
  <span className="flex items-center justify-end gap-2">
    {!['paused', 'disabled'].includes(member.status) && !member.isOwner && (
      <AgencyButton size="sm" disabled={update.isBusy} onClick={() => void toggle(t, update, member)}>
        {member.status === 'suspended' ? t('Activate') : t('Suspend')}
      </AgencyButton>
    )}
    <Button asChild variant="ghost" size="icon">
      <a
        href={`mailto:${encodeURIComponent(member.email).replace('%40', '@')}`}
        aria-label={t('Email member')}
        title={t('Email member')}
      >
        <Mail aria-hidden />
      </a>
    </Button>
  </span>
)

const columnsOf = (t: Translate, update: Update): DataTableColumn<AgencyMember>[] => [
  {
    key: 'member',
    label: t('Member'),
    kind: 'primary',
    // A member without a name shows the email on both lines, and the avatar is given it too.
    render: ({ name, email, initials }) => (
      <span className="flex items-center gap-3">
        <AgencyAvatar name={name || email} initials={initials} />
        <TwoLines first={name || email} second={email} />
      </span>
    ),
  },
  {
    key: 'status',
    label: t('Status'),
    render: ({ status }) => <Badge variant={STATUSES[status].variant}>{t(STATUSES[status].label)}</Badge>,
  },
  {
    key: 'active',
    label: t('Last Active'),
    render: ({ lastActiveAt }) => (lastActiveAt ? formatAgencyDate(lastActiveAt) : '—'),
  },
  { key: 'actions', label: t('Actions'), kind: 'actions', render: (member) => rowActions(t, update, member) },
]

/**
 * Draws the page from one members source at a time and hands the same action to the table, so that
 * a change made in a row shows its error above the cards.
 */
export default function AgencyMembersPage({ overview, onTabChange }: AgencyPageProps) {
  const t = useRoomTranslation()
  const cache = useAgencyCache()
  const query = useAgencyQuery('members')
  const [filter, setFilter] = useState<keyof typeof FILTERS>('all')
  // If the request rejects, neither cache step below it runs and the old list stays on screen.
  const update: Update = useAction(
    async (id, status) => {
      // The answer is the whole members record, not the one changed member, so it can replace the
      // cached entry directly.
      cache.set('members', await agencyApi.updateMember<AgencyMembers>(id, { status }))
      // These cached entries are refreshed too, but not awaited, so the action ends without
      // waiting for them.
      void cache.refresh('overview', 'usage', 'communications', 'activity-log')
    },
    { showsErrorInPlace: true, failed: t('This member could not be changed.') },
  )

  // The source is chosen as a whole: once the query has data, a missing list or missing counts
  // become empty here and are not filled from the overview.
  const { members = [], counts = {} }: Pick<typeof overview, 'members' | 'counts'> = query.data ?? overview
  const countOf = (key: typeof filter) => members.filter(FILTERS[key]).length
  // Delivered counts win, even a 0; counting the list is the fallback for an undefined value. This
  // must stay below countOf, which the defaults call.
  const {
    activeMembers = countOf('active'),
    suspendedMembers = countOf('suspended'),
    storageFlagged = 0,
  } = counts
  // The order here is the order of the buttons. The const assertion keeps the keys as literal
  // filter names, so they can index FILTERS and be passed to setFilter.
  const filters = [
    ['all', t('All Members ({count})', { count: members.length })],
    ['active', t('Active ({activeMembers})', { activeMembers })],
    ['flagged', t('Flagged ({count})', { count: storageFlagged })],
    ['suspended', t('Suspended ({suspendedMembers})', { suspendedMembers })],
    ['paused', t('Paused ({count})', { count: countOf('paused') })],
    ['disabled', t('Disabled ({count})', { count: countOf('disabled') })],
    ['invited', t('No account yet ({count})', { count: countOf('invited') })],
  ] as const
  // A rare filter stays while it is selected, even at zero. If the only invited member is
  // suspended under that filter, its button remains pressed over the empty list and goes once
  // another filter is picked.
  const offered = filters.filter(([key]) => !RARE.has(key) || key === filter || countOf(key) > 0)
  const rows = members.filter(FILTERS[filter])
  // Both header buttons lead to the same tab, since adding one member and adding many start there.
  const onboard = () => onTabChange('bulk-onboard')
  return (
    <>
      <AgencyPageHeader
        eyebrow={t('Members')}
        title={t('Member Management')}
        subtitle={t('The accounts that run under your brand.')}
        actions={
          <>
            <AgencyButton icon={Upload} onClick={onboard}>
              {t('Bulk Onboard')}
            </AgencyButton>
            <AgencyButton icon={Plus} variant="default" onClick={onboard}>
              {t('Add Member')}
            </AgencyButton>
          </>
        }
      />
      <QueryNotice
        query={query}
        loading={{
          title: t('Loading members'),
          message: t('The accounts that run under your brand.'),
        }}
        failed={{ title: t('Members unavailable'), message: t('Could not load agency members.') }}
      />
      {update.error && <Alert>{update.error}</Alert>}
      <AgencyMetrics>
        <AgencyMetricCard label={t('Total Members')} value={members.length} tone="purple" icon={Users} />
        <AgencyMetricCard label={t('Active Members')} value={activeMembers} tone="green" icon={UserCheck} />
        <AgencyMetricCard label={t('Storage Flagged')} value={storageFlagged} tone="red" icon={HardDrive} />
      </AgencyMetrics>
      <div className="flex flex-wrap gap-2">
        {offered.map(([key, label]) => (
          <AgencyButton
            key={key}
            size="sm"
            className="rounded-full aria-pressed:border-primary aria-pressed:bg-primary/15"
            aria-pressed={key === filter}
            onClick={() => setFilter(key)}
          >
            {label}
          </AgencyButton>
        ))}
      </div>
      {rows.length > 0 ? (
        <DataTable label={t('Members')} columns={columnsOf(t, update)} rows={rows} rowKey={({ id }) => id} />
      ) : (
        <EmptyLine>{t('No members found.')}</EmptyLine>
      )}
    </>
  )
}
