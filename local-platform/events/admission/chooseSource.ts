import type { ViewerSeat } from '../../live/audience/Audience'
import type { LiveRoom } from '../../live/rooms/liveRoom'
import type { Platform } from '../../platform'
import { broadcastsOf } from '../../services/streaming/broadcasts'

/**
 * On the local media network, each speaker sends their media to every listener. With more listeners
 * than this, the picture gets worse.
 */
const CHANNEL_SEATS = 5

function isAmongFirst({ audience }: LiveRoom, seat: ViewerSeat): boolean {
  const onChannel = audience.present().filter(({ source }) => source === 'channel')
  return onChannel.indexOf(seat) < CHANNEL_SEATS
}

/** The address of the stream for an attendee who is to watch it; null for one who joins the media channel. */
export function chooseSource(platform: Platform, room: LiveRoom, seat: ViewerSeat): string | null {
  if (seat.source === 'channel' && isAmongFirst(room, seat)) return null
  const broadcasts = broadcastsOf(platform)
  broadcasts.ask(room)
  const playbackUrl = broadcasts.playbackUrlOf(room, seat.id)
  seat.source = playbackUrl ? 'stream' : 'channel'
  return playbackUrl
}
