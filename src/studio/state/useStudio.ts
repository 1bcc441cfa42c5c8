import { createContext, use } from 'react'
import { useLive } from '@/lib/live/useLive'
import type { Studio } from './Studio'
import type { StudioRole } from './StudioRole'

export const StudioContext = createContext<Studio | null>(null)

/** The page's store. It never changes; show one of its slices with `useLive(studio.slice, select)`. */
export function useStudio(): Studio {
  const studio = use(StudioContext)
  if (!studio) throw new Error('useStudio must be used within StudioPage')
  return studio
}

/** What this person is in the room and may do there. */
export const useStudioRole = (): StudioRole => useLive(useStudio().role)
