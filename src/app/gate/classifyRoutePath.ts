import { isPublicPath, MAIN_PAGE, segmentsOf } from '@protocol/addressBook'

export interface RouteClass {
  /** The page behind the address, in lower case; empty for an address that no route can match. */
  currentPageKey: string
  /** Whether the page opens for visitors who are not signed in. */
  isPublicPage: boolean
  isRootPath: boolean
}

const SHARED_PAGES: Readonly<Record<string, string>> = {
  shared: 'sharedpresentation',
  recording: 'replay',
  'recording-preview': 'replay',
}

function pageKeyOf([first = MAIN_PAGE, second, third]: readonly string[]): string {
  const segment = first.toLowerCase()
  if (segment === 'shared' && second?.toLowerCase() === 'clip' && third) return 'sharedclip'
  return (second && SHARED_PAGES[segment]) || segment
}

/** What the route gate needs to know about an address. An agency's own site opens with its public sales page. */
export function classifyRoutePath(pathname: string, isAgencySite = false): RouteClass {
  const segments = segmentsOf(pathname)
  if (!segments) return { currentPageKey: '', isPublicPage: false, isRootPath: false }
  const isRootPath = segments.length === 0
  return {
    currentPageKey: pageKeyOf(segments),
    isPublicPage: isRootPath ? isAgencySite : isPublicPath(pathname),
    isRootPath,
  }
}
