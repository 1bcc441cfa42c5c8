import { numberOf } from '@protocol/fields'
import type { BreakoutRoom, BreakoutSession } from '@protocol/room/records'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'

/** Starts the clocks of open breakout rooms, and closes them in time when the host wants that. */
export function runTimers(
  { platform }: Live,
  room: LiveRoom,
  session: BreakoutSession,
  now = platform.clock.now(),
) {
  const { settings } = session
  if (settings.timerEnabled !== true) return
  if (settings.individualTimers) {
    for (const one of session.rooms) {
      if (one.timerDuration) one.endsAt ??= now + one.timerDuration * 1000
    }
  } else session.endsAt ??= now + numberOf(settings.timerDuration, 900) * 1000
  if (!settings.autoCloseOnTimerEnd) return

  const ends = [session.endsAt, ...session.rooms.map(({ endsAt }) => endsAt)].filter((end) => end !== null)
  for (const end of new Set(ends)) {
    platform.clock.after(Math.max(0, end - now), () => closeDue(room, session, platform.clock.now()))
  }
}

function closeDue(room: LiveRoom, { startedAt }: BreakoutSession, now: number) {
  const { state } = room
  const session = state?.breakouts
  if (!session || session.status !== 'active' || session.startedAt !== startedAt) return
  const isDue = ({ endsAt }: { endsAt: number | null }) => endsAt !== null && endsAt <= now
  for (const one of session.rooms) if (isDue(one)) closeRoom(state, one)
  if (isDue(session) || session.rooms.every(({ isActive }) => !isActive)) closeBreakouts(state)
  room.tell('breakout:session-updated', state.breakouts ?? session)
  room.changed()
}

/** The people in it are back in the main room, and its stage is gone. */
function closeRoom(state: RoomState, room: BreakoutRoom) {
  Object.assign(room, { isActive: false, participants: [], visitingHostUids: [] })
  delete state.stages[room.roomId]
}

export function closeBreakouts(state: RoomState) {
  if (!state.breakouts) return
  for (const room of state.breakouts.rooms) closeRoom(state, room)
  state.breakouts = { ...state.breakouts, status: 'closed', endsAt: null, rooms: [] }
}
