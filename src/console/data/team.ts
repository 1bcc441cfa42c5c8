import { useQuery } from '@tanstack/react-query'
import { unwrapList } from '@/lib/api/answers'
import { useWorkspace, type Workspace } from '../access/WorkspaceProvider'
import { CONSOLE_QUERY_RULES } from './consoleClient'

const MEMBERS = 'teamMembers'

function useWorkspaceList(name: string, path: string) {
  const { client, account } = useWorkspace()
  const queryFn = async () => unwrapList(await client.read(path))
  return useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: [name, account?.id],
    queryFn,
    enabled: account !== null,
  })
}

/** The members of the workspace's team; refused with 403 to those who may not see them. */
export const useTeamRecords = () => useWorkspaceList(MEMBERS, '/team/members')

/** The workspace's own named roles. They grant nothing. */
export const useTeamRoles = () => useWorkspaceList('teamRoles', '/team/roles')

/** What the team screen can do. */
export function teamOperations({ client }: Workspace) {
  const pathOf = (id: string) => `/team/members/${encodeURIComponent(id)}`
  return {
    /** `warning` says that the mail could not go out. */
    inviteMember: (values: object) =>
      client.send<{ warning?: string }>([MEMBERS], 'POST', '/team/members', values),
    /** Changes `name`, `role` or `roomIds`; what is not named stays. */
    updateMember: (id: string, values: object) => client.send([MEMBERS], 'PATCH', pathOf(id), values),
    removeMember: (id: string) => client.send([MEMBERS], 'DELETE', pathOf(id)),
    setClinicRole: (id: string, telehealthRole: string) =>
      client.send([MEMBERS], 'PUT', `${pathOf(id)}/telehealth-role`, { telehealthRole }),
    /** `inviteUrl` comes when no mail was sent. */
    resendInvite: (id: string) =>
      client.send<{ inviteUrl?: string }>([MEMBERS], 'POST', `${pathOf(id)}/resend`),
  }
}
