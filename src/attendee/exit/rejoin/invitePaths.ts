import { isReservedPathSegment } from '@/lib/links/isReservedPathSegment'
import { parseUrl } from '@/lib/links/parseUrl'
import { validateRoomLink } from '@/lib/links/roomLink'
import { firstParam } from '../../identity/viewerAddress'
import type { ExitParams } from '../exitParams'

/** What a path into a room names. */
export interface InviteRoute {
  /** "webinar", "studio", "viewer", "vanity", or the first segment of any other path. */
  route: string
  roomSelector: string
  webinarSelector: string
}

/** The names that the exit page's address gives the session's room. */
export type ExitRoomNames = Pick<ExitParams, 'roomId' | 'meetingId' | 'roomDocumentId'>

function splitPath(path: string) {
  const url = parseUrl(path, 'https://page.invalid')
  const segments = url?.pathname.split('/').filter(Boolean) ?? []
  const query = url?.searchParams ?? new URLSearchParams()
  return {
    segments,
    page: segments[0]?.toLowerCase() ?? '',
    first: (...names: string[]) => firstParam(query, ...names),
  }
}

/** Whether a text is the id of a record on the server, as opposed to a room's name. */
export const isRecordId = (value: string): boolean => /^[\da-f]{24}$/i.test(value.trim())

/** Record ids are the same in any letter case; names are left alone. */
export const normalizeRecordId = (value: string): string =>
  isRecordId(value) ? value.trim().toLowerCase() : value.trim()

/** Which room and webinar a path names. */
export function parseInvitePath(path: string): InviteRoute {
  const { segments, page, first } = splitPath(path)
  const [firstSegment = '', secondSegment = ''] = segments
  const named = (route: string, roomSelector: string) => ({
    route,
    roomSelector,
    webinarSelector: first('webinarId', 'webinar_id'),
  })
  if (page === 'webinar' && segments.length === 3)
    return named(page, first('room', 'meeting') || secondSegment)
  if (page === 'studio') return named(page, first('roomId', 'room'))
  if (page === 'viewer') return named(page, first('room', 'roomId', 'meeting'))
  if (segments.length === 1) return named('vanity', first('roomId', 'room') || firstSegment)
  return { route: firstSegment, roomSelector: '', webinarSelector: '' }
}

function leadsIntoRoom(path: string): boolean {
  const { segments, page, first } = splitPath(path)
  const namesWebinar = first('webinarId', 'webinar_id') !== ''
  if (page === 'webinar') return segments.length === 3 && segments[2]?.toLowerCase() === 'event'
  if (segments.length !== 1) return false
  if (page === 'studio')
    return !!first('room', 'roomId') || (namesWebinar && first('type').toLowerCase() === 'webinar')
  if (page === 'viewer') return !!first('room', 'roomId', 'meeting') || namesWebinar
  return !isReservedPathSegment(page)
}

function leadsIntoWaitingRoom(path: string): boolean {
  const { segments, page, first } = splitPath(path)
  return segments.length === 1 && page === 'waitingroom' && first('room') !== ''
}

function acceptPath(inviteUrl: string, isAccepted: (path: string) => boolean): string | null {
  const { path } = validateRoomLink(inviteUrl)
  return path?.startsWith('/') && isAccepted(path) ? path : null
}

/** The invite as a path of this application, when it leads into a room. */
const rejoinableRoomPath = (inviteUrl: string): string | null => acceptPath(inviteUrl, leadsIntoRoom)

/** As `rejoinableRoomPath`; a webinar's waiting room counts too. */
export const rejoinOrWaitingRoomPath = (inviteUrl: string): string | null =>
  rejoinableRoomPath(inviteUrl) ?? acceptPath(inviteUrl, leadsIntoWaitingRoom)

function inviteIdentifiers(path: string): { rooms: string[]; webinars: string[] } {
  const { roomSelector, webinarSelector } = parseInvitePath(path)
  const normalize = (...ids: string[]) => ids.map(normalizeRecordId).filter(Boolean)
  return { rooms: normalize(roomSelector), webinars: normalize(webinarSelector) }
}

const listSessionIds = ({ roomId, meetingId, roomDocumentId }: ExitRoomNames): string[] =>
  [roomId, meetingId, roomDocumentId].map(normalizeRecordId).filter(Boolean)

/** False when the invite has the id of another room. Names don't count: they may be of any id. */
function inviteMatchesSession(path: string, ids: ExitRoomNames): boolean {
  const { rooms, webinars } = inviteIdentifiers(path)
  const own = listSessionIds(ids)
  if (rooms.length + webinars.length === 0) return true
  return own.length > 0 && rooms.every((room) => !isRecordId(room) || own.includes(room))
}

/** Whether only the server can tell that the invite leads to the session's room. */
export function inviteNeedsIdentityProof(path: string, ids: ExitRoomNames): boolean {
  const { rooms, webinars } = inviteIdentifiers(path)
  const own = listSessionIds(ids)
  return [...rooms, ...webinars].some((id) => !own.includes(id))
}

/** The invite's path when it leads into this session's room, as far as the address can tell. */
export function ownRoomPath(params: ExitParams): string | null {
  const path = rejoinableRoomPath(params.inviteUrl)
  return path && inviteMatchesSession(path, params) ? path : null
}
