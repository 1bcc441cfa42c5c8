import { isRecord } from '@protocol/fields'
import type { SnapshotReply } from '@protocol/room/records'
import { createStillWanted } from '@/lib/async/stillWanted'
import { logger } from '@/lib/logging/logger'
import { admissionRefusalRetryDelay } from '../../records/admission'
import { recordServerClockSample } from '../../socket/serverClock'
import { Timer } from '../connection/Timer'
import type { RefreshReason, RoomCore } from '../RoomCore'
import { readInjectedState, showInjectedState } from './injectedState'

/** Reads the room's whole state from the API: at the start, after each reconnect, and when something went wrong. */
export class Snapshots {
  readonly #room: RoomCore
  readonly #requests
  readonly #retry: Timer
  #failures = 0
  #hasOne = false

  constructor(room: RoomCore) {
    this.#room = room
    this.#requests = createStillWanted(room.stay)
    this.#retry = new Timer(room.stay)
  }

  /** Whether no snapshot was read yet. Guests may read one only after their join. */
  get isMissing(): boolean {
    return !this.#hasOne
  }

  readonly refresh = async (reason: RefreshReason = 'manual'): Promise<boolean> => {
    const room = this.#room
    const { store, socket, inputs, gateway } = room
    if (!inputs.meetingId || !room.isLive()) return false
    const injected = readInjectedState()
    if (injected) {
      if (this.isMissing) showInjectedState(room, injected)
      this.#hasOne = true
      return false
    }
    const mayRead =
      inputs.recorderReadyToken ||
      gateway.getAuthToken() ||
      gateway.getGrant(inputs.meetingId, room.self.agoraUid)
    if (!mayRead) {
      store.set({ isSnapshotLoaded: true })
      return false
    }
    this.#retry.stop()
    const signal = this.#requests.begin()
    const since = store.now()
    const askedAt = Date.now()
    try {
      const reply = (await gateway.readSnapshot(room, signal)) as Partial<SnapshotReply>
      if (signal.aborted || !isRecord(reply)) return false
      this.#failures = 0
      recordServerClockSample(reply.serverNow, askedAt)
      return this.#take(reply, { reason, since })
    } catch (error) {
      if (signal.aborted) return false
      const status = isRecord(error) || error instanceof Error ? (error as { status?: number }).status : 0
      if (status === 403 || status === 404)
        logger.debug('[MeetingState] Snapshot unavailable for this participant:', status)
      // While the connection is down, nothing is logged or retried: the next connection brings a
      // snapshot anyway.
      else if (socket.connected) {
        logger.error('[MeetingState] Failed to refresh snapshot:', String(error))
        this.#askAgainLater(reason)
      }
      return false
    } finally {
      if (!signal.aborted) store.set({ isSnapshotLoaded: true })
    }
  }

  /** Tries again: the socket only tells changes, so the page needs one snapshot to start from. */
  #askAgainLater(reason: RefreshReason): void {
    this.#retry.start(admissionRefusalRetryDelay(this.#failures), () => {
      if (this.#room.socket.connected) void this.refresh(reason)
    })
    this.#failures += 1
  }

  #take(
    reply: Partial<SnapshotReply>,
    { reason, since }: { reason: RefreshReason; since: ReturnType<RoomCore['store']['now']> },
  ): boolean {
    const { store } = this.#room
    const { snapshot, controlEvent, presenterKey, localScreenShareBlocked } = reply
    const hasSnapshot = reply.exists === true && isRecord(snapshot)
    if (presenterKey && !store.get().presenterKey) store.set({ presenterKey })
    if (this.#obey(controlEvent?.type)) return true
    if (!hasSnapshot) return false
    const keepsStageAndHands = reason === 'role-evidence' || (reason === 'reconnect' && this.#hasOne)
    const isFirst = !this.#hasOne
    this.#hasOne = true
    this.#room.applySnapshot(snapshot, { since, isFirst, keepsStageAndHands })
    if (typeof localScreenShareBlocked === 'boolean') {
      const isUntouched = store.isUntouched('localScreenShareBlocked', since)
      store.set({ screenShareAccessReady: true, ...(isUntouched ? { localScreenShareBlocked } : {}) })
    }
    logger.info('[MeetingState] Snapshot refreshed:', reason)
    return true
  }

  /**
   * Whether the answer is an order instead of a state. A page on its way into a room's next meeting
   * still shows the grant of the last one, so it must ignore that the last one has ended.
   */
  #obey(type: string | undefined): boolean {
    const { store } = this.#room
    if (type === 'meeting_not_started') store.set({ isMeetingNotStarted: true })
    else if (type === 'meeting_ended' && this.#hasOne) store.set({ isMeetingEnded: true })
    else return false
    return true
  }
}
