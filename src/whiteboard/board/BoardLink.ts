/*
 * Keeps one page in step with a shared board over a socket. The marks on show are computed anew
 * from two parts: what the service has stored, and the page's own changes that it has not yet
 * answered. Each join replaces the stored part and sends the unanswered changes again, while an
 * answer moves a change into the stored part or drops it. One timer limits how long the link may
 * be without a successful join, and ending the link is final.
 */
import {
  type BoardChange,
  type BoardNotices,
  type BoardRequests,
  type Line,
  type Mark,
  WHITEBOARD_NAMESPACE,
} from '@protocol/whiteboard'
import { io, type Socket } from 'socket.io-client'
import { createLive, createSignal } from '@/lib/live/Live'
import type { BoardPhase, JoinRoomOptions } from '../service/WhiteboardSdk'

/** After a break this long the link gives up, and the page offers to reconnect. */
const LONGEST_BREAK_MS = 30_000
/**
 * The longest that leaving waits for outstanding answers, so a silent service cannot hold it up.
 */
const LONGEST_FAREWELL_MS = 2_000

/**
 * A mark put under a known id replaces the old one in its place, because a Map keeps the position
 * of an existing key. Removing an unknown id does nothing.
 */
function apply(marks: Map<string, Mark>, change: BoardChange): void {
  if ('put' in change) marks.set(change.put.id, change.put)
  else for (const id of change.remove) marks.delete(id)
}

/** A page's connection to one board. Own changes show at once, and are sent until the service answers them. */
export class BoardLink {
  readonly phase = createLive<BoardPhase>('reconnecting')
  /** The stored marks with the unanswered changes laid over them. */
  readonly marks = createLive<readonly Mark[]>([])
  /** The lines that others are drawing now, by author. */
  readonly drawings = createLive<ReadonlyMap<string, Line>>(new Map())
  readonly #socket: Socket<BoardNotices, BoardRequests>
  readonly #options: JoinRoomOptions
  /**
   * A Set keeps the order of insertion, so changes are laid over the marks and sent again in the
   * order they were made.
   */
  readonly #unanswered = new Set<BoardChange>()
  readonly #allAnswered = createSignal()
  #stored = new Map<string, Mark>()
  #patience: ReturnType<typeof setTimeout> | undefined

  constructor(serviceUrl: string, options: JoinRoomOptions) {
    this.#options = options
    this.#socket = io(new URL(WHITEBOARD_NAMESPACE, serviceUrl).href, {
      forceNew: true,
      transports: ['websocket'],
      reconnectionDelay: 250,
      reconnectionDelayMax: 2_000,
    })
    this.#socket.on('connect', () => this.#join())
    // The socket stays active while it will reconnect by itself. It is not after the service has
    // disconnected it, and then the link ends.
    this.#socket.on('disconnect', () => (this.#socket.active ? this.#awaitReturn() : this.#end()))
    this.#socket.on('board:drawing', (line, author) => this.#follow(author, line))
    this.#socket.on('board:changed', (change, author) => {
      apply(this.#stored, change)
      this.#publish()
      this.#follow(author, null)
    })
    this.#awaitReturn()
  }

  change(change: BoardChange): void {
    this.#unanswered.add(change)
    this.#publish()
    if (this.phase.get() === 'connected') this.#send(change)
  }

  /** Shows the others how a line goes on. */
  tellDrawing(piece: Line): void {
    if (this.phase.get() === 'connected') this.#socket.emit('board:drawing', piece)
  }

  async leave(): Promise<void> {
    // Waits for answers only while connected. The new phase also stops further drawing pieces from
    // being sent.
    if (this.phase.get() === 'connected' && this.#unanswered.size > 0) {
      this.phase.set('disconnecting')
      await new Promise<void>((done) => {
        this.#allAnswered.subscribe(done)
        setTimeout(done, LONGEST_FAREWELL_MS)
      })
    }
    this.#end()
  }

  #join(): void {
    const { uuid, roomToken } = this.#options
    this.#socket.emit('board:join', { uuid, roomToken }, (answer) => {
      if (!answer.ok) return this.#end()
      clearTimeout(this.#patience)
      this.#patience = undefined
      this.#stored = new Map(answer.marks.map((mark) => [mark.id, mark]))
      this.#publish()
      // Runs before the phase becomes 'connected', so older changes go out ahead of any that are
      // made afterwards.
      for (const change of this.#unanswered) this.#send(change)
      this.phase.set('connected')
    })
  }

  #send(change: BoardChange): void {
    this.#socket.emit('board:change', change, (answer) => {
      this.#unanswered.delete(change)
      // An accepted change enters the stored marks before the next publish, so it does not
      // flicker. A refused one simply vanishes from the board.
      if (answer.ok) apply(this.#stored, change)
      else this.#options.onRefused(answer.reason)
      this.#publish()
      if (this.#unanswered.size === 0) this.#allAnswered.emit()
    })
  }

  #publish(): void {
    const marks = new Map(this.#stored)
    for (const change of this.#unanswered) apply(marks, change)
    this.marks.set([...marks.values()])
  }

  #follow(author: string, piece: Line | null): void {
    const drawings = new Map(this.drawings.get())
    const known = drawings.get(author)
    // Pieces with the same id are joined: 200 points and then 200 more show as 400. Another id
    // starts a new line.
    const before = known && known.id === piece?.id ? known.points : []
    if (piece) drawings.set(author, { ...piece, points: [...before, ...piece.points] })
    else drawings.delete(author)
    this.drawings.set(drawings)
  }

  #awaitReturn(): void {
    // An already running timer is kept, so repeated failures do not extend the limit. The first
    // one starts in the constructor and covers the first join too.
    this.#patience ??= setTimeout(() => this.#end(), LONGEST_BREAK_MS)
    this.drawings.set(new Map())
    this.phase.set('reconnecting')
  }

  #end(): void {
    clearTimeout(this.#patience)
    // The listeners go first, so that this disconnect does not call back into the handler above.
    this.#socket.off().disconnect()
    this.phase.set('disconnected')
  }
}
