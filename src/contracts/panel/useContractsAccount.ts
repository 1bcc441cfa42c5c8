import { useMemo } from 'react'
import { idText } from '@protocol/fields'
import { useAuth } from '@/lib/session/AuthProvider'
import { getAuthToken, isAuthSessionBlocked } from '@/lib/session/tokenStore'
import { createContractManagerApi, type ContractManagerApi } from '../core/api/createContractManagerApi'

/** Whether the value is an id as the service writes them. */
export const isOwnId = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{24}$/.test(value)

/** One sign-in's way to its contracts. Its clients refuse to work once that sign-in has ended. */
export interface ContractsAccount {
  /** Changes with the user and the token: a key for all that belongs to them. */
  scope: string
  userId: string
  session: { token: string; isCurrent: () => boolean }
  manager: ContractManagerApi
}

/** Null for guests, and while nobody is signed in. */
export function useContractsAccount(): ContractsAccount | null {
  const { user, isAuthenticated, isLoadingAuth, authError } = useAuth()
  const userId = idText(user?.id ?? user?._id)
  const isPermitted =
    isAuthenticated && !isLoadingAuth && !authError && !isAuthSessionBlocked() && isOwnId(userId)
  const token = isPermitted ? getAuthToken() : ''
  return useMemo(() => {
    if (!token) return null
    const session = { token, isCurrent: () => !isAuthSessionBlocked() && getAuthToken() === token }
    return { scope: crypto.randomUUID(), userId, session, manager: createContractManagerApi(session) }
  }, [token, userId])
}
