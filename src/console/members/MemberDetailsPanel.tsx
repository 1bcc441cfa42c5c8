/*
 * Shows one member in full: contact data, status, room use, quick actions, recent logins and
 * rooms. The member itself comes from the list, while logins and room details are read by two
 * separate queries that start when the panel mounts, so a slow or failed read leaves the rest
 * usable. The actions are passed in, and their busy flags disable the buttons here. Whether the
 * user has the agency portal decides what kind of link the storage warning gets.
 */
import { useQuery } from '@tanstack/react-query'
import type { ReactNode } from 'react'
import { Link } from 'react-router'
import { listOf, numberOf, numberOrNull, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { isAgencyUser } from '@/lib/staffRoles'
import { formatDayTime } from '@/lib/time/formats'
import { formatMemberDate, messageAddressOf } from './memberList'
import { type ClientMember, getMemberLoginHistory, getMemberRoomDetails } from './membersApi'
import { MemberStatusBadge } from './MemberStatusBadge'
import type { MemberActions } from './useMembers'

const RECENT_LOGINS = 5
/**
 * Shared by both queries. Without retries a failure shows at once, and with a gcTime of 0 the
 * answer is dropped when the panel closes, so opening it again reads afresh.
 */
const READ_ONCE = { retry: false, gcTime: 0 }

function Block({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section className="flex min-w-0 flex-col items-start gap-1.5 wrap-anywhere">
      <h3 className="text-xs font-medium tracking-wide text-muted-foreground uppercase">{title}</h3>
      {children}
    </section>
  )
}

/**
 * Kept apart from the panel so that its loading, failure and empty states replace the table alone.
 */
function LoginHistory({ id }: { id: string }) {
  const t = useTranslation()
  const { data, isError, refetch } = useQuery({
    ...READ_ONCE,
    queryKey: ['memberLogins', id],
    queryFn: () => getMemberLoginHistory(id, RECENT_LOGINS),
  })
  // Checked before the data, so a failed read shows the message and its retry button even if older
  // rows are still held.
  if (isError) return <ReadFailure message={t('Request failed.')} onRetry={refetch} />
  // Two cases share this line: undefined data means that the answer is still awaited, an empty
  // list that no login is recorded.
  if (!data?.length)
    return <p className="text-muted-foreground">{data ? t('No login history recorded') : t('Loading...')}</p>
  const columns: DataTableColumn<AnyRecord>[] = [
    {
      key: 'date',
      label: t('Date'),
      kind: 'primary',
      render: ({ loginAt }) => formatDayTime(loginAt) || '-',
    },
    { key: 'address', label: t('IP Address'), render: ({ ipAddress }) => textOf(ipAddress) || '-' },
    {
      key: 'method',
      label: t('Method'),
      // Only the exact value 'impersonate' gets the warning colour. An entry without a method is
      // shown as 'password' in the success colour.
      render: ({ method }) => (
        <Badge variant={method === 'impersonate' ? 'warning' : 'success'}>
          {textOf(method) || 'password'}
        </Badge>
      ),
    },
    {
      key: 'agent',
      label: t('User Agent'),
      render: ({ userAgent }) => (
        <span className="line-clamp-1 max-w-80 wrap-anywhere">{textOf(userAgent) || '-'}</span>
      ),
    },
  ]
  // Rows are keyed by their place in the list, since no id of a login entry is read here.
  return (
    <div className="w-full">
      <DataTable
        label={t('Recent Login History')}
        columns={columns}
        rows={data}
        rowKey={(_, index) => index}
      />
    </div>
  )
}

/** What opens under a member's row. */
export function MemberDetailsPanel({
  member,
  actions: { sendResetLink, forceLogout },
}: {
  member: ClientMember
  actions: MemberActions
}) {
  const t = useTranslation()
  const { id, name, email, phone, notes, room, status, createdAt } = member
  // The error of this query is not shown. Until details arrive, or if they fail, the room use
  // reads '-' and the list of rooms stays away.
  const { data: details } = useQuery({
    ...READ_ONCE,
    queryKey: ['memberRooms', id],
    queryFn: () => getMemberRoomDetails(id),
  })
  const rooms = listOf(details?.rooms).map(recordOf)
  const hasPortal = isAgencyUser(useAuth().user)
  // This address and the element that carries it must be chosen by the same flag: a portal path
  // goes through the router's Link, a mailto address needs a plain anchor.
  const address = messageAddressOf(member, hasPortal)
  // A count of 2 with a limit of 5 gives '2 / 5'. Where the limit is null, the empty array
  // vanishes in flat() and '2' is left without a slash. A limit of 0 is kept, because ?? replaces
  // null and undefined but not 0.
  const roomUse =
    details && [numberOf(details.roomCount), numberOrNull(details.roomLimit) ?? []].flat().join(' / ')
  // Forcing a logout is offered just for members who have an account, whereas the reset email is
  // offered for all. The storage warning depends on the status 'flagged' alone, so its wording
  // says 'if', as the reason for the flag is not known here.
  return (
    <div className="flex flex-col gap-5 py-2 text-sm">
      <div className="grid gap-5 md:grid-cols-3">
        <Block title={t('Member Info')}>
          <p className="font-medium">{name}</p>
          <p>{[email, phone].filter(Boolean).join(' · ')}</p>
          <p>{t('Added {date}', { date: formatMemberDate(createdAt, getIntlLocale()) })}</p>
          <p className="font-mono text-xs">{room}</p>
          {notes && <p className="whitespace-pre-line text-muted-foreground">{notes}</p>}
        </Block>
        <Block title={t('Status')}>
          <MemberStatusBadge status={status} />
          <p>{`${t('Account Rooms')}: ${roomUse ?? '-'}`}</p>
        </Block>
        <Block title={t('Quick Actions')}>
          <Button
            variant="outline"
            size="sm"
            disabled={sendResetLink.isBusy}
            onClick={() => void sendResetLink.run(member)}
          >
            {sendResetLink.isBusy ? t('Sending...') : t('Send Password Reset Email')}
          </Button>
          {member.hasAccount && (
            <Button
              variant="outline"
              size="sm"
              className="text-warning"
              disabled={forceLogout.isBusy}
              onClick={() => void forceLogout.run(member)}
            >
              {forceLogout.isBusy ? t('Logging out...') : t('Force Logout')}
            </Button>
          )}
        </Block>
      </div>
      <Block title={t('Recent Login History')}>
        <LoginHistory id={id} />
      </Block>
      {rooms.length > 0 && (
        <Block title={t('Account Details')}>
          <ul className="flex flex-wrap gap-2">
            {rooms.map((one) => (
              <li
                key={textOf(one.id)}
                className="flex items-center gap-2 rounded-lg border bg-card px-3 py-2"
              >
                {textOf(one.roomName)}
                <Badge variant="outline">{textOf(one.status) || 'scheduled'}</Badge>
              </li>
            ))}
          </ul>
        </Block>
      )}
      {status === 'flagged' && (
        <Alert severity="warning" title={t('This member is flagged')}>
          <p>{t('If it is for their storage, ask them to free some space.')}</p>
          <Button asChild variant="outline" size="sm" className="mt-2">
            {hasPortal ? (
              <Link to={address}>{t('Send Storage Warning')}</Link>
            ) : (
              <a href={address}>{t('Send Storage Warning')}</a>
            )}
          </Button>
        </Alert>
      )}
    </div>
  )
}
