/*
 * Lets a room keep one socket object while the connection beneath it is swapped for another.
 * Listeners added with `on` go both to the current connection and into a registry. `handoff` opens
 * a second connection and has `followHandoff` join on it; on success the registered listeners move
 * over, missed events are replayed, and the old connection retires until it may be closed.
 * `moveOnRelease` repeats the caller's attempts through `keepMoving`, and `cancelHandoff` stops
 * both.
 */
import type { Socket } from 'socket.io-client'
import type { ClientToServerEvents, ServerToClientEvents } from '@protocol/room/events'
import { logger } from '@/lib/logging/logger'
import { followHandoff, type ReceivedEvent } from './followHandoff'
import type {
  SocketConnection,
  SocketHandoff,
  HandoffSocket,
  ReleaseMove,
  SocketEvents,
} from './HandoffSocket'
import { keepMoving } from './keepMoving'

type Listener = (...values: unknown[]) => void

/** Refusals of what went out over the old connection arrive there, even after the move. */
const RETIRING_KEPT_EVENTS: readonly string[] = [
  'meeting-state:action-denied',
  'meeting-state:chat-message-rejected',
  'meeting-state:hand-raise-rejected',
  'meeting-state:end-rejected',
]
const FINISH_MOVE_ACK_MS = 12_000

/** Emits now or never: the socket client would keep the event and send it before the next join. */
function emitNow(connection: Socket, sender: Pick<Socket, 'emit'>, event: string, values: unknown[]): void {
  sender.emit(event, ...values)
  // A disconnected socket stores the packet in `sendBuffer` instead of sending it. Emptying the
  // buffer in the same call drops it, so it cannot go out after a reconnect.
  connection.sendBuffer.length = 0
}

function raiseOn(connection: Socket, { event, values }: ReceivedEvent): void {
  // A copy: a one-shot listener leaves the list while it is called.
  for (const listener of (connection.listeners(event) as Listener[]).slice()) {
    // Caught one by one, so that a failing listener stops neither the others nor a promotion that
    // is replaying events.
    try {
      listener(...values)
    } catch (error) {
      logger.error(`[RoomSocket] A listener of ${event} failed:`, error)
    }
  }
}

function close(connection: Socket): void {
  // Listeners go first: `disconnect` would otherwise raise its own event with listeners that
  // should no longer follow this connection.
  connection.removeAllListeners()
  connection.disconnect()
}

class MovingSocket {
  readonly #open: (replacedId?: string) => Socket
  #current: Socket
  /**
   * What `#promote` puts on the fresh connection. A listener added twice stands here twice, and
   * `off` with that listener removes one entry.
   */
  readonly #registry = new Map<string, Listener[]>()
  readonly #retiring = new Set<Socket>()
  #abortHandoff: (() => void) | null = null
  #move: AbortController | null = null

  constructor(open: (replacedId?: string) => Socket) {
    this.#open = open
    this.#current = open()
  }

  get connected() {
    return this.#current.connected
  }
  get active() {
    return this.#current.active
  }
  get id() {
    return this.#current.id
  }
  get io() {
    return this.#current.io
  }

  on(event: string, listener: Listener): this {
    this.#registry.set(event, [...(this.#registry.get(event) ?? []), listener])
    this.#current.on(event, listener)
    return this
  }

  off(event: string, listener?: Listener): this {
    const listeners = this.#registry.get(event) ?? []
    const index = listener ? listeners.indexOf(listener) : -1
    if (!listener) this.#registry.delete(event)
    else if (index >= 0) this.#registry.set(event, listeners.toSpliced(index, 1))
    // Retiring connections still carry the listeners of the kept events, so a listener must be
    // taken off there too.
    for (const connection of [this.#current, ...this.#retiring]) connection.off(event, listener)
    return this
  }

  removeAllListeners(): this {
    this.#registry.clear()
    for (const connection of [this.#current, ...this.#retiring]) connection.removeAllListeners()
    return this
  }

  once(event: string, listener: Listener): void {
    this.#current.once(event, listener)
  }
  onAny(listener: Listener): void {
    this.#current.onAny(listener)
  }
  offAny(listener?: Listener): void {
    this.#current.offAny(listener)
  }
  listeners(event: string) {
    return this.#current.listeners(event)
  }
  raise(event: string, ...values: unknown[]): void {
    raiseOn(this.#current, { event, values })
  }

  emit(event: string, ...values: unknown[]): void {
    emitNow(this.#current, this.#current, event, values)
  }
  timeout(ms: number) {
    // Held from here on: the emit goes out over this connection even if a promotion comes in
    // between.
    const connection = this.#current
    return {
      emit: (event: string, ...values: unknown[]) =>
        emitNow(connection, connection.timeout(ms), event, values),
    }
  }

  connect(): void {
    this.#current.connect()
  }

  disconnect(): void {
    // Comes first, or a handoff under way could still promote a connected socket after the owner
    // has left.
    this.cancelHandoff()
    for (const connection of this.#retiring) close(connection)
    this.#retiring.clear()
    this.#current.disconnect()
  }

  handoff(handoff: SocketHandoff): Promise<boolean> {
    const old = this.#current
    if (this.#abortHandoff || !old.connected) return Promise.resolve(false)
    const fresh = this.#open(old.id)
    return new Promise((resolve) => {
      this.#abortHandoff = followHandoff(old, fresh, handoff, (missed) => {
        this.#abortHandoff = null
        // Awaiting code resumes only after this callback has returned, when the promotion is
        // complete.
        resolve(missed !== null)
        // An empty list counts as success: nothing was missed, but the connection still changes.
        if (missed) this.#promote(fresh, missed, handoff.promote)
      })
    })
  }

  moveOnRelease(move: ReleaseMove): boolean {
    if (!move.allowed()) return false
    if (this.#move) return true
    this.#move = new AbortController()
    // Success and fallback end in `cancelHandoff` as well, which clears `#move` so that a later
    // release can start anew.
    void keepMoving(move, this.#move.signal, () => this.cancelHandoff())
    return true
  }

  cancelHandoff(): void {
    this.#move?.abort()
    this.#move = null
    this.#abortHandoff?.()
  }

  #promote(fresh: Socket, missed: readonly ReceivedEvent[], onPromoted?: () => void): void {
    const old = this.#current
    // Set before any listener or owner code runs, so that what they emit goes to the fresh
    // connection.
    this.#current = fresh
    this.#retiring.add(old)
    for (const [event, listeners] of this.#registry) {
      for (const listener of listeners) {
        // The other events leave the old connection here, or they could be handled twice while it
        // retires.
        if (!RETIRING_KEPT_EVENTS.includes(event)) old.off(event, listener)
        fresh.on(event, listener)
      }
    }
    try {
      onPromoted?.()
    } catch (error) {
      logger.error('[RoomSocket] The owner failed to take over the fresh connection:', error)
    }
    for (const received of missed) raiseOn(fresh, received)
    this.#retire(old)
    raiseOn(fresh, { event: 'handoff:promoted', values: [] })
  }

  #retire(old: Socket): void {
    const finish = () => {
      this.#retiring.delete(old)
      close(old)
    }
    // `finish` runs on the answer or, after 12 seconds, on the timeout error. A connection already
    // lost cannot answer and is closed at once.
    if (old.connected) old.timeout(FINISH_MOVE_ACK_MS).emit('fleet:finish-move', finish)
    else finish()
  }
}

/**
 * Opens a room socket that can move between servers. `open` makes a connection that is not connected yet; for a move it
 * gets the id of the connection to replace.
 */
export function createHandoffSocket<
  Heard extends SocketEvents = ServerToClientEvents,
  Sent extends SocketEvents = ClientToServerEvents,
>(open: (replacedId?: string) => SocketConnection<Heard, Sent>): HandoffSocket<Heard, Sent> {
  // `MovingSocket` knows events only as names and values. Their types are checked here.
  return new MovingSocket(open as unknown as () => Socket) as unknown as HandoffSocket<Heard, Sent>
}
