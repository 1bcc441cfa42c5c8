/*
 * Checks the room's state at once and then on each change, until an active breakout session lists
 * this person under that room name, ignoring case, or ten seconds have passed.
 */
import { untilAborted } from '@/lib/async/withDeadline'
import type { Live } from '@/lib/live/Live'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'

const LONGEST_WAIT_MS = 10_000

const sitsIn = ({ breakoutSession, agoraUid }: MeetingStateValue, name: string) =>
  breakoutSession?.status === 'active' &&
  breakoutSession.rooms.some(
    ({ roomName, participants }) =>
      roomName.toLowerCase() === name.toLowerCase() &&
      participants.some(({ odId }) => odId === String(agoraUid)),
  )

/** Waits until the server has seated this page's person in the breakout room of that name. */
export async function awaitOwnBreakout(room: Live<MeetingStateValue>, name: string): Promise<void> {
  // Somebody already seated may cause no further change, so subscribing alone could wait out the
  // full time.
  if (sitsIn(room.get(), name)) return
  let unsubscribe = () => {}
  const seated = new Promise<void>((resolve) => {
    unsubscribe = room.subscribe(() => sitsIn(room.get(), name) && resolve())
  })
  await untilAborted(seated, AbortSignal.timeout(LONGEST_WAIT_MS)).finally(unsubscribe)
}
