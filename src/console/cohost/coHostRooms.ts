import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, firstField, firstText, idText, isRecord, listOf, recordOf } from '@protocol/fields'
import { requestJson } from '@/lib/api/requestJson'
import { oneDecimal } from '@/lib/language/oneDecimal'
import { text } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'

const FRESH_MS = 15_000
const LISTS_OF_PEOPLE = ['coHosts', 'coHostEmails', 'coHostInvites', 'emails']

const fetchCoHostApi = (path: string) => requestJson(path, { fallbackText: text('Request failed') })

const countOf = (value: unknown) => (Number.isFinite(Number(value)) ? Number(value) : 0)

/** The first of the named fields that is a list; the body itself when it is one. */
const firstArrayField = (body: unknown, ...names: string[]) =>
  listOf(names.map((name) => recordOf(body)[name]).find(Array.isArray) ?? body).map(recordOf)

const coHostIdentityKey = (value: unknown): string =>
  (isRecord(value) ? firstText(value, 'id', '_id', 'email', 'user_email', 'userEmail') : idText(value))
    .trim()
    .toLowerCase()

/** An invitation that still waits counts as well, and a room for visits never: nobody brings patients by a link. */
export function isAssignedCoHost(room: AnyRecord, user: AnyRecord): boolean {
  if (room.kind === 'visit') return false
  const ownKeys = [user.id, user._id, user.email].map(coHostIdentityKey).filter(Boolean)
  return LISTS_OF_PEOPLE.flatMap((list) => listOf(room[list])).some((entry) =>
    ownKeys.includes(coHostIdentityKey(entry)),
  )
}

export const normalizeCoHostRoom = (room: AnyRecord) => ({
  id: firstText(room, 'id', '_id', 'roomId'),
  roomId: firstText(room, 'roomId', 'id', '_id'),
  name: firstText(room, 'roomName', 'name', 'roomPermalink', 'roomId'),
  roomType: firstText(room, 'roomType'),
  status: firstText(room, 'status'),
})

const normalizeCoHostLink = (link: AnyRecord) => ({
  id: firstText(link, 'id', '_id', 'token'),
  token: firstText(link, 'token', 'ref', 'id') || 'Tracking Link',
  url: firstText(link, 'url', 'link', 'href'),
  clickCount: countOf(firstField(link, 'clickCount', 'click_count')),
})

export type CoHostRoom = ReturnType<typeof normalizeCoHostRoom>

/** A room with its links and what they brought. */
export function readAttribution(room: CoHostRoom, record: AnyRecord) {
  const links = firstArrayField(record, 'links').map(normalizeCoHostLink)
  const clicks = countOf(record.clicks ?? links.reduce((sum, { clickCount }) => sum + clickCount, 0))
  return { room, links, clicks, conversions: countOf(record.conversions) }
}

export type CoHostAttribution = ReturnType<typeof readAttribution>

/** What a co-host has reached, over all rooms. */
export interface CoHostFigures {
  hasLinks: boolean
  totalClicks: number
  totalConversions: number
}

/** In percent, with one decimal. */
export const conversionRate = (conversions: number, clicks: number) =>
  clicks > 0 ? oneDecimal((conversions / clicks) * 100) : '0'

async function fetchAttribution(room: CoHostRoom) {
  const { data } = await fetchCoHostApi(`/rooms/cohost-attribution/${encodeURIComponent(room.roomId)}`)
  return readAttribution(room, recordOf(data))
}

/** The rooms that the signed-in person co-hosts, and then the figures of each. */
export function useCoHostRooms() {
  const user = recordOf(useAuth().user)
  const roomsQuery = useQuery({
    queryKey: ['my-cohost-rooms', user.id, user.email],
    queryFn: async () =>
      firstArrayField(await fetchCoHostApi('/rooms?limit=500'), 'data', 'rooms')
        .filter((room) => isAssignedCoHost(room, user))
        .map(normalizeCoHostRoom),
  })
  const rooms = roomsQuery.data ?? []
  const attributionQuery = useQuery({
    queryKey: ['my-cohost-attribution', rooms.map(({ id }) => id).join('|')],
    queryFn: () => Promise.all(rooms.map(fetchAttribution)),
    enabled: rooms.length > 0,
    staleTime: FRESH_MS,
  })
  const entries = attributionQuery.data ?? []
  const figures: CoHostFigures = {
    hasLinks: entries.some(({ links }) => links.length > 0),
    totalClicks: entries.reduce((sum, { clicks }) => sum + clicks, 0),
    totalConversions: entries.reduce((sum, { conversions }) => sum + conversions, 0),
  }
  return {
    rooms,
    entries,
    figures,
    isLoading: roomsQuery.isLoading || attributionQuery.isLoading,
    /** False while the figures are zeros because they could not be loaded. */
    isKnown: Boolean(roomsQuery.data) && (rooms.length === 0 || Boolean(attributionQuery.data)),
    error: roomsQuery.error ?? attributionQuery.error,
  }
}

export type CoHostRooms = ReturnType<typeof useCoHostRooms>
