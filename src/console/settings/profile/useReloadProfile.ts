import { useQueryClient } from '@tanstack/react-query'
import { useAuth } from '@/lib/session/AuthProvider'

/** Reads the signed-in user again, for every screen that shows them. */
export function useReloadProfile(): () => Promise<unknown> {
  const cache = useQueryClient()
  const { reloadUser } = useAuth()
  return () =>
    Promise.all([
      reloadUser(),
      ...['currentUser', 'current-user'].map((key) => cache.invalidateQueries({ queryKey: [key] })),
    ])
}
