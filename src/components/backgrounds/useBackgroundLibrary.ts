import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ASKED_ONCE } from '@/lib/api/askedOnce'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'
import type { BackgroundChoice } from './backgroundChoice'
import { normalizeBackgroundItem } from './backgroundRecords'

const BACKGROUND_LIBRARY_TIMEOUT_MS = 5000

export interface BackgroundLibrary {
  readonly status: 'loading' | 'loaded' | 'failed'
  readonly items: readonly BackgroundChoice[]
}

async function fetchBackgrounds(roomId: string): Promise<BackgroundChoice[]> {
  const { listVirtualBackgrounds } = await import('@/lib/api/integrations/virtualBackgrounds')
  return (await listVirtualBackgrounds({ roomId })).flatMap((item) => normalizeBackgroundItem(item) ?? [])
}

/** The pictures of a room; none without a room id. An answer that comes too late still replaces the failure. */
export function useBackgroundLibrary(userKey: string, roomId: string) {
  const queries = useQueryClient()
  const queryKey = ['room-backgrounds', userKey, roomId]
  const show = (items: BackgroundChoice[]) => queries.setQueryData(queryKey, items)
  const { data, isFetching, isError, refetch } = useQuery({
    ...ASKED_ONCE,
    // It isn't read again with all other queries: the camera is hidden while it loads.
    staleTime: 'static',
    queryKey,
    enabled: roomId !== '',
    async queryFn() {
      const items = await withDeadline(fetchBackgrounds(roomId), BACKGROUND_LIBRARY_TIMEOUT_MS, show)
      if (items === TIMED_OUT) throw new Error('The backgrounds took too long to load.')
      return items
    },
  })
  const items = data ?? []
  const settled = isError ? 'failed' : 'loaded'
  const library: BackgroundLibrary = { status: isFetching ? 'loading' : settled, items }
  return {
    library,
    reload: () => void refetch(),
    putFirst(item: BackgroundChoice) {
      show([item, ...items.filter(({ id }) => id !== item.id)])
      // The others are still missing.
      if (isError) void refetch()
    },
  }
}
