/*
 * Shows one account to staff, with the actions they may take on it. The id from the address is
 * checked for its form, the account is fetched, and its data together with the staff member's role
 * yield a set of rights. These rights, and not the bare `canWrite`, decide what most of the panels
 * allow. Panels get their first data from this one query, and leaving the page, by the button or
 * after a deletion, goes through the same `onBack`.
 */
import { useQuery } from '@tanstack/react-query'
import { ChevronLeft, Eye, KeyRound, LogOut, UserX } from 'lucide-react'
import { useLocation, useNavigate } from 'react-router'
import type { PlatformAdminUser, PlatformAdminUserDetail } from '@protocol/staff'
import { useAction } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { getTokenUserId } from '@/lib/session/tokenStore'
import { platformAdminApi } from '../../client'
import { AdminActionButton } from '../../kit/controls'
import { platformRoleLabel } from '../../kit/formats'
import { AdminEmptyState, AdminErrorState, AdminLoadingState } from '../../kit/states'
import { TagChips, UserStatusBadge } from '../userMarks'
import { userKey, useUserChange } from '../userQueries'
import { AccountSection } from './AccountSection'
import { FeatureUsagePanel, LoginHistory, RewardsActivity, UsageSection } from './activityPanels'
import { UserNotesPanel } from './UserNotesPanel'
import { UserSecurityPanel } from './UserSecurityPanel'
import { UserSessionsPanel } from './UserSessionsPanel'

/**
 * Exactly 24 hexadecimal digits in either case. Anything else never reaches the server.
 */
const RECORD_ID = /^[\da-f]{24}$/i

/** What staff may do: only super admins change a colleague's account, nobody closes their own. */
function rightsOver(
  { id, isAdmin }: PlatformAdminUser,
  { role, canWrite }: { role: string; canWrite: boolean },
) {
  // Compared with the user id of the session's token, so the rule about one's own account needs no
  // extra request.
  const isOwn = id === getTokenUserId()
  // Without `canWrite` all three rights are false. With it, a role below super admin may change
  // customers and itself, but not a colleague.
  const change = canWrite && (role === 'super_admin' || isOwn || !isAdmin)
  // Both build on `change` and add a condition. A super admin gets all three rights over a
  // colleague; on their own account only `change` remains, so they can neither lock themselves out
  // nor alter their own role here.
  return { change, close: change && !isOwn, appoint: change && !isOwn && role === 'super_admin' }
}

/**
 * What the staff member may do in general. `rightsOver` narrows `canWrite` for the account at
 * hand.
 */
interface Rights {
  canWrite: boolean
  canViewAccounts: boolean
}

/**
 * `canWrite` is already the narrowed right here: the caller passes `may.change`.
 */
function IdentityCard({ user, canWrite, canViewAccounts }: Rights & { user: PlatformAdminUser }) {
  const t = useTranslation()
  const navigate = useNavigate()
  // The query string of this staff page travels along in the navigation state, so that the view of
  // the account can know where it was opened from.
  const { search } = useLocation()
  const forceLogout = useUserChange(
    user.id,
    () => platformAdminApi.forceLogout(user.id),
    t('Signed out on all devices'),
  )
  const sendReset = useUserChange(
    user.id,
    () => platformAdminApi.sendPasswordReset(user.id),
    t('Password reset email sent.'),
  )
  // The visit has to be started first, because the route needs the id that the server returns. A
  // failed start therefore leaves staff on this page. The button is offered for customers only,
  // not for accounts of staff.
  const viewAs = useAction(() => platformAdminApi.startAccountView(user.id), {
    onDone: ({ visitId }) =>
      void navigate(`/Dashboard/view-as/${encodeURIComponent(visitId)}`, { state: { adminSearch: search } }),
  })
  return (
    <Card className="flex flex-wrap items-center gap-4 p-5">
      <div className="flex min-w-0 flex-1 basis-64 flex-col gap-1 wrap-anywhere">
        <h2 className="text-2xl font-semibold tracking-tight">{user.name || t('Unnamed')}</h2>
        <p className="text-sm text-muted-foreground">{user.email}</p>
        {user.tags.length > 0 && (
          <p className="mt-1.5">
            <TagChips tags={user.tags} />
          </p>
        )}
      </div>
      <div className="flex flex-wrap gap-2">
        {canViewAccounts && !user.isAdmin && (
          <AdminActionButton
            icon={Eye}
            label={t('View as')}
            title={t('Open this customer’s dashboard in read-only mode')}
            disabled={viewAs.isBusy}
            onClick={() => void viewAs.run()}
          />
        )}
        {canWrite && (
          <>
            <AdminActionButton
              icon={LogOut}
              label={t('Force logout')}
              onClick={() => void forceLogout.run()}
            />
            <AdminActionButton icon={KeyRound} label={t('Send reset')} onClick={() => void sendReset.run()} />
          </>
        )}
      </div>
    </Card>
  )
}

/**
 * Holds two kinds of right: `canWrite` is the general one, `may` the one over this account.
 */
interface PanelsProps {
  user: PlatformAdminUser
  detail: PlatformAdminUserDetail
  canWrite: boolean
  may: ReturnType<typeof rightsOver>
  onDeleted: () => void
}

/**
 * Mind which right each panel gets. Notes take the general `canWrite`, so staff can write one
 * about a colleague whose account they cannot change. Security takes `may.close`, which rules out
 * one's own account, and the rest that write take `may.change`. Lists that the answer leaves out
 * become empty ones.
 */
const Panels = ({ user, detail, canWrite, may, onDeleted }: PanelsProps) => (
  <div className="grid grid-cols-1 gap-4 @3xl:grid-cols-2">
    <AccountSection user={user} canWrite={may.change} canAppoint={may.appoint} />
    <UsageSection counts={user.counts} />
    <UserSecurityPanel user={user} canWrite={may.close} onDeleted={onDeleted} />
    <UserNotesPanel userId={user.id} notes={detail.notes ?? []} canWrite={canWrite} />
    <LoginHistory logins={detail.loginHistory ?? []} />
    <RewardsActivity transactions={detail.recentTokenActivity ?? []} />
    <UserSessionsPanel userId={user.id} canWrite={may.change} initialSessions={detail.activeSessions ?? []} />
    <FeatureUsagePanel featureUsage={detail.featureUsage ?? []} />
  </div>
)

interface PlatformUserDetailProps extends Rights {
  userId: string
  role: string
  backLabel: string
  onBack: () => void
}

/** All that staff see of one account and can do with it. */
export function PlatformUserDetail({
  userId,
  role,
  backLabel,
  onBack,
  canWrite,
  canViewAccounts,
}: PlatformUserDetailProps) {
  // `enabled` holds the request back for a malformed id. No user is ever loaded then, so neither
  // the card nor the panels appear.
  const t = useTranslation()
  // The id comes from the address, where anybody can have written anything.
  const enabled = RECORD_ID.test(userId)
  // The key is shared with the deletion in `UserSecurityPanel`, which removes this entry from the
  // cache. A key built differently here would leave the deleted account cached.
  const query = useQuery({
    queryKey: userKey(userId),
    queryFn: () => platformAdminApi.user(userId),
    enabled,
    // Saving the tags replaces them all, and a colleague may have changed them.
    refetchOnWindowFocus: true,
  })
  // A failed refetch keeps the earlier data, so a 404 must drop the user explicitly, or a deleted
  // account would stay on screen. Other errors keep it: the error with its retry button then
  // stands above the last known data.
  const isGone = statusOf(query.error) === 404
  const user = isGone ? undefined : query.data?.user
  const hasFailed = query.isError && !isGone
  // Undefined until a user is there, so testing `may` below also proves that `user` is set.
  const may = user && rightsOver(user, { role, canWrite })
  return (
    <>
      <div className="flex flex-wrap items-center gap-2">
        <Button variant="ghost" className="mr-auto -ml-2 pl-2" onClick={onBack}>
          <ChevronLeft aria-hidden />
          {t(backLabel)}
        </Button>
        {user && <UserStatusBadge user={user} prefix={t('User status')} />}
        {user?.adminRole && <Badge>{t(platformRoleLabel(user.adminRole))}</Badge>}
      </div>
      {query.isLoading && <AdminLoadingState label={t('Loading user')} />}
      {hasFailed && <AdminErrorState label={t('User detail failed to load')} onRetry={query.refetch} />}
      {!user && !query.isLoading && !hasFailed && (
        <AdminEmptyState icon={UserX} label={t('User not found')} />
      )}
      {may && (
        <>
          {canWrite && !may.change && (
            <Alert severity="info">{t('Only super admins can change a staff account.')}</Alert>
          )}
          <IdentityCard user={user} canWrite={may.change} canViewAccounts={canViewAccounts} />
          <Panels user={user} detail={query.data ?? {}} canWrite={canWrite} may={may} onDeleted={onBack} />
        </>
      )}
    </>
  )
}
