/*
 * Builds the team page from the member records: figures, search, a paged table and the dialogs for
 * inviting and editing. Records are narrowed in steps, first by dropping the owner and removed
 * people, then by the search, then to one page. The dialogs need to know both the team and the
 * rooms, so `canAssign` gates the invite button, the table's edit callback and an invitation asked
 * for by the address. `edited` and `isInviting` decide whether the member dialog is mounted, and
 * `actions` carries its submission and any link to hand over afterwards.
 */
import { DoorOpen, MailPlus, Plus, Shield, UserCheck, Users } from 'lucide-react'
import { Suspense, useEffect, useState } from 'react'
import { Pager, usePage } from '@/components/tables/listPages'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { PageHeader } from '@/components/ui/PageHeader'
import { ReadFailure } from '@/components/ui/ReadFailure'
import { SearchField } from '@/components/ui/SearchField'
import { Skeleton } from '@/components/ui/Skeleton'
import { AnalyticsStatCard } from '@/dashboard/webinars/analytics/figures'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useConsoleAccess } from '../../access/WorkspaceProvider'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { SettingsCard } from '../SettingsCard'
import { CLINIC_EXPLANATION, isMemberFound, type TeamMember } from './teamMember'
import { TeamTable } from './TeamTable'
import { useRoomSlots, useTeamActions } from './useTeamActions'

/**
 * Both dialogs are loaded on demand, so they must be rendered inside the `Suspense` below.
 */
const InviteLinkDialog = lazyPage(() => import('./InviteLinkDialog'))
const TeamMemberDialog = lazyPage(() => import('./TeamMemberDialog'))

/**
 * Expired and suspended people count in the total but have no figure of their own. Two active, one
 * pending and one suspended member give 4, 2 and 1. Admins are counted across all statuses passed
 * in, so an invited admin counts there too.
 */
function TeamFigures({ members }: { members?: readonly TeamMember[] }) {
  const t = useTranslation()
  // Gives undefined rather than 0 while the members are missing, so loading is not shown as an
  // empty team.
  const count = (fits: (member: TeamMember) => boolean) => members?.filter(fits).length
  return (
    <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
      <AnalyticsStatCard icon={Users} label={t('Total Members')} value={members?.length} />
      <AnalyticsStatCard
        icon={UserCheck}
        label={t('Active Members')}
        value={count(({ status }) => status === 'active')}
      />
      <AnalyticsStatCard
        icon={MailPlus}
        label={t('Pending Invites')}
        value={count(({ status }) => status === 'pending')}
      />
      <AnalyticsStatCard icon={Shield} label={t('Admins')} value={count(({ role }) => role === 'admin')} />
    </div>
  )
}

/** The team of the workspace; `team` is missing while it loads. Only the owner gets the controls. */
export function TeamMembersList({ team }: { team?: readonly TeamMember[] }) {
  const t = useRoomTranslation()
  const { isOwner, isClinic } = useConsoleAccess()
  const { action, consumeAction } = useConsoleAddress()
  const slots = useRoomSlots()
  const actions = useTeamActions()
  const [search, setSearch] = useState('')
  // The member being edited; null makes the dialog an invitation. Closing clears this or
  // `isInviting`, which unmounts the dialog, so the next opening fills a new form.
  const [edited, setEdited] = useState<TeamMember | null>(null)
  // Cancelled invitations stay in the table and are left out of the figures further down.
  const members = team?.filter((member) => !member.isOwner && member.status !== 'removed')
  const found = members?.filter((member) => isMemberFound(t, member, search)) ?? []
  const { rows, ...pager } = usePage(found, search)
  // Checks `team` as well as the rooms, because the dialog keeps the team from its opening for the
  // duplicate check, and an early opening would compare against an empty list.
  const canAssign = isOwner && slots.isSuccess && team !== undefined
  const [isInviting, setIsInviting] = useState(false)
  // Setting state during render makes React render again at once, and `!isInviting` stops that
  // from looping. An owner's invite action waits here until the rooms and the team have loaded.
  if (action === 'invite' && canAssign && !isInviting) setIsInviting(true)
  // Has no dependency list, so it checks after every render. The action is consumed once the
  // dialog can open, or at once for someone who is not the owner. If it remained, closing the
  // dialog would open it again.
  useEffect(() => {
    if (action === 'invite' && (canAssign || !isOwner)) consumeAction()
  })

  // Rows come from the current page, but the choice between table and empty state uses all found
  // members. The skeletons below take precedence while the team or the rooms are loading.
  const list =
    found.length > 0 ? (
      <TeamTable
        members={rows}
        actions={isOwner ? actions : undefined}
        onEdit={canAssign ? setEdited : undefined}
      />
    ) : (
      <Card>
        <EmptyState
          icon={Users}
          title={search ? t('No matching team members') : t('No team members yet.')}
          message={
            search ? t('No team members match this search.') : t('Click + Invite User to get started.')
          }
        />
      </Card>
    )
  return (
    <>
      <PageHeader
        icon={Users}
        title={t('Team Management')}
        subtitle={
          isOwner
            ? t('Manage your team members and their access permissions.')
            : t('Who works here, and in which rooms. Only the owner can change it.')
        }
        actions={
          isOwner && (
            <Button disabled={!canAssign} onClick={() => setIsInviting(true)}>
              <Plus aria-hidden />
              {t('Invite User')}
            </Button>
          )
        }
      />
      <TeamFigures members={members?.filter(({ status }) => status !== 'cancelled')} />
      {slots.isError && (
        <ReadFailure
          message={t('Could not load room assignments. Retry before inviting or editing a team member.')}
          onRetry={slots.refetch}
          isRetrying={slots.isFetching}
          retryLabel={t('Retry')}
        />
      )}
      <SearchField
        className="sm:max-w-sm"
        label={t('Search')}
        placeholder={t('Search by name or email...')}
        value={search}
        onChange={setSearch}
      />
      {!members || slots.isPending ? [0, 1, 2].map((row) => <Skeleton key={row} className="h-14" />) : list}
      <Pager {...pager} />
      <SettingsCard
        icon={DoorOpen}
        title={t('Room access')}
        description={t(
          'Each person signs in with their own account. Their role applies only to the rooms they are given.',
        )}
      >
        {isClinic && <p className="text-sm text-muted-foreground">{t(CLINIC_EXPLANATION)}</p>}
      </SettingsCard>
      <Suspense>
        {(isInviting || edited) && (
          <TeamMemberDialog
            member={edited}
            team={team ?? []}
            slots={slots.data ?? []}
            onSubmit={(...edit) => actions.submit(edited, ...edit)}
            onClose={() => (edited ? setEdited(null) : setIsInviting(false))}
          />
        )}
        {actions.inviteUrl && <InviteLinkDialog url={actions.inviteUrl} onClose={actions.dropInviteUrl} />}
      </Suspense>
    </>
  )
}
