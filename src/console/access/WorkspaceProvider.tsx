import { useQuery, useQueryClient } from '@tanstack/react-query'
import { createContext, useContext, useEffect, useMemo, type ReactNode } from 'react'
import { authApi } from '@/lib/api/authApi'
import { accessMayHaveChanged } from '@/lib/session/accessChanges'
import { useAuth } from '@/lib/session/AuthProvider'
import { fetchTeamMe } from '@/lib/session/teamMembership'
import { getUserId, type User } from '@/lib/session/user'
import { isPlatformAdmin, isRecordOwner } from '@/lib/staffRoles'
import { ACCOUNT_QUERY, type WorkspaceAccount } from '../data/account'
import { CONSOLE_QUERY_RULES, createConsoleClient, type ConsoleClient } from '../data/consoleClient'
import { describeAccess, type ConsoleAccess } from './consoleAccess'

/** Who uses the console, in which workspace, and with which rights. */
export interface Workspace {
  user: User | null
  /** Null until it has loaded. */
  account: WorkspaceAccount | null
  access: ConsoleAccess
  client: ConsoleClient
  /** Present when the account or the membership could not be loaded; asks for both again. */
  retryAccess?: () => void
}

const WorkspaceContext = createContext<Workspace | null>(null)

/** The workspace of the console around this component. */
export function useWorkspace(): Workspace {
  const workspace = useContext(WorkspaceContext)
  if (!workspace) throw new Error('useWorkspace needs a WorkspaceProvider around it')
  return workspace
}

/** What the signed-in user may see and do in the console. */
export const useConsoleAccess = (): ConsoleAccess => useWorkspace().access

/**
 * Reads everything again when the user's rights change, and if other people decide on them, also when
 * that may have been missed. The owner of a workspace may have joined a team on another device.
 */
function useAccessChanges(dependsOnOthers: boolean) {
  const cache = useQueryClient()
  useEffect(
    () =>
      accessMayHaveChanged.subscribe((isCertain) => {
        if (isCertain || dependsOnOthers) void cache.invalidateQueries()
      }),
    [dependsOnOthers, cache],
  )
}

/** Loads user, account and team membership once for the whole console. */
export function WorkspaceProvider({ children }: { children: ReactNode }) {
  const cache = useQueryClient()
  const { user: signedIn, checkAppState } = useAuth()
  const profile = useQuery({ ...CONSOLE_QUERY_RULES, queryKey: ['currentUser'], queryFn: () => authApi.me() })
  // After a change of account in another tab the profile is somebody else's.
  const user = profile.data && getUserId(profile.data) === getUserId(signedIn) ? profile.data : signedIn
  const { data: account = null, isError: hasAccountFailed } = useQuery(ACCOUNT_QUERY)
  const { data: membership, isError: hasMembershipFailed } = useQuery({
    ...CONSOLE_QUERY_RULES,
    queryKey: ['teamMe', account?.id],
    queryFn: () => fetchTeamMe(checkAppState),
    enabled: account !== null && user !== null && !isRecordOwner(user, account),
  })
  useAccessChanges(Boolean(membership || user?.clientId) || isPlatformAdmin(user))
  const hasFailed = hasAccountFailed || hasMembershipFailed

  const [userId, accountId] = [getUserId(user), account?.id]
  // It holds the keys of creations without an answer, so it must outlast a failed or changed read.
  const client = useMemo(() => createConsoleClient({ userId, accountId, cache }), [userId, accountId, cache])
  const workspace = useMemo((): Workspace => {
    const access = describeAccess({ user, account, membership })
    const retry = () => {
      void cache.resetQueries({ queryKey: ['teamMe'] })
      void cache.refetchQueries({ queryKey: ACCOUNT_QUERY.queryKey })
    }
    return {
      user,
      account,
      access,
      client,
      retryAccess: hasFailed && access.tabAccessUnresolved ? retry : undefined,
    }
  }, [user, account, membership, hasFailed, client, cache])

  return <WorkspaceContext value={workspace}>{children}</WorkspaceContext>
}
