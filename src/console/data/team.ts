import { useQuery } from '@tanstack/react-query'
import { idText, listOf, recordOf } from '@protocol/fields'
import { unwrapList } from '@/lib/api/answers'
import { layEditsOver } from '@/lib/forms/layEditsOver'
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
export function teamOperations({ client }: Pick<Workspace, 'client'>) {
  const pathOf = (id: string) => `/team/members/${encodeURIComponent(id)}`
  /** A member also works in the rooms that they have made, or planned events in, since the list was read. */
  async function keepNewRooms(id: string, edited: readonly string[], opened: readonly string[]) {
    const team = unwrapList(await client.read('/team/members')).map(recordOf)
    const newest = team.find((member) => member.id === id)
    return newest && newest.all_rooms !== true
      ? layEditsOver<readonly string[]>(listOf(newest.room_ids).map(idText), edited, opened)
      : edited
  }
  return {
    /** `warning` says that the mail could not go out. */
    inviteMember: (values: object) =>
      client.send<{ warning?: string }>([MEMBERS], 'POST', '/team/members', values),
    /** Changes `name`, `role` or `roomIds`; what is not named stays. `openedRoomIds` are those before the edit. */
    async updateMember(
      id: string,
      values: { roomIds?: readonly string[] },
      openedRoomIds: readonly string[],
    ) {
      const { roomIds } = values
      const rooms = roomIds && { roomIds: await keepNewRooms(id, roomIds, openedRoomIds) }
      return client.send([MEMBERS], 'PATCH', pathOf(id), { ...values, ...rooms })
    },
    removeMember: (id: string) => client.send([MEMBERS], 'DELETE', pathOf(id)),
    setClinicRole: (id: string, telehealthRole: string) =>
      client.send([MEMBERS], 'PUT', `${pathOf(id)}/telehealth-role`, { telehealthRole }),
    /** `inviteUrl` comes when no mail was sent. */
    resendInvite: (id: string) =>
      client.send<{ inviteUrl?: string }>([MEMBERS], 'POST', `${pathOf(id)}/resend`),
  }
}
