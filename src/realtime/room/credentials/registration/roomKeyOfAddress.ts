import { parseUrl } from '@/lib/links/parseUrl'

const ROOM_PARAMETERS = ['room', 'roomId', 'meetingId', 'meeting']
/** Pages of the live room whose path names no room by itself. */
const ROOMLESS_PAGES = ['viewer', 'waitingroom', 'webinar', 'exitpage']

function decodeSegment(segment: string): string {
  try {
    return decodeURIComponent(segment).toLowerCase()
  } catch {
    return segment.toLowerCase()
  }
}

/** The room that an address of the application leads to, in lower case; empty when it names none. */
export function roomKeyOfAddress(address: string): string {
  const url = parseUrl(address, window.location.href)
  if (!url) return ''
  const named = ROOM_PARAMETERS.map((name) => url.searchParams.get(name)?.trim()).find(Boolean)
  if (named) return named.toLowerCase()
  const segments = url.pathname.split('/').filter(Boolean).map(decodeSegment)
  const [first = '', second = ''] = segments
  if (first === 'webinar') return second
  return segments.length === 1 && !ROOMLESS_PAGES.includes(first) ? first : ''
}
