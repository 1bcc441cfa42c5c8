import { isRecord, trimmedTextOf } from '@protocol/fields'
import { ApiError } from '@/lib/api/ApiError'
import { type JsonRequest, requestJson } from '@/lib/api/requestJson'
import { isReservedPathSegment } from '@/lib/links/isReservedPathSegment'

export interface RoomLookupResult {
  /** "unknown" when nobody could say: the room may well exist. */
  status: 'found' | 'absent' | 'unknown'
  /** The room's name in addresses. */
  canonical: string | null
  /** Whether the server gave this name. If not, it is the name that was asked for. */
  canonicalWasServerConfirmed: boolean
  /** Every id that the server gave for the room. */
  aliases: readonly string[]
  documentKind: string
  documentId: string
  ownerBrand: object | null
  isNow: boolean
  meetingEnded: boolean
  previousSessionEnded: boolean
  /** The host lets nobody in for now. */
  isLocked: boolean
}

export interface RoomLookupOptions extends Pick<JsonRequest, 'headers' | 'timeoutMs'> {
  signal?: AbortSignal
  authToken?: string | null
  webinarId?: string | null
}

const NOTHING: RoomLookupResult = {
  status: 'unknown',
  canonical: null,
  canonicalWasServerConfirmed: false,
  aliases: [],
  documentKind: '',
  documentId: '',
  ownerBrand: null,
  isNow: false,
  meetingEnded: false,
  previousSessionEnded: false,
  isLocked: false,
}

/** Whether this can be the name of a room in an address. */
export const isRoomPathName = (name: string): boolean =>
  /^[a-z\d-]+$/i.test(name) && !isReservedPathSegment(name)

const ALIAS_FIELDS = ['_id', 'id', 'roomId', 'meetingId', 'roomPermalink']

function readMeeting(meeting: Readonly<Record<string, unknown>>, name: string): RoomLookupResult {
  const serverName = trimmedTextOf(meeting.roomPermalink) || trimmedTextOf(meeting.roomId)
  const isUsable = isRoomPathName(serverName)
  const documentKind = trimmedTextOf(meeting.source) || 'meeting'
  return {
    status: 'found',
    canonical: isUsable ? serverName : name,
    canonicalWasServerConfirmed: isUsable || (serverName !== '' && serverName === name),
    aliases: ALIAS_FIELDS.map((field) => trimmedTextOf(meeting[field])).filter(Boolean),
    documentKind,
    documentId:
      documentKind === 'scheduled_webinar' ? '' : trimmedTextOf(meeting._id) || trimmedTextOf(meeting.id),
    ownerBrand: isRecord(meeting.ownerBrand) ? meeting.ownerBrand : null,
    isNow: meeting.isNow === true,
    meetingEnded: meeting.meetingEnded === true,
    previousSessionEnded: meeting.previousSessionEnded === true,
    isLocked: meeting.isLocked === true,
  }
}

/** Asks whether a room of that name exists. Only the caller's abort is thrown. */
export async function lookupMeetingByName(
  name: string,
  { authToken, webinarId, ...options }: RoomLookupOptions = {},
): Promise<RoomLookupResult> {
  const query = new URLSearchParams({ name, ...(webinarId && { webinarId }) })
  try {
    const answer = await requestJson(`/element/meeting-by-name?${query}`, {
      ...options,
      token: authToken ?? null,
      failsOn: 'status',
      mustBeJson: true,
    })
    if (isRecord(answer.meeting)) return readMeeting(answer.meeting, name)
    // The name leads somewhere, though not to one room: to a choice, or on to another address.
    const leadsOn = answer.forward || answer.choose || answer.door
    return leadsOn ? { ...NOTHING, status: 'found', canonical: name } : { ...NOTHING, status: 'absent' }
  } catch (error) {
    if (!(error instanceof ApiError)) throw error
    return error.status === 400 ? { ...NOTHING, status: 'absent' } : NOTHING
  }
}
