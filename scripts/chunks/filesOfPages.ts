import type { Rolldown } from 'vite'
import { withImports } from './withImports'

/**
 * Pages that people often open first, by a link, when their browser has loaded nothing of ours yet.
 */
export const PAGES = {
  login: '/src/auth/sign-in/LoginPage.tsx',
  signup: '/src/auth/sign-up/SignUpPage.tsx',
  register: '/src/public/register/RegisterPage.tsx',
  eventlanding: '/src/public/event-landing/EventLandingPage.tsx',
  waitingroom: '/src/attendee/waiting-room/WaitingRoomPage.tsx',
  viewer: '/src/attendee/viewer/ViewerPage.tsx',
  studio: '/src/studio/gate/StudioRouteGate.tsx',
  /**
   * What a room's link also needs: the prejoin screen, or the live page after a reload during a
   * meeting.
   */
  prejoin: '/src/studio/gate/screens/StudioPrejoin.tsx',
  live: '/src/studio/StudioPage.tsx',
  /** What live pages also need if their link names an event. */
  event: '/src/entry/event-gate/EventCheck.tsx',
}

/**
 * Loaded by every page that requests data with the query cache. These are all except the sign-in
 * pages.
 */
const QUERY_CACHE = '/src/app/inQueries.tsx'
const DOORS = ['login', 'signup']

export interface PageFiles {
  files: string[]
  /** For each page, which of the files it needs besides the application itself. */
  pages: Record<string, number[]>
}

/**
 * Finds the files that the page of a link will need, so that they can load at the same time as the
 * application.
 */
export function filesOfPages(bundle: Rolldown.OutputBundle): PageFiles {
  const chunks = Object.values(bundle).filter((file) => file.type === 'chunk')
  const files: string[] = []
  const numberOf = (file: string) => (files.includes(file) ? files.indexOf(file) : files.push(file) - 1)
  const application = withImports(
    bundle,
    chunks.filter(({ isEntry }) => isEntry),
  )
  const pages = Object.entries(PAGES).map(([page, source]) => {
    const sources = DOORS.includes(page) ? [source] : [source, QUERY_CACHE]
    const isStart = (id: string) => sources.some((one) => id.endsWith(one))
    const starts = chunks.filter(({ moduleIds }) => moduleIds.some(isStart))
    const needed = withImports(bundle, starts)
    const own = [...needed].filter((chunk) => !application.has(chunk))
    const styles = own.flatMap(({ viteMetadata }) => [...(viteMetadata?.importedCss ?? [])])
    return [page, [...own.map(({ fileName }) => fileName), ...styles].map(numberOf)] as const
  })
  return { files, pages: Object.fromEntries(pages) }
}
