import { useQueryClient } from '@tanstack/react-query'
import { useAuth } from '@/lib/session/AuthProvider'
import { ACCOUNT_QUERY } from '../../data/account'

/** Reads the signed-in user again, for every screen that shows them. A workspace is called after its owner. */
export function useReloadProfile(): () => Promise<unknown> {
  const cache = useQueryClient()
  const { reloadUser } = useAuth()
  return () =>
    Promise.all([
      reloadUser(),
      ...[['currentUser'], ['current-user'], ACCOUNT_QUERY.queryKey].map((queryKey) =>
        cache.invalidateQueries({ queryKey }),
      ),
    ])
}
