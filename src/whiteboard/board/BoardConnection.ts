import { io, type Socket } from 'socket.io-client'
import {
  BOARD_LIMITS,
  type BoardChange,
  type BoardNotices,
  type BoardRequests,
  type Line,
  WHITEBOARD_NAMESPACE,
} from '@protocol/whiteboard'
import { createLive } from '@/lib/live/Live'
import type { BoardPhase, JoinRoomOptions } from '../service/WhiteboardSdk'
import { type BoardCopy, boardCopyOf, postmarkOf } from './BoardCopy'
import type { Unconfirmed } from './meetOthers'

/**
 * How long joining may take once the service can be reached. After that, the page offers to
 * reconnect.
 */
const LONGEST_JOIN_MS = 30_000
/**
 * After this long without an answer, the connection counts as broken, even if it has not noticed.
 */
const LONGEST_ANSWER_MS = 4_000
/** After this much longer, the page opens another connection. */
const LONGEST_SILENCE_MS = 8_000
const ASK_AGAIN_MS = 2_000

/**
 * A page's connection to one board. Own changes show at once, and are sent one after the other, each until the service
 * answers it: so they arrive in their order, however often and long the connection breaks.
 */
export class BoardConnection {
  readonly phase = createLive<BoardPhase>('reconnecting')
  /** The lines that others are drawing now, by author. */
  readonly drawings = createLive<ReadonlyMap<string, Line>>(new Map())
  readonly #copy: BoardCopy
  readonly #socket: Socket<BoardNotices, BoardRequests>
  readonly #options: JoinRoomOptions
  #isLeft = false
  #maySend = false
  #patience: ReturnType<typeof setTimeout> | undefined

  constructor(serviceUrl: string, options: JoinRoomOptions) {
    this.#options = options
    this.#copy = boardCopyOf(options.uuid)
    this.#copy.connections.add(this)
    this.#socket = io(new URL(WHITEBOARD_NAMESPACE, serviceUrl).href, {
      forceNew: true,
      // Some office networks let no WebSocket through.
      transports: ['websocket', 'polling'],
      tryAllTransports: true,
      reconnectionDelay: 250,
      reconnectionDelayMax: 2_000,
    })
    this.#socket.on('connect', () => this.#join())
    this.#socket.on('disconnect', () => this.#pause())
    this.#socket.on('board:drawing', (line, author) => this.#follow(author, line))
    this.#socket.on('board:changed', (change, author) => {
      this.#copy.take(change)
      this.#follow(author, null)
    })
  }

  get marks(): BoardCopy['marks'] {
    return this.#copy.marks
  }

  change(change: BoardChange): void {
    if (!this.#socket.active) return
    this.#copy.add(change)
    this.#send()
  }

  /** Shows the others how a line goes on. */
  tellDrawing(piece: Line): void {
    if (this.phase.get() === 'connected') this.#socket.emit('board:drawing', piece)
  }

  /**
   * Leaves the board once all unconfirmed changes are sent, even if the connection comes back much
   * later. Another connection of this page may send the same change: the service stores it once.
   */
  leave(): void {
    this.#isLeft = true
    if (!this.#next) this.close()
  }

  close(): void {
    clearTimeout(this.#patience)
    this.#socket.off().disconnect()
    this.#copy.connections.delete(this)
    this.phase.set('disconnected')
  }

  /**
   * Somebody who may no longer draw must not send earlier changes: the service would refuse them,
   * and they would be lost.
   */
  get #next(): Unconfirmed | undefined {
    return this.#options.isWritable ? this.#copy.next : undefined
  }

  #join(): void {
    const { uuid, roomToken, onRefused } = this.#options
    this.#waitFor(LONGEST_JOIN_MS, () => this.phase.set('disconnected'))
    this.#socket.emit('board:join', { uuid, roomToken }, (answer) => {
      if (answer.ok) {
        this.#copy.renew(answer.marks)
        return this.#goOn()
      }
      if (answer.isGone && this.#copy.next) onRefused('board_gone')
      if (answer.isGone) this.#copy.forgetUnconfirmed()
      this.close()
    })
  }

  #goOn(): void {
    clearTimeout(this.#patience)
    this.phase.set('connected')
    this.#maySend = true
    this.#send()
  }

  #send(): void {
    const next = this.#next
    if (!next && this.#isLeft) return this.close()
    if (!next || !this.#maySend) return
    this.#maySend = false
    this.#waitFor(LONGEST_ANSWER_MS, () => {
      this.phase.set('reconnecting')
      this.#waitFor(LONGEST_SILENCE_MS, () => this.#socket.io.engine.close())
    })
    this.#socket.emit('board:change', { ...next.change, ...postmarkOf(next) }, (answer) => {
      if (!answer.ok && answer.retryable) {
        this.#waitFor(ASK_AGAIN_MS, () => this.#goOn())
        return this.phase.set('reconnecting')
      }
      if (!answer.ok) this.#options.onRefused(answer.reason)
      else if (!answer.isOld) this.#copy.take(next.change)
      this.#copy.settle(next)
      this.#goOn()
    })
  }

  /** Calls `otherwise` unless an answer comes or the connection ends before. */
  #waitFor(longestMs: number, otherwise: () => void): void {
    clearTimeout(this.#patience)
    this.#patience = setTimeout(otherwise, longestMs)
  }

  #follow(author: string, piece: Line | null): void {
    const drawings = new Map(this.drawings.get())
    const known = drawings.get(author)
    const before = known && known.id === piece?.id ? known.points : []
    // Pages begin a new line in time. One without an end would take longer to paint with each piece.
    const joined = [...before, ...(piece?.points ?? [])].slice(-BOARD_LIMITS.pointsOfLine)
    if (piece) drawings.set(author, { ...piece, points: joined })
    else drawings.delete(author)
    this.drawings.set(drawings)
  }

  #pause(): void {
    clearTimeout(this.#patience)
    this.#maySend = false
    this.drawings.set(new Map())
    if (this.#socket.active) return this.phase.set('reconnecting')
    this.close()
    // The service has removed this person from the board.
    if (this.#copy.connections.size === 0) this.#copy.forgetUnconfirmed()
  }
}
