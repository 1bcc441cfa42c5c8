/*
 * Switches between the team's members and the explanation of its roles, with the console address
 * as the source of the choice. Changing the view writes the tab to the address, and the next
 * render reads it back, so no local state has to be kept in step. The members view reads the team
 * records and turns a refusal or a failed load into a notice; otherwise it hands converted members
 * to the list.
 */
import { ArrowRight, Shield, Users } from 'lucide-react'
import { Link } from 'react-router'
import { Button } from '@/components/ui/Button'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { statusOf } from '@/lib/api/ApiError'
import { useTranslation } from '@/lib/language/translate'
import { useTeamRecords } from '../../data/team'
import { useConsoleAddress } from '../../navigation/useConsoleAddress'
import { ViewSwitch } from '../ViewSwitch'
import { RolesTab } from './RolesTab'
import { readTeamMember } from './teamMember'
import { TeamMembersList } from './TeamMembersList'

function MembersTab() {
  const t = useTranslation()
  const { data, error, isLoadingError, refetch } = useTeamRecords()
  // Tested before the general failure, because a refusal gets an explanation and no retry button.
  if (statusOf(error) === 403) {
    return (
      <NoticePanel
        severity="info"
        title={t('Only the workspace owner can manage the team')}
        message={t(
          "Your workspace role can't view or manage team members. Ask your workspace owner for what you need.",
        )}
      />
    )
  }
  // `data` is undefined while loading, which the list takes as its sign to show skeletons. A
  // failed refresh after a successful load is not a loading error, so the members already read
  // stay on screen.
  if (!isLoadingError) return <TeamMembersList team={data?.map(readTeamMember)} />
  return (
    <NoticePanel
      title={t("Couldn't load team members")}
      message={t('The member list could not be read just now. Your access has not changed.')}
    >
      <Button onClick={() => void refetch()}>{t('Try again')}</Button>
    </NoticePanel>
  )
}

/** The workspace's team and its roles; the address says which of the two is shown. */
export default function TeamUsersPage() {
  const t = useTranslation()
  const { query, action, setConsoleTab } = useConsoleAddress()
  // An invite action wins over `tab=roles`, because the members list is what opens the invitation
  // dialog and consumes the action.
  const showsRoles = query.get('tab') === 'roles' && action !== 'invite'
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-4">
      <div className="flex flex-wrap items-center justify-between gap-2">
        <ViewSwitch
          label={t('Team & Users')}
          value={showsRoles ? 'roles' : 'team-users'}
          onChange={(tab) => setConsoleTab(tab)}
          choices={[
            [
              'team-users',
              <>
                <Users aria-hidden />
                {t('Members')}
              </>,
            ],
            [
              'roles',
              <>
                <Shield aria-hidden />
                {t('Roles')}
              </>,
            ],
          ]}
        />
        <Button asChild variant="ghost" size="sm">
          <Link to="/Members">
            {t('Client members')}
            <ArrowRight aria-hidden />
          </Link>
        </Button>
      </div>
      {showsRoles ? <RolesTab onManageMembers={() => setConsoleTab('team-users')} /> : <MembersTab />}
    </div>
  )
}
