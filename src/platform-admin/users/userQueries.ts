import { type QueryClient, useQueryClient } from '@tanstack/react-query'
import { useAction } from '@/components/actions/useAction'
import { useTranslation } from '@/lib/language/translate'

export const USERS_KEY = ['platform-admin', 'users']
export const USER_TAGS_KEY = ['platform-admin', 'user-tags']
export const userKey = (userId: string) => ['platform-admin', 'user', userId]
export const sessionsKey = (userId: string) => ['platform-admin', 'sessions', userId]

/** Reads the lists and the dashboard again, also those that no screen shows now. */
export function refreshUserLists(cache: QueryClient): void {
  for (const queryKey of [USERS_KEY, USER_TAGS_KEY, ['platform-admin', 'stats']])
    void cache.invalidateQueries({ queryKey, refetchType: 'all' })
}

/** Changes one account. The action ends only when the screen shows the server's new state. */
export function useUserChange<Args extends unknown[]>(
  userId: string,
  request: (...args: Args) => Promise<unknown>,
  done?: string,
) {
  const t = useTranslation()
  const cache = useQueryClient()
  async function change(...args: Args) {
    try {
      await request(...args)
    } finally {
      refreshUserLists(cache)
      await Promise.all(
        [userKey(userId), sessionsKey(userId)].map((queryKey) => cache.invalidateQueries({ queryKey })),
      )
    }
  }
  return useAction(change, { done: done ?? t('Saved') })
}
