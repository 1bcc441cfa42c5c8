/*
 * Lists what staff have done as a paged table that can be narrowed to one kind of action. The
 * chosen action is the one piece of state held here: it goes into the list's key and into the
 * request, so a new choice asks for a different list. One label table feeds both the filter's
 * options and the badges in the action column, so an entry added there appears in both. Heading,
 * table and pager read the same list object, which keeps their count, rows and loading state in
 * step.
 */
import { ScrollText } from 'lucide-react'
import { useState } from 'react'
import type { AuditAction, AuditLogEntry } from '@protocol/staff'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge } from '@/components/ui/Badge'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../client'
import { AdminSelect } from '../kit/controls'
import { formatAdminDateTime, formatAdminNumber } from '../kit/formats'
import { AdminPageHeader } from '../kit/headers'
import { AdminList, AdminPager } from '../kit/lists'
import { usePagedList } from '../kit/paging'

const PAGE_SIZE = 50

/** In the order of the filter. */
const ACTION_LABELS: Record<'all' | AuditAction, string> = {
  all: text('All actions'),
  'platform.user.create': text('Create user'),
  'platform.user.note.create': text('Note added'),
  'platform.user.note.delete': text('Note deleted'),
  'platform.user.profile.update': text('Profile updates'),
  'platform.user.access.update': text('Access updates'),
  'platform.user.password.reset': text('Password resets'),
  'platform.user.force_logout': text('Force logouts'),
  'platform.user.impersonate.start': text('Impersonation started'),
  'platform.user.impersonate.end': text('Impersonation ended'),
  'platform.user.delete': text('Account deleted'),
  'platform.user.mfa.clear': text('2FA cleared'),
  'platform.user.mfa.recover': text('New phone approved'),
  'platform.user.mfa.dismiss': text('2FA request dismissed'),
  'platform.recording.share': text('View-only link'),
  'platform.ticket.update': text('Ticket updates'),
  'platform.announcement.create': text('Announcement created'),
  'platform.announcement.update': text('Announcement saved'),
  'platform.announcement.delete': text('Announcement deleted'),
  'platform.affiliate.update': text('Affiliate updates'),
  'platform.affiliate.clawback': text('Clawback'),
  'platform.affiliate.assign': text('Referrer assigned'),
  'platform.payout.review': text('Payout review'),
  'platform.payout.complete': text('Payout completed'),
  'platform.rewards.withdrawal.approve': text('Withdrawal approved'),
  'platform.rewards.withdrawal.reject': text('Withdrawal rejected'),
  'platform.rewards.adjust': text('Rewards adjusted'),
  'platform.rewards.price.sync': text('Reward price synced'),
  'platform.alert.update': text('Alert updates'),
}

/** An action without a row is shown by its key. */
const AUDIT_ACTION_LABELS = new Map<string, string>(Object.entries(ACTION_LABELS))

/**
 * Takes the translator as an argument because hooks can't run at module level. The component calls
 * this while rendering, so the headings follow the language in use.
 */
const columnsOf = (t: Translate): DataTableColumn<AuditLogEntry>[] => [
  {
    key: 'time',
    label: t('Time'),
    className: 'tabular-nums @min-[44rem]:min-w-29 @min-[44rem]:text-xs @6xl:whitespace-nowrap',
    render: ({ createdAt }) => (
      <span className="text-muted-foreground">{formatAdminDateTime(createdAt)}</span>
    ),
  },
  {
    key: 'actor',
    label: t('Actor'),
    // An entry without an actor reads as the system, with the IP address beneath it. The fallbacks
    // use || and not ??, so an empty name or email gives way just as a missing one does. An actor
    // with a name but no email therefore shows the name above the IP address.
    render: ({ actor, ip }) => (
      <div className="min-w-0">
        <p className="font-medium">{actor?.name || t('System')}</p>
        <p className="text-xs text-muted-foreground">{actor?.email || ip}</p>
      </div>
    ),
  },
  {
    key: 'action',
    label: t('Action'),
    // The tooltip keeps the raw key, so a translated badge can still be matched to the stored
    // action. A key that the label table lacks goes through t unchanged.
    render: ({ action }) => (
      <Badge variant="secondary" title={action}>
        {t(AUDIT_ACTION_LABELS.get(action) ?? action)}
      </Badge>
    ),
  },
  {
    key: 'entity',
    label: t('Entity'),
    // The cell cuts long labels short, and the tooltip holds the full one. When the label is
    // empty, the entity's type stands in for it in the cell, but not in the tooltip.
    render: ({ entityLabel, entityType }) => (
      <p title={entityLabel} className="max-w-48 truncate @min-[44rem]:@max-6xl:max-w-36">
        {entityLabel || entityType}
      </p>
    ),
  },
  {
    key: 'summary',
    label: t('Summary'),
    className: '@min-[44rem]:w-full @min-[44rem]:max-w-0',
    // The column's full width paired with a zero maximum lets it take the space left over, without
    // long text stretching the table. In that wide layout the text stops after two lines, so the
    // tooltip repeats it in full.
    render: ({ summary }) => (
      <p title={t(summary)} className="min-w-0 @min-[44rem]:line-clamp-2">
        {t(summary)}
      </p>
    ),
  },
]

/** What staff have done, newest first. */
export default function PlatformAuditLog() {
  const t = useTranslation()
  // Starts on a key of the label table, so the filter has a matching option from the first render.
  // The value 'all' is sent to the API like the others and is not dropped from the request.
  const [action, setAction] = useState('all')
  // The action has to be part of the key. Without it, two filters would share one list, and rows
  // of the former choice could stand under the new one.
  const list = usePagedList({
    key: ['platform-admin', 'audit-log', action],
    size: PAGE_SIZE,
    // The paging fields are spread last, so they would win over a field of the same name set
    // before them.
    load: (page) => platformAdminApi.auditLog({ action, ...page }),
  })
  // Before the first reply this is an empty list, which by itself looks the same as a log with no
  // entries. AdminList therefore gets the query as well as the isEmpty flag.
  const logs = list.query.data?.logs ?? []
  // The keys are React Query's three status names, so the heading picks its line by status with no
  // branching. Renaming one would leave the subtitle blank in that state. A total of exactly 1 has
  // its own wording, while 0 and 2 use the counted phrase.
  const subtitles = {
    pending: t('Loading audit log'),
    error: t('Audit entries could not load'),
    success: list.total === 1 ? t('1 entry') : t('{count} entries', { count: formatAdminNumber(list.total) }),
  }
  return (
    <>
      <AdminPageHeader
        title={t('Audit Log')}
        subtitle={subtitles[list.query.status]}
        actions={
          <AdminSelect
            className="w-full sm:w-56"
            aria-label={t('Audit action')}
            value={action}
            onChange={setAction}
            options={[...AUDIT_ACTION_LABELS].map(([key, label]) => [key, t(label)])}
          />
        }
      />
      <AdminList
        query={list.query}
        isEmpty={logs.length === 0}
        emptyIcon={ScrollText}
        words={{
          loading: subtitles.pending,
          failed: t('Failed to load audit log'),
          empty: t('No audit entries found'),
        }}
      >
        <DataTable label={t('Audit Log')} columns={columnsOf(t)} rows={logs} rowKey={({ id }) => id} />
      </AdminList>
      <AdminPager list={list} />
    </>
  )
}
