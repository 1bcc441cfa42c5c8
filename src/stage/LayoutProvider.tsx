/*
 * Holds the studio's layout and item lists in one store per provider and hands them, together with
 * the functions that change them, to the components below through a context. An action computes
 * new lists from the current ones and patches the store; useLive brings the result into the
 * provider's render, which renews the context value. Items are matched by id alone.
 */
import { createContext, type ReactNode, use, useMemo, useState } from 'react'
import { createLiveRecord } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'

interface StageItem {
  /** "local" stands for the local camera. */
  id: string
  [field: string]: unknown
}

interface LayoutLists {
  currentLayout: string
  stageItems: readonly StageItem[]
  availableItems: readonly StageItem[]
}

const LIVESTREAM_BARS_PX = 60 + 160

/**
 * An id that is already listed keeps its entry and place: the new item's fields are ignored and
 * the same array is returned.
 */
const withItem = (items: readonly StageItem[], item: StageItem) =>
  items.some(({ id }) => id === item.id) ? items : [...items, item]

const withoutItem = (items: readonly StageItem[], id: string) => items.filter((item) => item.id !== id)

/**
 * Example: a window 1024 wide and 800 high leaves 800 - 56 = 744 pixels, and with type=livestream
 * in the address 744 - 220 = 524. The window is measured at the call, so a caller has to ask again
 * after a resize.
 */
function calculateCanvasHeight(): number {
  const topBar = window.innerWidth >= 768 ? 56 : 48
  const isLivestream = new URLSearchParams(location.search).get('type')?.toLowerCase() === 'livestream'
  return window.innerHeight - topBar - (isLivestream ? LIVESTREAM_BARS_PX : 0)
}

function createLayoutStore() {
  const lists = createLiveRecord<LayoutLists>({ currentLayout: 'solo', stageItems: [], availableItems: [] })
  // Starts from the store's lists at the time of the call, not those of the last render, so
  // several actions in one event build on each other.
  const change = (members: (now: LayoutLists) => Partial<LayoutLists>) => lists.patch(members(lists.get()))
  const actions = {
    addToStage: (item: StageItem) =>
      change(({ stageItems, availableItems }) => ({
        stageItems: withItem(stageItems, item),
        availableItems: withoutItem(availableItems, item.id),
      })),
    removeFromStage: (id: string) =>
      change(({ stageItems, availableItems }) => {
        const rest = withoutItem(stageItems, id)
        if (id !== 'local') return { stageItems: rest, availableItems: withoutItem(availableItems, id) }
        // The entry is taken from the stage list so that changes made by updateStageItem, such as
        // a name, survive the move. If the camera is not on stage, the available list stays as it
        // is.
        const camera = stageItems.find((item) => item.id === id)
        return {
          stageItems: rest,
          availableItems: camera ? withItem(availableItems, camera) : availableItems,
        }
      }),
    updateStageItem(id?: string, changes?: Partial<StageItem>) {
      if (!id || !changes) return
      const merge = (item: StageItem) => (item.id === id ? { ...item, ...changes } : item)
      change((now) => ({
        stageItems: now.stageItems.map(merge),
        availableItems: now.availableItems.map(merge),
      }))
    },
    addAvailableItem: (item: StageItem) =>
      change(({ availableItems }) => ({ availableItems: withItem(availableItems, item) })),
    switchLayout: (currentLayout: string) => lists.patch({ currentLayout }),
    calculateCanvasHeight,
  }
  return { lists, actions }
}

export type StudioLayoutState = LayoutLists & ReturnType<typeof createLayoutStore>['actions']

const LayoutContext = createContext<StudioLayoutState | null>(null)

/** Keeps the chosen layout and the lists of what is on stage and what may be put there. */
export function LayoutProvider({ children }: { children: ReactNode }) {
  // The function is passed, not called, so later renders keep the first store and its lists.
  const [{ lists, actions }] = useState(createLayoutStore)
  const now = useLive(lists)
  // The actions keep their identity, so the context value changes only when the lists do.
  const state = useMemo(() => ({ ...now, ...actions }), [now, actions])
  return <LayoutContext value={state}>{children}</LayoutContext>
}

/** The state of the nearest `LayoutProvider`. */
export function useStudioLayout(): StudioLayoutState {
  const state = use(LayoutContext)
  if (!state) throw new Error('useStudioLayout must be used within LayoutProvider')
  return state
}
