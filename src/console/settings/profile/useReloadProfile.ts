import { useQueryClient } from '@tanstack/react-query'

/** Reads the signed-in user again, for every screen that shows them. */
export function useReloadProfile(): () => Promise<unknown> {
  const cache = useQueryClient()
  return () =>
    Promise.all(['currentUser', 'current-user'].map((key) => cache.invalidateQueries({ queryKey: [key] })))
}
