import { createContext, use } from 'react'
import type { ViewerVisit } from '../join/ViewerVisit'

export const ViewerSessionContext = createContext<ViewerVisit | null>(null)

/** The visit of the attendee who watches. It never changes while they do. */
export function useViewerSession(): ViewerVisit {
  const visit = use(ViewerSessionContext)
  if (!visit) throw new Error('This part of the Viewer is shown outside of a visit.')
  return visit
}
