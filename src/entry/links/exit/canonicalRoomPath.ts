/** The parameters that say which room an address leads to, and as what. */
const ROOM_PATH_PARAMS = [
  'roomId',
  'room',
  'meeting',
  'type',
  'webinarId',
  'webinar_id',
  'guest',
  'guestIntent',
  'host',
] as const

type RoomPathParam = (typeof ROOM_PATH_PARAMS)[number]

export interface RoomLocation {
  pathname: string
  search?: string
  /** The room that the page is in, for an address that doesn't name it. */
  roomKey?: string | null
  isGuest?: boolean
}

/** The parameter in which a page expects its room; null where the path itself names it. */
function roomParamOf(pathname: string): RoomPathParam | null {
  if (/^\/studio\/?$/i.test(pathname)) return 'roomId'
  return /^\/viewer\/?$/i.test(pathname) ? 'room' : null
}

/**
 * A room's address with only the parameters listed above. Two addresses of one place give the same
 * text, so it also serves as a key in storage.
 */
export function canonicalRoomPath({ pathname, search = '', roomKey, isGuest = false }: RoomLocation): string {
  const given = new URLSearchParams(search)
  const namesRoom = ['roomId', 'room', 'meeting'].some((name) => given.get(name))
  const missingParam = namesRoom ? null : roomParamOf(pathname)
  const valueOf = (name: RoomPathParam): string => {
    if (isGuest && name === 'guest') return 'true'
    if (isGuest && name === 'host') return ''
    return given.get(name) || (name === missingParam && roomKey) || ''
  }
  const kept = new URLSearchParams(
    ROOM_PATH_PARAMS.map((name) => [name, valueOf(name)]).filter(([, value]) => value),
  )
  const path = pathname.replace(/\/+$/, '') || '/'
  return kept.size > 0 ? `${path}?${kept}` : path
}
