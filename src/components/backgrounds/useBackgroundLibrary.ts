import { useEffect, useState } from 'react'
import type { BackgroundChoice } from './backgroundChoice'
import { normalizeBackgroundItem } from './backgroundRecords'

const BACKGROUND_LIBRARY_TIMEOUT_MS = 5000

export interface BackgroundLibrary {
  readonly status: 'loading' | 'loaded' | 'failed'
  readonly items: readonly BackgroundChoice[]
}

const LOADING: BackgroundLibrary = { status: 'loading', items: [] }
const EMPTY: BackgroundLibrary = { status: 'loaded', items: [] }

const listVirtualBackgrounds = async (roomId: string) =>
  (await import('@/lib/api/integrations/virtualBackgrounds')).listVirtualBackgrounds({ roomId })

/** The pictures of a room; none without a room id. An answer that comes too late still replaces the failure. */
export function useBackgroundLibrary(scope: string, roomId: string) {
  const [known, setKnown] = useState({ scope, ...LOADING })
  const [attempt, setAttempt] = useState(0)

  useEffect(() => {
    if (!roomId) return
    let isWanted = true
    const settle = (outcome: Partial<BackgroundLibrary>) => {
      clearTimeout(timer)
      if (isWanted)
        setKnown((before) => ({ ...(before.scope === scope ? before : LOADING), scope, ...outcome }))
    }
    const timer = setTimeout(settle, BACKGROUND_LIBRARY_TIMEOUT_MS, { status: 'failed' })
    listVirtualBackgrounds(roomId).then(
      (records) =>
        settle({ status: 'loaded', items: records.flatMap((item) => normalizeBackgroundItem(item) ?? []) }),
      () => settle({ status: 'failed' }),
    )
    return () => {
      isWanted = false
      clearTimeout(timer)
    }
  }, [scope, roomId, attempt])

  const current: BackgroundLibrary = known.scope === scope ? known : LOADING
  return {
    library: roomId ? current : EMPTY,
    reload: () => {
      setKnown({ ...current, scope, status: 'loading' })
      setAttempt(attempt + 1)
    },
    putFirst: (item: BackgroundChoice) =>
      setKnown((before) => ({
        ...before,
        items: [item, ...before.items.filter(({ id }) => id !== item.id)],
      })),
  }
}
