/*
 * Gives open breakout rooms their deadlines and, when the settings ask for it, closes rooms as
 * these pass. Runs may overlap, because a deadline already set is kept and a fired timer looks at
 * the state afresh instead of relying on what it was started with. The closing functions only
 * change the state; closeDue then tells people and reports the change.
 */
import { numberOf } from '@protocol/fields'
import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'
import { pauseRuns } from '../../commerce/auctions/auctionRuns'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomCaller } from '../socket/roomCaller'
import { tellOfBreakouts } from './breakoutAssignments'

type Held = Pick<RoomCaller, 'live' | 'room' | 'state'>

/** Starts the clocks of open breakout rooms, and closes them in time when the host wants that. */
export function runTimers(
  live: LivePlatform,
  room: LiveRoom,
  session: BreakoutSession,
  now = live.platform.clock.now(),
) {
  const { clock } = live.platform
  const { settings } = session
  if (settings.timerEnabled !== true) return
  if (settings.individualTimers) {
    for (const one of session.rooms) {
      // A running deadline stays as it is, so a later call starts just the rooms without one: 60
      // seconds at 5 000 give 65 000. A duration of 0 gives no deadline.
      if (one.timerDuration) one.endsAt ??= now + one.timerDuration * 1000
    }
  } else session.endsAt ??= now + numberOf(settings.timerDuration, 900) * 1000
  if (!settings.autoCloseOnTimerEnd) return

  const ends = [session.endsAt, ...session.rooms.map(({ endsAt }) => endsAt)].filter((end) => end !== null)
  for (const end of new Set(ends)) {
    // A deadline already past fires with a delay of 0.
    clock.after(Math.max(0, end - now), () => closeDue(live, room, session))
  }
}

function closeDue(live: LivePlatform, room: LiveRoom, { startedAt }: BreakoutSession) {
  const { state } = room
  const now = live.platform.clock.now()
  const session = state?.breakouts
  // startedAt tells this session from a later one, which a leftover timer must not close.
  if (!session || session.status !== 'active' || session.startedAt !== startedAt) return
  const isDue = ({ endsAt }: { endsAt: number | null }) => endsAt !== null && endsAt <= now
  for (const one of session.rooms) if (isDue(one)) closeRoom({ live, room, state }, one)
  // Also true once no room is open, even if the session itself has no deadline.
  if (isDue(session) || session.rooms.every(({ isActive }) => !isActive))
    closeBreakouts({ live, room, state })
  tellOfBreakouts(room, state.breakouts ?? session)
  room.changed()
}

/** Takes a breakout room's stage away with all that is on it. */
export function closeStage(held: Held, scope: string) {
  // Read before the delete, since pauseRuns still needs the elements.
  const { elements = [] } = held.state.stages[scope] ?? {}
  delete held.state.stages[scope]
  pauseRuns(held, elements)
}

/** Closes a breakout room: its people are back in the main room, and its stage is gone. */
function closeRoom(held: Held, room: BreakoutRoom) {
  Object.assign(room, { isActive: false, participants: [], visitingHostUids: [] })
  closeStage(held, room.roomId)
}

export function closeBreakouts(held: Held) {
  const { state } = held
  if (!state.breakouts) return
  for (const room of state.breakouts.rooms) closeRoom(held, room)
  state.breakouts = { ...state.breakouts, status: 'closed', endsAt: null, rooms: [] }
}
