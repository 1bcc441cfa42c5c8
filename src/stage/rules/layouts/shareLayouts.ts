type LayoutId = string | null | undefined

/** The layouts that are made for a shared screen. */
const SHARE_LAYOUT_IDS: readonly string[] = [
  'screen_thumbnails',
  'screen_filmstrip',
  'screen_share',
  'workshop',
  'content_focus',
  'content_host_pip',
]

export const DEFAULT_SHARE_LAYOUT = 'screen_thumbnails'

export const isShareLayout = (layoutId: LayoutId) => SHARE_LAYOUT_IDS.includes(layoutId ?? '')

export interface ShareLayoutState {
  selectedLayout: string
  /** The layout that comes back when the share ends. */
  savedLayoutBeforeShare: string | null
}

/** Moves to a share layout when a share starts, and back when it ends. Feed each result into the next call. */
export function layoutForShareState(
  currentLayout: string,
  savedLayoutBeforeShare: LayoutId,
  screenShareActive: boolean,
): ShareLayoutState {
  const earlier = savedLayoutBeforeShare || currentLayout
  if (!screenShareActive) return { selectedLayout: earlier, savedLayoutBeforeShare: null }
  const staysAsItIs = savedLayoutBeforeShare || isShareLayout(currentLayout)
  return {
    selectedLayout: staysAsItIs ? currentLayout : DEFAULT_SHARE_LAYOUT,
    savedLayoutBeforeShare: earlier,
  }
}

interface LayoutWish {
  requestedLayout: LayoutId
  currentLayout: string
  screenShareActive: boolean
  savedLayoutBeforeShare?: LayoutId
  defaultShareLayout?: string
  /** The share must stay in view, whatever is asked for. */
  preserveActiveShare?: boolean
  preservePersonalLayout?: boolean
}

/** What becomes of a layout that somebody picks: during a share the wish may have to wait for its end. */
export function chooseLayoutDuringShare(
  wish: LayoutWish,
): ShareLayoutState & { layoutToEmit: string | null } {
  const { requestedLayout, currentLayout, defaultShareLayout = DEFAULT_SHARE_LAYOUT } = wish
  const saved = wish.savedLayoutBeforeShare || null
  if (!requestedLayout)
    return { selectedLayout: currentLayout, savedLayoutBeforeShare: saved, layoutToEmit: null }
  const granted = { selectedLayout: requestedLayout, layoutToEmit: requestedLayout }
  if (!wish.screenShareActive) return { ...granted, savedLayoutBeforeShare: null }
  if (!wish.preserveActiveShare) return { ...granted, savedLayoutBeforeShare: saved || currentLayout || null }
  const shown = wish.preservePersonalLayout
    ? currentLayout
    : ([requestedLayout, currentLayout].find(isShareLayout) ?? defaultShareLayout)
  return {
    selectedLayout: shown,
    savedLayoutBeforeShare: requestedLayout,
    layoutToEmit: shown === currentLayout ? null : shown,
  }
}
