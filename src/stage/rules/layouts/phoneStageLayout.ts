import { BUILD_ENV } from '@/lib/settings/buildEnv'
import { STAGE_LAYOUTS, type LayoutCategory } from './layoutLibrary'

/** Phones use these instead of layouts with too many parts. Each shows everybody. */
const PHONE_LAYOUTS: Record<LayoutCategory, { simple: string; screenShare?: string }> = {
  meeting: { simple: 'gallery', screenShare: 'screen_filmstrip' },
  webinar: { simple: 'panel', screenShare: 'content_host_pip' },
  live: { simple: 'live_panel' },
}

/** The layout itself, or a simpler one where it has many cameras or a narrow overlay at the right. */
export function phoneStageLayout(layoutId: string, { hasScreenShare = false } = {}): string {
  const layout = STAGE_LAYOUTS.find(({ id }) => id === layoutId)
  if (!layout || BUILD_ENV.DISABLE_MOBILE_LAYOUT === '1') return layoutId
  const { simple, screenShare } = PHONE_LAYOUTS[layout.category]
  if (hasScreenShare && screenShare) return screenShare
  const { cameras = [], overlays = [] } = layout.regions
  return cameras.length > 2 || overlays.some(({ area }) => area.w < 50 && area.x > 40) ? simple : layoutId
}
