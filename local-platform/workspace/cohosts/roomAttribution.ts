import { textOf } from '@protocol/fields'
import { USERS } from '../../accounts/users/users'
import { creditsIn, linkClicksIn, shareLinksIn } from '../../events/campaigns/campaignRecords'
import { eventPagesIn, sessionsIn } from '../../events/eventRecords'
import { inPieces, listInPieces } from '../../ground/inPieces'
import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { roomKeyOf } from '../../live/rooms/roomRecords'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'
import type { Room } from '../rooms/roomRecord'
import { findCoHostRecord } from './smartLinks'

const COUNTED_AT_ONCE = 20

/** The links that co-hosts hand out for a room or its sessions. */
function listCoHostLinks(
  { records }: Platform,
  ownerId: string | null,
  meetingIds: string[],
  cohostId?: string,
) {
  const clicks = records.of(entityKind('link-click'))
  const links = records
    .of(entityKind('attribution-link'))
    .list({ ownerId, meetingId: oneOf(meetingIds), ...(cohostId && { cohostId }) })
  const hasAccount = (coHost: unknown) => {
    const userId = textOf(records.of(entityKind('co-host')).get(textOf(coHost))?.userId)
    return !userId || records.of(USERS).get(userId) !== null
  }
  return links.map(({ id, shortCode, status, meetingId, cohostId: coHost }) => ({
    id,
    token: textOf(shortCode),
    url: `/Viewer?${new URLSearchParams({ roomId: textOf(meetingId), ref: textOf(shortCode) })}`,
    status: hasAccount(coHost) ? textOf(status) || 'active' : 'ended',
    affiliate: false,
    clickCount: clicks.count({ linkId: id }),
    conversions: clicks.count({ linkId: id, converted: true }),
  }))
}

/** The links that partners hand out for the landing pages of those sessions: a campaign may have thousands. */
async function listPartnerLinks(platform: Platform, ownerId: string | null, meetingIds: string[]) {
  const pages = await listInPieces(eventPagesIn(platform), { ownerId, linkedMeetingId: oneOf(meetingIds) })
  const links = await listInPieces(shareLinksIn(platform), { eventId: oneOf(pages.map(({ id }) => id)) })
  return inPieces(links, COUNTED_AT_ONCE, (some) =>
    some.map(({ id, eventId, linkId, token, status }) => ({
      id,
      token,
      status,
      affiliate: true,
      clickCount: linkClicksIn(platform).count({ eventId, linkId }),
      // As in the campaign's own report, a registration is no conversion.
      conversions: creditsIn(platform).count({ eventId, linkId, conversionType: 'purchase' }),
    })),
  )
}

const withTotals = <Link extends { clickCount: number; conversions: number }>(links: Link[]) => ({
  links,
  clicks: links.reduce((sum, { clickCount }) => sum + clickCount, 0),
  conversions: links.reduce((sum, { conversions }) => sum + conversions, 0),
})

/** The tracking links of some rooms of one workspace, with their stored clicks and what those led to. */
export async function countAttribution(platform: Platform, ownerId: string, rooms: readonly Stored<Room>[]) {
  const names = rooms.flatMap((room) => [room.id, roomKeyOf(room)])
  const sessionIds = sessionsIn(platform).listPieces({ ownerId, roomId: oneOf(names) })
  const meetingIds = [...names, ...sessionIds.flat()]
  return withTotals([
    ...listCoHostLinks(platform, ownerId, meetingIds),
    ...(await listPartnerLinks(platform, ownerId, meetingIds)),
  ])
}

/** What a co-host sees of a room: their own link, and nobody else's. */
export function countOwnAttribution(platform: Platform, room: Stored<Room>, userId: string) {
  const coHost = findCoHostRecord(platform, room, userId)
  return withTotals(coHost ? listCoHostLinks(platform, room.ownerId, [room.id], coHost.id) : [])
}
