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
