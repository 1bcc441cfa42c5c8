import { useIsCompactLayout, useMediaQuery } from '@/lib/look/mediaQueries'

/** "desk" has room for everything at once; a phone shows one thing at a time, upright or on its side. */
export type StudioLayout = 'desk' | 'upright' | 'sideways'

/** How the page is arranged in this window. */
export function useStudioLayoutKind(): StudioLayout {
  const isCompact = useIsCompactLayout()
  // A narrow page is upright in any shape: its open keyboard can leave more width than height.
  const isSideways = useMediaQuery('(orientation: landscape) and (max-height: 30em) and (min-width: 30em)')
  if (!isCompact) return 'desk'
  return isSideways ? 'sideways' : 'upright'
}
