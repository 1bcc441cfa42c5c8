import { type AnyRecord, firstText, recordOf } from '@protocol/fields'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import { createPageUrl } from '@/lib/links/pageUrl'
import { parseUrl } from '@/lib/links/parseUrl'
import { readStorageItem, removeStorageItem, STORAGE_KEYS, writeStorageItem } from '@/lib/platform/storage'
import { firstParam } from '../identity/viewerAddress'
import { makeViewerSessionId } from '../identity/viewerSession'
import { carriedParams } from '../join/exitAddresses'

const WAITING_ROOM_HANDOFF_PARAMS =
  'room meeting type webinarId webinar_id email r token registrationToken registration_token eventName panel name switch'.split(
    ' ',
  )
const RESERVED_ROOM_PATH_SEGMENTS = ['', 'studio', 'viewer', 'waitingroom', 'register', 'login']

const SESSION_KEY = 'halvo-waiting-room-viewer-session'
const NAME_KEY = 'halvo-prejoin-name'
const prejoinKey = (lookupKey: string) => `halvo-waiting-room-prejoin-complete:${lookupKey}`

/** One id for all waiting rooms of this tab. */
export function getWaitingRoomViewerSessionId(): string {
  const id = readStorageItem('sessionStorage', SESSION_KEY) || makeViewerSessionId()
  writeStorageItem('sessionStorage', SESSION_KEY, id)
  return id
}

const passedBy = (registrationToken: string) => registrationToken || 'true'

/** The name under which somebody has passed this webinar's prejoin screen by this link; null until they have. */
export const readPrejoinName = (lookupKey: string, registrationToken: string): string | null =>
  readStorageItem('sessionStorage', prejoinKey(lookupKey)) === passedBy(registrationToken)
    ? (readStorageItem('sessionStorage', NAME_KEY) ?? '')
    : null

/**
 * Call this when somebody gives their name. If the last person in this tab had another name, this
 * one gets a new id, and none of the other's seats.
 */
export function beginWaiting(name: string): void {
  const former = readStorageItem('sessionStorage', NAME_KEY)
  if (former && !mayBeNamesOfOne(former, name)) removeStorageItem('sessionStorage', SESSION_KEY)
}

export function notePassedPrejoin(lookupKey: string, registrationToken: string, name: string): void {
  const entries = {
    [prejoinKey(lookupKey)]: passedBy(registrationToken),
    [STORAGE_KEYS.prejoinComplete]: 'true',
    'halvo-prejoin-camera-on': 'false',
    [NAME_KEY]: name,
  }
  for (const [key, value] of Object.entries(entries)) writeStorageItem('sessionStorage', key, value)
}

export const forgetPassedPrejoin = (lookupKey: string): void =>
  removeStorageItem('sessionStorage', prejoinKey(lookupKey))

/** The room that a link names by its path alone, as "/demo" does. */
function roomSlugOf(link: URL | null): string {
  const [slug = '', ...more] = link?.pathname.split('/').filter(Boolean) ?? []
  const name = new URLSearchParams(`slug=${slug}`).get('slug')?.trim() ?? ''
  return more.length > 0 || RESERVED_ROOM_PATH_SEGMENTS.includes(name.toLowerCase()) ? '' : name
}

/**
 * The Viewer's address for a webinar. Parameters in the webinar's own link replace those of the
 * present address. Only that link's path and query are used.
 */
export function buildWaitingRoomViewerUrl(
  webinar: AnyRecord | null,
  search = window.location.search,
): string {
  const record = recordOf(webinar)
  const link = parseUrl(firstText(record, 'meeting_link', 'meetingLink'), window.location.origin)
  const ofLink = new URLSearchParams(carriedParams(WAITING_ROOM_HANDOFF_PARAMS, link?.search ?? ''))
  const query = new URLSearchParams({
    ...Object.fromEntries(carriedParams(WAITING_ROOM_HANDOFF_PARAMS, search)),
    ...Object.fromEntries(ofLink),
  })
  const room =
    firstParam(query, 'room', 'meeting') || roomSlugOf(link) || firstText(record, 'room_id', 'roomId')
  const webinarId = firstParam(query, 'webinarId', 'webinar_id') || firstText(record, 'id', '_id')
  if (room) query.set('room', room)
  query.set('type', 'webinar')
  if (webinarId) query.set('webinarId', webinarId)
  query.delete('webinar_id')
  return `${createPageUrl('Viewer')}?${query}`
}

/** A scheduled meeting has no audience: people go directly to its room. */
export function meetingRoomUrl(roomId: string): string {
  const carried = carriedParams(WAITING_ROOM_HANDOFF_PARAMS).filter(
    ([name]) => !['webinar_id', 'webinarId', 'meeting'].includes(name),
  )
  const query = new URLSearchParams({ ...Object.fromEntries(carried), room: roomId, type: 'meeting' })
  return `/${encodeURIComponent(roomId)}?${query}`
}
