/*
 * Sends the viewer's join at each connect and repeats it after certain refusals, with growing
 * delays. When credentials change, it compares them with those last sent and chooses between a new
 * join, a seat renewal and nothing. A disconnect forgets the latest join, so its late answer no
 * longer counts.
 */
import type { ViewerJoinAck, ViewerJoinPayload } from '@protocol/room/viewers'
import { logger } from '@/lib/logging/logger'
import { Timer } from '@/realtime/room/client/connection/Timer'
import type { ViewerSocket } from './ViewerSocket'

const VIEWER_JOIN_RETRY_BASE_MS = 2_000
const VIEWER_JOIN_RETRY_CAP_MS = 30_000
const VIEWER_JOIN_RETRY_REASONS = ['internal_error', 'admission_unavailable', 'failed']

interface JoinOptions {
  socket: ViewerSocket
  signal: AbortSignal
  readPayload: () => ViewerJoinPayload
  onAnswer: (ack: ViewerJoinAck) => void
}

/** Joins the room as a viewer, and again when the connection, credentials or refusal change. */
export class ViewerJoining {
  readonly #options: JoinOptions
  readonly #retry: Timer
  #retries = 0
  /** The latest join on this connection; it has no `ack` while it is unanswered. */
  #latest: { payload: ViewerJoinPayload; ack?: ViewerJoinAck } | null = null

  constructor(options: JoinOptions) {
    this.#options = options
    this.#retry = new Timer(options.signal)
    options.socket.on('connect', this.send)
    options.socket.on('disconnect', () => {
      this.#retry.stop()
      this.#latest = null
    })
  }

  readonly send = (): void => {
    const { socket, signal, readPayload } = this.#options
    this.#retry.stop()
    if (!socket.connected || signal.aborted) return
    const join: { payload: ViewerJoinPayload; ack?: ViewerJoinAck } = { payload: readPayload() }
    this.#latest = join
    socket.emit('meeting-state:viewer-join', join.payload, (ack) => {
      // Compares by object, so only the answer to the newest join is taken.
      if (this.#latest !== join || signal.aborted) return
      join.ack = ack
      this.#takeAnswer(ack)
    })
  }

  /** Tells the room about new credentials since the latest join; true if that took a new join. */
  followCredentials(): boolean {
    const { socket, readPayload } = this.#options
    const latest = this.#latest
    // Nothing is lost by waiting here: #takeAnswer compares again once the answer is in.
    if (!latest?.ack) return false
    const [now, sent] = [readPayload(), latest.payload]
    const hasNewGrant = now.admissionGrant !== sent.admissionGrant
    const hasNewProof = hasNewGrant || now.admissionToken !== sent.admissionToken
    const isOtherAccount = now.authToken !== sent.authToken
    const mayGetInNow = hasNewProof && !latest.ack.ok
    if (isOtherAccount || mayGetInNow) {
      this.send()
      return true
    }
    const { meetingId, admissionGrant } = now
    if (hasNewGrant && admissionGrant && latest.ack.viewerType === 'meeting')
      socket.emit('viewer:seat-renewed', { meetingId, admissionGrant })
    // Remembered as sent, or the next call would renew the seat again for the same grant.
    latest.payload = now
    return false
  }

  #takeAnswer(ack: ViewerJoinAck): void {
    if (ack.ok) this.#retries = 0
    else logger.warn('[ViewerSocket] viewer-join not acknowledged', ack.reason ?? 'no_ack')
    // Credentials may have changed while the join was under way. If that takes a new join, this
    // answer is not reported.
    if (this.followCredentials()) return
    this.#options.onAnswer(ack)
    if (!VIEWER_JOIN_RETRY_REASONS.includes(ack.reason ?? '')) return
    // The waits are 2, 4, 8, 16 and then 30 seconds. The random factor comes after the cap, so a
    // wait of 30 becomes 15 to 45.
    const delayMs = Math.min(VIEWER_JOIN_RETRY_BASE_MS * 2 ** this.#retries++, VIEWER_JOIN_RETRY_CAP_MS)
    this.#retry.start(delayMs * (0.5 + Math.random()), this.send)
  }
}
