import type { Socket } from 'socket.io-client'
import type { ClientToServerEvents, ServerToClientEvents } from '@protocol/room/events'

/** Event names and what their listeners get, as a type alias (an interface does not fit). */
export type SocketEvents = Socket extends Socket<infer Events> ? Events : never

/** One connection of the socket client. A `HandoffSocket` goes through several in its life. */
export type SocketConnection<
  Heard extends SocketEvents = ServerToClientEvents,
  Sent extends SocketEvents = ClientToServerEvents,
> = Socket<Heard, Sent>

/** A refused handshake; the server's code stands in `data`. */
export type ConnectError = Error & { data?: { code?: string } | null }

/** Events of the connection itself, heard beside those of the server. */
export interface LinkEvents {
  connect: () => void
  connect_error: (error: ConnectError) => void
  disconnect: (reason: string) => void
  /** The socket now speaks through another connection, joined already; no "connect" precedes it. */
  'handoff:promoted': () => void
  /** A plain reconnect away from a draining server takes long. */
  'release:delayed': () => void
}

export type Hearable<Heard> = Heard & LinkEvents

type Answer<Value> = Extract<Value, (...answer: never[]) => void>
/** With a time limit, an acknowledgement begins with the error, and an empty one brings no answer. */
type WithError<Values extends unknown[]> = {
  [Index in keyof Values]: [Answer<Values[Index]>] extends [never]
    ? Values[Index]
    : (error: Error | null, ...answer: Partial<Parameters<Answer<Values[Index]>>>) => void
}

type Emit<Sent extends SocketEvents> = <Name extends keyof Sent & string>(
  event: Name,
  ...values: Parameters<Sent[Name]>
) => void
type TimedEmit<Sent extends SocketEvents> = <Name extends keyof Sent & string>(
  event: Name,
  ...values: WithError<Parameters<Sent[Name]>>
) => void

/** How a fresh connection takes over while the current one keeps serving. */
export interface SocketHandoff<
  Heard extends SocketEvents = ServerToClientEvents,
  Sent extends SocketEvents = ClientToServerEvents,
> {
  /** Whether the move is still wanted when the fresh connection is ready. */
  allowed?: () => boolean
  /** Sends the owner's join on the fresh connection. */
  join: (fresh: SocketConnection<Heard, Sent>) => void
  /** Whether an event, with its first argument, confirms that join. */
  ready: (event: string, first: unknown) => boolean
  /** Runs once the fresh connection is the current one, before its events so far are delivered. */
  promote?: () => void
  /** Whether such an event is delivered; all are by default. */
  replay?: (event: string, first: unknown) => boolean
  /** Further events that refuse the join. */
  refused?: (event: string) => boolean
}

export interface ReleaseMove {
  allowed: () => boolean
  /** One try, normally a `handoff`. */
  attempt: () => Promise<boolean>
  /** What to do when no try succeeded within 10 to 12 seconds. */
  fallback?: () => void
  retryDelay?: (failures: number) => number
}

/**
 * A room socket that can move to another server without its users noticing: all listeners added with `on` move along.
 * What is emitted while it is not connected is dropped, never sent later: it would reach the server before the next
 * join. Owners may keep properties of their own on it; they survive moves.
 */
export interface HandoffSocket<
  Heard extends SocketEvents = ServerToClientEvents,
  Sent extends SocketEvents = ClientToServerEvents,
> {
  readonly connected: boolean
  /** Whether the socket client connects again by itself. */
  readonly active: boolean
  readonly id: string | undefined
  readonly io: SocketConnection['io']

  on: <Name extends keyof Hearable<Heard> & string>(
    event: Name,
    listener: Hearable<Heard>[Name],
  ) => HandoffSocket<Heard, Sent>
  off: <Name extends keyof Hearable<Heard> & string>(
    event: Name,
    listener?: Hearable<Heard>[Name],
  ) => HandoffSocket<Heard, Sent>
  removeAllListeners: () => HandoffSocket<Heard, Sent>
  /** Stays with the connection of this moment, as catch-all listeners do: prefer `on`. */
  once: <Name extends keyof Hearable<Heard> & string>(event: Name, listener: Hearable<Heard>[Name]) => void
  onAny: (listener: (event: string, ...values: unknown[]) => void) => void
  offAny: (listener?: (event: string, ...values: unknown[]) => void) => void
  listeners: (event: string) => readonly ((...values: never[]) => void)[]
  /** Raises an event here, without the server. */
  raise: <Name extends keyof Hearable<Heard> & string>(
    event: Name,
    ...values: Parameters<Hearable<Heard>[Name]>
  ) => void

  emit: Emit<Sent>
  /**
   * Emits with an answer expected in time. Its error reads "operation has timed out", or "socket
   * has been disconnected" when the connection broke first; an empty acknowledgement brings neither
   * error nor answer.
   */
  timeout: (ms: number) => { emit: TimedEmit<Sent> }

  connect: () => void
  /** Also ends a move and closes the connections that are being replaced. */
  disconnect: () => void

  /** Moves to a fresh connection; false when it could not, and the current one stays. */
  handoff: (handoff: SocketHandoff<Heard, Sent>) => Promise<boolean>
  /** Keeps trying to move until it succeeds; false when moving is not allowed. */
  moveOnRelease: (move: ReleaseMove) => boolean
  cancelHandoff: () => void
}
