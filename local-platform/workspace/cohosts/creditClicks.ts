import { textOf } from '@protocol/fields'
import { within } from '../../ground/storage/conditions'
import { liveOf } from '../../live/live'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'

/** How long after opening a link somebody has still come by it. */
export const LINK_COUNTS_HOURS = 24

/** Notes with the click on a co-host's link that it brought its person into the room: once for each browser and link. */
function creditClick(platform: Platform, roomId: string, participantId: string) {
  const room = liveOf(platform).rooms.byId(roomId)
  const standing = room?.placeOfAnybody(participantId)?.standing
  const device = room?.state?.personKeys[participantId]?.find((key) => key.startsWith('device:'))
  if (!device || standing) return
  const clicks = platform.records.of(entityKind('link-click'))
  const since = new Date(platform.clock.now() - LINK_COUNTS_HOURS * 3_600_000).toISOString()
  const click = clicks.find(
    { device, meetingId: roomId, clickedAt: within({ from: since }) },
    { orderBy: 'clickedAt', descending: true },
  )
  if (click && !clicks.find({ device, linkId: click.linkId, converted: true }))
    clicks.update(click.id, { converted: true })
}

/** A click is worth something to its co-host when whoever opened the link joins. */
export const creditClicks = (platform: Platform) =>
  platform.events.on('participant.joined', ({ data }) =>
    creditClick(platform, textOf(data.roomId), textOf(data.participantId)),
  )
