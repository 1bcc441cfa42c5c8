import type { WaitingList } from '@protocol/room/waitingRoom'
import { createStillWanted } from '@/lib/async/stillWanted'
import type { Arrivals } from './Arrivals'
import type { HostConnection } from './HostConnection'
import { playArrivalChime } from './playArrivalChime'
import { isSameWaitingList, type WaitingRoomEntry } from './waitingList'

export interface FollowedList {
  /** Asks for the list, should a notice have been lost. */
  readonly request: () => void
  /** Accepts the next list whatever its revision: another server may count from the start. */
  readonly forgetRevision: () => void
  /** Ignores answers that are still on their way. */
  readonly dropAnswers: () => void
}

/** Keeps the list of waiting guests at its newest, and announces newcomers. */
export function followWaitingList(
  { socket, store, target, life }: HostConnection,
  arrivals: Arrivals,
  isSoundOn: () => boolean,
): FollowedList {
  const requests = createStillWanted(life)
  let lastRevision = -Infinity

  const take = (list: unknown, revision: unknown) => {
    if (life.aborted || !Array.isArray(list)) return
    if (typeof revision === 'number' && Number.isSafeInteger(revision)) {
      if (revision < lastRevision) return
      lastRevision = revision
    }
    requests.end()
    const entries = list as WaitingRoomEntry[]
    if (!isSameWaitingList(store.get().waitingParticipants, entries))
      store.set({ waitingParticipants: entries })
    if (arrivals.note(entries)) {
      if (isSoundOn()) playArrivalChime()
      store.set({ waitingRoomArrivals: arrivals.queue })
    }
  }
  const forgetRevision = () => {
    lastRevision = -Infinity
  }

  const request = () => {
    if (life.aborted || !socket.connected || socket.roomServicePaused || !socket.hostChecked) return
    const asked = requests.begin()
    const { meetingId } = target
    socket.emit('get-waiting-list', { meetingId, withRevision: true }, (answer: WaitingList | undefined) => {
      if (asked.aborted || !answer) return
      if (answer.confirmed) forgetRevision()
      take(Array.isArray(answer) ? answer : answer.waitingList, answer.revision)
    })
  }

  socket.on('waiting-room-update', ({ waitingList, revision }) => take(waitingList, revision))
  socket.on('handoff:promoted', request)
  return { request, forgetRevision, dropAnswers: requests.end }
}
