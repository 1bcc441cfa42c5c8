import type { BreakoutSession } from '@protocol/room/records'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'

/** Starts the clocks of open breakout rooms, and closes them in time when the host wants that. */
export function runTimers({ platform }: Live, room: LiveRoom, session: BreakoutSession) {
  const { settings } = session
  const now = platform.clock.now()
  if (settings.timerEnabled !== true) return
  if (settings.individualTimers) {
    for (const one of session.rooms) {
      if (one.timerDuration) one.endsAt ??= now + one.timerDuration * 1000
    }
  } else session.endsAt ??= now + Number(settings.timerDuration ?? 900) * 1000
  if (!settings.autoCloseOnTimerEnd) return

  const ends = [session.endsAt, ...session.rooms.map(({ endsAt }) => endsAt)].filter((end) => end !== null)
  for (const end of new Set(ends)) {
    platform.clock.after(Math.max(0, end - now), () => closeDue(room, session, platform.clock.now()))
  }
}

function closeDue(room: LiveRoom, { startedAt }: BreakoutSession, now: number) {
  const session = room.state?.breakouts
  if (!session || session.status !== 'active' || session.startedAt !== startedAt) return
  const isDue = (endsAt: number | null) => endsAt !== null && endsAt <= now
  for (const one of session.rooms) if (isDue(one.endsAt)) one.isActive = false
  if (isDue(session.endsAt) || session.rooms.every(({ isActive }) => !isActive)) {
    session.status = 'closed'
    session.rooms = []
  }
  room.tell('breakout:session-updated', session)
  room.changed()
}
