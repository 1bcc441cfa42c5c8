import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

/** How many people watch a meeting from the Viewer. Participants don't see them on the stage. */
export const countWatching = ({ state, audience }: LiveRoom): number =>
  state?.sessionType === 'meeting' ? audience.present().length : 0

/** Tells everybody in a meeting how many watch it. */
export function tellWatching(live: LivePlatform) {
  const told = new WeakMap<LiveRoom, number>()
  live.rooms.followChanges((room) => {
    const watching = countWatching(room)
    if (watching === (told.get(room) ?? 0)) return
    told.set(room, watching)
    room.tell('meeting-state:people-changed', { watching })
  })
}
