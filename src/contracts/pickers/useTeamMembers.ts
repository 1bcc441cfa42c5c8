import { useQuery } from '@tanstack/react-query'
import { MINUTE_MS } from '@protocol/durations'
import { idText, listOf, recordOf, textOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { type Translate, translate } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { getUserId } from '@/lib/session/user'

/** An active member of the workspace's team, who can sign on the host's side. */
export interface HostTeamMember {
  userId: string
  name: string
  email: string
  role: string
}

const NOBODY: readonly HostTeamMember[] = []

async function readTeam({ signal }: { signal: AbortSignal }): Promise<HostTeamMember[]> {
  const { data } = await requestJson('/team/members', { signal, cache: 'no-store' })
  return listOf(data)
    .map(recordOf)
    .filter(({ userId, status }) => /^[a-f0-9]{24}$/.test(idText(userId)) && status === 'active')
    .map((member) => ({
      userId: idText(member.userId),
      name: textOf(member.name) || textOf(member.user_email) || translate('Team member'),
      email: textOf(member.user_email),
      role: textOf(member.role),
    }))
}

/** A member as a list of choices names them. */
export const memberLabel = ({ name, role }: HostTeamMember, t: Translate): string =>
  role === 'owner' ? t('{name} (owner)', { name }) : name

/**
 * The signed-in user's team. What was read stays at once for the next who asks, and is read again
 * after a minute: somebody may have joined or left. A failure is tried again.
 */
export function useTeamMembers(enabled = true) {
  const userId = getUserId(useAuth().user)
  const {
    data: members = NOBODY,
    isLoading: loading,
    isLoadingError: failed,
  } = useQuery({
    queryKey: ['contract-team', userId],
    queryFn: readTeam,
    enabled,
    retry: false,
    staleTime: MINUTE_MS,
    gcTime: Infinity,
    refetchOnReconnect: false,
  })
  return { members, loading, failed }
}

/** What to say under a role whose chosen member isn't in the team any more, or is suspended. */
export const describeMissingMember = (
  { members, loading, failed }: ReturnType<typeof useTeamMembers>,
  userId: string | null,
  t: Translate,
): string | false =>
  Boolean(userId) &&
  !loading &&
  !failed &&
  !members.some((member) => member.userId === userId) &&
  t('Whoever was chosen can no longer sign for your team. Choose somebody else.')
