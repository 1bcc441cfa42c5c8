import { createContext, use } from 'react'
import type { OpenViewerSession } from '../join/OpenViewerSession'

export const ViewerSessionContext = createContext<OpenViewerSession | null>(null)

/** The session of the attendee who watches. It never changes while they do. */
export function useViewerSession(): OpenViewerSession {
  const viewer = use(ViewerSessionContext)
  if (!viewer) throw new Error('This part of the Viewer is shown outside of a viewer session.')
  return viewer
}
