import { useMemo } from 'react'
import { idText } from '@protocol/fields'
import { useAuth } from '@/lib/session/AuthProvider'
import { getAuthToken, getTokenUserId } from '@/lib/session/tokenStore'
import { createContractManagerApi, type ContractManagerApi } from '../core/api/createContractManagerApi'

/** Whether the value is an id as the service writes them. */
export const isOwnId = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{24}$/.test(value)

/** A user's way to their contracts. Its clients refuse to work while somebody else is signed in, or nobody. */
export interface ContractsAccount {
  /** Changes with the user: a key for all that belongs to them. */
  scope: string
  userId: string
  session: { readonly token: string; isCurrent: () => boolean }
  manager: ContractManagerApi
}

/** Null for guests, and while nobody is signed in. */
export function useContractsAccount(): ContractsAccount | null {
  const { user, isAuthenticated, isLoadingAuth, authError } = useAuth()
  const userId = idText(user?.id ?? user?._id)
  // Such a page is covered, and holds a contract that its user edits until they have signed in again.
  const isCovered = authError?.type === 'sign_in_again' || authError?.type === 'account_changed'
  const isPermitted = isAuthenticated && !isLoadingAuth && (!authError || isCovered) && isOwnId(userId)
  return useMemo(() => {
    if (!isPermitted) return null
    const session = {
      get token() {
        return getAuthToken()
      },
      isCurrent: () => getTokenUserId() === userId,
    }
    return { scope: crypto.randomUUID(), userId, session, manager: createContractManagerApi(session) }
  }, [isPermitted, userId])
}
