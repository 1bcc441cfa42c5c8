import { useCallback, useEffect, useMemo, useReducer, useState } from 'react'
import { getServerNow, subscribeServerClock } from '@/realtime/room/socket/serverClock'
import {
  isLiveItemVisible,
  liveItemRemainingMs,
  toLiveElementModel,
  type LiveElementItem,
} from '../model/liveElementModel'

const CLOCK_TICK_MS = 500

export interface LiveElementEntry {
  element: object
  /** Shown to this person alone. */
  preview?: boolean
}

/** The models of a list of elements. A new list with the same content keeps them, and so every card and its motion. */
export function useLiveItems(entries: readonly LiveElementEntry[]): LiveElementItem[] {
  const json = JSON.stringify(entries)
  return useMemo(
    () =>
      (JSON.parse(json) as LiveElementEntry[]).flatMap(({ element, preview = false }) => {
        const model = toLiveElementModel(element)
        return model ? [{ model, preview }] : []
      }),
    [json],
  )
}

/** The items without the talking points whose time is up. */
export function useVisibleLiveItems(items: readonly LiveElementItem[]): LiveElementItem[] {
  const [checks, setChecks] = useState(0)
  const visible = useMemo(() => {
    const now = getServerNow()
    return items.filter((item) => isLiveItemVisible(item, now))
    // oxlint-disable-next-line react-hooks/exhaustive-deps -- time has passed whenever `checks` moves
  }, [items, checks])

  useEffect(() => {
    const waits = visible.flatMap((item) => liveItemRemainingMs(item, getServerNow()) ?? [])
    const checkAgain = () => setChecks((count) => count + 1)
    const timer = waits.length > 0 ? setTimeout(checkAgain, Math.min(...waits)) : undefined
    const hasTalkingPoint = items.some(({ model }) => model.key === 'talk')
    const unsubscribe = hasTalkingPoint ? subscribeServerClock(checkAgain) : undefined
    return () => {
      clearTimeout(timer)
      unsubscribe?.()
    }
  }, [items, visible])
  return visible
}

/** The items that have left the list and are still drawn, until `drop` says that their exit has ended. */
export function useLeavingLiveItems(
  items: readonly LiveElementItem[],
): [readonly LiveElementItem[], (id: string) => void] {
  const [known, setKnown] = useState({ items, gone: [] as readonly LiveElementItem[] })
  if (known.items !== items) {
    const hasLeft = ({ model }: LiveElementItem) => !items.some((item) => item.model.id === model.id)
    setKnown({ items, gone: [...known.gone, ...known.items].filter(hasLeft) })
  }
  const drop = useCallback((id: string) => {
    setKnown((before) => ({ ...before, gone: before.gone.filter(({ model }) => model.id !== id) }))
  }, [])
  return [known.gone, drop]
}

/** The server's time, drawn anew twice a second; 0 for a card that shows no clock. */
export function useServerNow(isRunning: boolean): number {
  const [, tick] = useReducer((ticks: number) => ticks + 1, 0)
  useEffect(() => {
    if (!isRunning) return undefined
    const clock = setInterval(tick, CLOCK_TICK_MS)
    return () => clearInterval(clock)
  }, [isRunning])
  return isRunning ? getServerNow() : 0
}
