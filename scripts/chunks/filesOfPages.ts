import type { Rolldown } from 'vite'
import { withImports } from './withImports'

/** Pages that people open for the first time by a link, with nothing of ours in their browser. */
export const PAGES = {
  login: '/src/auth/sign-in/LoginPage.tsx',
  signup: '/src/auth/sign-up/SignUpPage.tsx',
  register: '/src/public/register/RegisterPage.tsx',
  eventlanding: '/src/public/event-landing/EventLandingPage.tsx',
  waitingroom: '/src/attendee/waiting-room/WaitingRoomPage.tsx',
  viewer: '/src/attendee/viewer/ViewerPage.tsx',
  studio: '/src/studio/gate/StudioRouteGate.tsx',
  /** What a room's link needs besides: the prejoin screen, or after a reload in a meeting the live page. */
  prejoin: '/src/studio/gate/screens/StudioPrejoin.tsx',
  live: '/src/studio/StudioPage.tsx',
  /** What the live pages need besides when their link names an event. */
  event: '/src/entry/event-gate/EventCheck.tsx',
}

/** Comes with the first page that asks the API through the query cache: all of these but the doors. */
const QUERY_CACHE = '/src/app/inQueries.tsx'
const DOORS = ['login', 'signup']

export interface PageFiles {
  files: string[]
  /** For each page, which of the files it needs besides the application itself. */
  pages: Record<string, number[]>
}

/** Says which files of a build the page of a link will ask for, so that they can load beside the application. */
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
