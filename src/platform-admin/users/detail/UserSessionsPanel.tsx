/*
 * Lists the sessions an account is signed in with and lets staff who may write end them. The list
 * starts from the sessions the parent has already loaded and from then on lives in the query cache
 * under sessionsKey. useUserChange invalidates that same key after a revocation, so a revoked row
 * leaves the list through a new read and not through a local edit.
 */
import { useQuery } from '@tanstack/react-query'
import { LogOut } from 'lucide-react'
import type { PlatformAdminSession } from '@protocol/staff'
import { TableRowAction } from '@/components/tables/TableRowAction'
import { useTranslation } from '@/lib/language/translate'
import { platformAdminApi } from '../../client'
import { AdminSection } from '../../kit/cards'
import { formatAdminDateTime, formatAdminNumber, formatAdminRelativeTime } from '../../kit/formats'
import { RefreshButton } from '../../kit/headers'
import { sessionsKey, useUserChange } from '../userQueries'
import { EntryFact, EntryList } from './EntryList'

interface UserSessionsPanelProps {
  userId: string
  canWrite: boolean
  initialSessions: readonly PlatformAdminSession[]
}

/** Where an account is signed in now. */
export function UserSessionsPanel({ userId, canWrite, initialSessions }: UserSessionsPanelProps) {
  const t = useTranslation()
  // The initial data counts only while the cache holds nothing for this user. Afterwards the
  // cached answer wins, even if the parent passes newer initialSessions.
  const query = useQuery({
    queryKey: sessionsKey(userId),
    queryFn: () => platformAdminApi.sessions(userId),
    initialData: { sessions: initialSessions },
  })
  // The account is bound here, so run takes just the session id. One action serves all rows: while
  // it is busy, every revoke button is disabled.
  const revoke = useUserChange(
    userId,
    (id: string) => platformAdminApi.revokeSession(userId, id),
    t('Session revoked'),
  )
  // The initial data keeps query.data defined from the first render. The default covers an answer
  // without a sessions field.
  const { sessions = [] } = query.data
  return (
    <AdminSection title={t('Active Sessions')}>
      <div className="-mt-2 flex items-center justify-between gap-3 text-sm text-muted-foreground">
        {t('{value} currently valid', { value: formatAdminNumber(sessions.length) })}
        <RefreshButton query={query} size="sm" />
      </div>
      <EntryList
        entries={sessions}
        emptyLabel={t('No active sessions')}
        show={(session) => (
          <>
            <p className="font-medium">
              {session.method || 'password'} · {session.ip || t('unknown ip')}
            </p>
            <EntryFact>{session.user_agent || t('Unknown device')}</EntryFact>
            <EntryFact>
              {t('Seen {value}', {
                value: formatAdminRelativeTime(
                  session.last_seen_at ?? session.updated_at ?? session.created_at,
                ),
              })}
            </EntryFact>
            <EntryFact>{t('Expires {value}', { value: formatAdminDateTime(session.expires_at) })}</EntryFact>
          </>
        )}
        showEnd={({ id }) =>
          canWrite && (
            <TableRowAction
              iconOnly
              tone="danger"
              icon={LogOut}
              label={t('Revoke session')}
              disabled={revoke.isBusy}
              onClick={() => revoke.run(id)}
            />
          )
        }
      />
    </AdminSection>
  )
}
