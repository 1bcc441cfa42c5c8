import type { RoomNotices } from '@protocol/room/events'
import { logger } from '@/lib/logging/logger'
import {
  admissionRecoveryFor,
  admissionRefusalRetryDelay,
  holdIdentityRefusal,
  identityRefusalShowDelay,
  NO_IDENTITY_REFUSAL,
  ROOM_FINISHING_RETRY_MS,
} from '../../records/admission'
import type { RoomCore } from '../RoomCore'
import type { Joining } from './Joining'
import { Timer } from './Timer'

const ASK_DOOR_SPACING_MS = 2_000
const ASK_DOOR_LONGEST_MS = 30_000
/** After this long without asking the door, the next question goes out without a delay. */
const ASK_DOOR_CALM_MS = 15_000

/** Handles refused joins. Most refusals end by themselves, so few are shown to the user. */
export class Refusals {
  readonly #room: RoomCore
  readonly #joining: Joining
  readonly #showTimer: Timer
  readonly #doorTimer: Timer

  #hold = NO_IDENTITY_REFUSAL
  #firstAt: number | null = null
  #retries = 0
  #doorAskedAt = Number.NEGATIVE_INFINITY
  #doorDelayMs = 0
  #refreshedToken: string | null = null

  constructor(room: RoomCore, joining: Joining) {
    this.#room = room
    this.#joining = joining
    this.#showTimer = new Timer(room.stay)
    this.#doorTimer = new Timer(room.stay)
  }

  /** The room took the join. */
  forget(): void {
    this.#hold = NO_IDENTITY_REFUSAL
    this.#firstAt = null
    this.#retries = 0
    this.#showTimer.stop()
    this.#doorTimer.stop()
    this.#room.store.set({ admissionBlockedReason: null, roomFinishing: false })
  }

  readonly take = (notice: Partial<RoomNotices['meeting-state:admission-required']> = {}): void => {
    const room = this.#room
    const joining = this.#joining
    if (!room.isLive() || !joining.isRefusalMeant(notice.joinAttemptId)) return
    const reason = typeof notice.reason === 'string' ? notice.reason : 'unknown'
    const isFinishing = reason === 'room_finishing'
    room.store.set({ roomFinishing: isFinishing, ...(isFinishing ? { admissionBlockedReason: null } : {}) })
    if (reason === 'session_expired') room.forgetSession()

    const now = Date.now()
    this.#firstAt ??= now
    this.#showLater(reason, now)
    const { meetingId, participantId } = room.inputs
    const details = { meetingId, participantId, reason, attempt: this.#retries }
    logger.warn('[MeetingState][join][admission-required]', {
      ...details,
      rejectedForMs: now - this.#firstAt,
    })
    this.#recover(reason)
  }

  #recover(reason: string): void {
    const joining = this.#joining
    const recovery = admissionRecoveryFor(reason)
    if (recovery === 'refresh-session' && this.#refreshSession()) return
    if (reason === 'room_finishing') {
      joining.tryAgainIn(ROOM_FINISHING_RETRY_MS)
      return
    }
    const delayMs = admissionRefusalRetryDelay(this.#retries)
    this.#retries += 1
    // The room could not read the grant, so a new one is needed as well.
    if (recovery === 'ask-door' || reason === 'admission_grant_required') {
      this.#askDoor()
      joining.tryWithAnotherGrant(delayMs)
    } else {
      joining.tryAgainIn(delayMs)
    }
  }

  /** Identity refusals mostly end by themselves, when the room lets go of the page's former connection. */
  #showLater(reason: string, now: number): void {
    this.#hold = holdIdentityRefusal(this.#hold, reason, now)
    const delayMs = identityRefusalShowDelay(this.#hold, now)
    const show = () => this.#room.store.set({ admissionBlockedReason: this.#hold.reason })
    if (delayMs === null) this.#showTimer.stop()
    else if (delayMs === 0) show()
    else if (!this.#showTimer.isRunning) this.#showTimer.start(delayMs, show)
  }

  /** The socket was opened with an old session token. A new connection sends the current one. */
  #refreshSession(): boolean {
    const token = this.#room.authSource.current()
    if (!token || token === this.#refreshedToken) return false
    this.#refreshedToken = token
    this.#joining.startOver()
    return true
  }

  #askDoor(): void {
    if (this.#doorTimer.isRunning) return
    const isCalm = performance.now() - this.#doorAskedAt >= ASK_DOOR_CALM_MS
    const doubled = Math.min(ASK_DOOR_LONGEST_MS, Math.max(ASK_DOOR_SPACING_MS, this.#doorDelayMs * 2))
    this.#doorDelayMs = isCalm ? 0 : doubled
    this.#doorTimer.start(this.#doorDelayMs, () => {
      this.#doorAskedAt = performance.now()
      this.#room.gateway.askDoor(this.#room.inputs.meetingId)
    })
  }
}
