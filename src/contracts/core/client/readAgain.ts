import type { QueryClient, QueryKey } from '@tanstack/react-query'

/** Reads anew what the page shows, because something has changed. A hidden page reads when it is looked at. */
export async function readAgain(cache: QueryClient, queryKey: QueryKey): Promise<void> {
  const shown = { queryKey, type: 'active' } as const
  // What is being read now may be older than the change.
  if (cache.isFetching(shown) > 0) await cache.refetchQueries(shown, { cancelRefetch: false })
  const refetchType = document.hidden ? 'none' : 'active'
  await cache.invalidateQueries({ ...shown, refetchType }, { cancelRefetch: false })
}
