import { textOf } from '@protocol/fields'
import { within } from '../../ground/storage/conditions'
import { liveOf } from '../../live/live'
import type { Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'

/** How long after opening a link a visitor still counts as brought by it. */
export const LINK_COUNTS_HOURS = 24

/**
 * Marks the click on a co-host's link if the person then joined the room. Each browser counts once
 * per link.
 */
function creditClick(platform: Platform, roomId: string, participantId: string) {
  const room = liveOf(platform).rooms.byId(roomId)
  const standing = room?.anyParticipantOf(participantId)?.standing
  const device = room?.state?.personKeys[participantId]?.find((key) => key.startsWith('device:'))
  if (!device || standing) return
  const clicks = platform.records.of(entityKind('link-click'))
  const since = platform.clock.isoIn(-LINK_COUNTS_HOURS * 3_600_000)
  const click = clicks.find(
    { device, meetingId: roomId, clickedAt: within({ from: since }) },
    { orderBy: 'clickedAt', descending: true },
  )
  if (click && !clicks.find({ device, linkId: click.linkId, converted: true }))
    clicks.update(click.id, { converted: true })
}

/** A click only counts for its co-host if the person joins. */
export const creditClicks = (platform: Platform) =>
  platform.events.on('participant.joined', ({ data }) =>
    creditClick(platform, textOf(data.roomId), textOf(data.participantId)),
  )
