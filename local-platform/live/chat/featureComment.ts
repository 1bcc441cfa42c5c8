/*
 * Changes which message is on stage in the room's state and tells the room of it.
 */
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { KeptMessage, RoomState } from '../rooms/roomState'
import { shownOnStage } from './readableMessages'

interface On {
  live: LivePlatform
  room: LiveRoom
  state: RoomState
}

/** Puts a comment on stage in place of the one before, or takes that off. */
export function featureComment({ state, room, live }: On, comment: KeptMessage | null) {
  if (!comment && !state.featuredMessageId) return
  state.featuredMessageId = comment?.id ?? null
  // The stamp rises with each change, even if the clock stands still or runs back: with 1000
  // stored and a clock at 990, it becomes 1001.
  state.featuredCommentUpdatedAt = Math.max(live.platform.clock.now(), state.featuredCommentUpdatedAt + 1)
  room.tell('meeting-state:comment-featured', {
    featuredComment: comment && shownOnStage(comment),
    featuredCommentUpdatedAt: state.featuredCommentUpdatedAt,
  })
  room.changed()
}
