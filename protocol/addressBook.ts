/**
 * Every first path segment of this site and what it means. The route table, the route gate, the room-link
 * check, room names and the boot scripts all read this one table, so they cannot disagree.
 *
 * | kind     | signed out | pasted as a room link | |
 * | -------- | ---------- | --------------------- | --- |
 * | member   | no         | refused               | page of the signed-in application |
 * | door     | yes        | refused               | way into an account; shown even while a session screen is due |
 * | invite   | yes        | followed              | a door that people are sent a link to |
 * | open     | yes        | refused               | application page that needs no account |
 * | link     | yes        | followed              | page that people reach by a link they were sent |
 * | room     | yes        | followed              | room page: its tab stays neutral until the owner's brand is known |
 * | owner    | yes        | followed              | page in the brand of the event's owner |
 * | host     | no         | refused               | answered by the server, never by a page |
 */
type AddressKind = 'member' | 'door' | 'invite' | 'open' | 'link' | 'room' | 'owner' | 'host'

const PAGES = {
  Login: 'door',
  SignUp: 'door',
  ForgotPassword: 'door',
  ResetPassword: 'door',
  Admin: 'member',
  Dashboard: 'member',
  AdminAffiliates: 'member',
  AffiliateDashboard: 'member',
  CoHostDashboard: 'member',
  ConversionTracking: 'open',
  EventLanding: 'owner',
  ExitPage: 'room',
  Home: 'member',
  Landing: 'member',
  MeetingNotes: 'member',
  Members: 'member',
  NewEvent: 'member',
  Onboarding: 'member',
  Register: 'owner',
  Replay: 'link',
  RewardsAdmin: 'member',
  Setup: 'open',
  SharedClip: 'link',
  SharedPresentation: 'link',
  Studio: 'room',
  UserEvents: 'member',
  Viewer: 'room',
  WaitingRoom: 'owner',
  WebinarLanding: 'owner',
  WebinarPublicLanding: 'link',
  PostEventReplay: 'owner',
  Checkout: 'open',
  CheckoutSuccess: 'open',
  PromoLanding: 'open',
  WhitelabelReferralRedirect: 'open',
} as const satisfies Record<string, AddressKind>

/** First segments with a route of their own, and names that old links still carry. */
const OTHER_SEGMENTS: Readonly<Record<string, AddressKind>> = {
  agency: 'member',
  adminrecording: 'member',
  brandkiteditor: 'member',
  r: 'open',
  recordingrender: 'open',
  invite: 'invite',
  'agency-sales': 'link',
  contracts: 'link',
  handoff: 'link',
  mfa: 'link',
  oauth: 'link',
  recording: 'link',
  'recording-preview': 'link',
  shared: 'link',
  'text-updates': 'link',
  webinar: 'link',
  api: 'host',
  assets: 'host',
  fonts: 'host',
  health: 'host',
  local: 'host',
  'socket.io': 'host',
  static: 'host',
}

/** Name of a page in the page registry; its address is a slash and this name. */
export type PageKey = keyof typeof PAGES

export const PAGE_KEYS = Object.keys(PAGES) as PageKey[]

/** The page that the root address opens. */
export const MAIN_PAGE: PageKey = 'Dashboard'

const KIND_OF_SEGMENT = new Map<string, AddressKind>([
  ...Object.entries(OTHER_SEGMENTS),
  ...Object.entries(PAGES).map(([key, kind]) => [key.toLowerCase(), kind] as const),
])

function kindOf(segment: string): AddressKind | undefined {
  return KIND_OF_SEGMENT.get(segment.toLowerCase())
}

/** Pages for developers only: "/__kit" and the like. */
function isDevSegment(segment: string): boolean {
  return segment.startsWith('__')
}

/** Whether a first path segment is taken, so that no room can have it as its name. */
export function isTakenSegment(segment: string): boolean {
  return segment === '' || isDevSegment(segment) || kindOf(segment) !== undefined
}

/** Whether a pasted link with this first segment leads to something other than a room or an attendee page. */
export function isUnjoinableSegment(segment: string): boolean {
  const kind = kindOf(segment)
  return isDevSegment(segment) || kind === 'member' || kind === 'door' || kind === 'open' || kind === 'host'
}

/** The decoded segments of a path; null for a path that no route can match. */
export function segmentsOf(pathname: string): string[] | null {
  // Routes match with any number of slashes at the end.
  const inner = pathname.replace(/(?<!\/)\/+$/, '').replace(/^\//, '')
  if (inner === '') return []
  try {
    const segments = inner.split('/').map(decodeURIComponent)
    return segments.includes('') ? null : segments
  } catch {
    return null
  }
}

/** Whether the path is a plain room link: one segment that no page has taken. */
export function isRoomLinkPath(pathname: string): boolean {
  const segments = segmentsOf(pathname)
  return segments?.length === 1 && !isTakenSegment(segments[0] ?? '')
}

/** Whether visitors without an account may open the path. The root is not public. */
export function isPublicPath(pathname: string): boolean {
  const first = segmentsOf(pathname)?.[0]
  if (first === undefined) return false
  const kind = kindOf(first)
  return isRoomLinkPath(pathname) || isDevSegment(first) || (!!kind && kind !== 'member' && kind !== 'host')
}

/** Whether the path is a way into an account, which no session screen may cover. */
export function isDoorPath(pathname: string): boolean {
  const kind = kindOf(segmentsOf(pathname)?.[0] ?? '')
  return kind === 'door' || kind === 'invite'
}

/** Whether the path enters a room: a room page, a room link, or the older webinar link. */
export function isRoomEntryPath(pathname: string): boolean {
  const segments = segmentsOf(pathname)
  const first = segments?.[0] ?? ''
  if (segments?.length === 1) return kindOf(first) === 'room' || !isTakenSegment(first)
  return segments?.length === 3 && first.toLowerCase() === 'webinar' && segments[2]?.toLowerCase() === 'event'
}

/** Whether the page shows the brand of the event's owner instead of ours. */
export function isOwnerPagePath(pathname: string): boolean {
  const segments = segmentsOf(pathname)
  return segments?.length === 1 && kindOf(segments[0] ?? '') === 'owner'
}

/** A host shows their event's page in sites of their own. */
const FRAMED_BY_ANYBODY: readonly string[] = ['eventlanding']

/**
 * Public pages that do something for their person as soon as they open, or on which a press signs, gives access or
 * leads into a visit. Other things on a stage could cover them, so that people press what they have not read.
 */
const FRAMED_BY_NOBODY: readonly string[] = ['waitingroom', 'oauth', 'contracts', 'handoff', 'mfa']

/**
 * Who may show the page within one of theirs. "ourselves" means pages of this site: a host may put any address of ours
 * on stage, and each person's page then opens it with their own account, and with their own place in the session.
 */
export function framersOf(pathname: string): 'anybody' | 'ourselves' | 'nobody' {
  const segments = segmentsOf(pathname)
  if (!segments) return 'nobody'
  const first = segments[0]?.toLowerCase()
  // The root only leads on to another page.
  if (first === undefined) return 'ourselves'
  if (segments.length === 1 && FRAMED_BY_ANYBODY.includes(first)) return 'anybody'
  const kind = kindOf(first)
  const isForVisitors = kind === 'open' || kind === 'link' || kind === 'owner'
  return isForVisitors && !FRAMED_BY_NOBODY.includes(first) ? 'ourselves' : 'nobody'
}
