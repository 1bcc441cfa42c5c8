/* oxlint-disable no-restricted-imports -- tests run in Node */
import { setMaxListeners } from 'node:events'
import { vi } from 'vitest'
import type { SocketConnection } from '../../socket/HandoffSocket'
import { RoomClient } from '../RoomClient'
import type { RoomInputs } from '../RoomInputs'

/**
 * Parameters of type `never` let listeners with any parameter types be stored together; `raise`
 * casts its values to match.
 */
type Listener = (...values: never[]) => void
type Answer = (error: Error | null, reply?: unknown) => void

/** One connection of the socket client, without a network. */
class FakeConnection {
  connected = false
  active = false
  id: string | undefined
  sendBuffer: unknown[] = []
  io = { reconnectionDelayMax: () => 5_000 }
  #listeners_ = new Map<string, Listener[]>()
  readonly #receive: (event: string, values: unknown[]) => unknown

  constructor(receive: (event: string, values: unknown[]) => unknown) {
    this.#receive = receive
  }

  on(event: string, listener: Listener): this {
    // A new array is stored each time, so a listener that adds or removes others does not disturb
    // a `raise` that is already going through the old one.
    this.#listeners_.set(event, [...this.listeners(event), listener])
    return this
  }
  once(event: string, listener: Listener): this {
    return this.on(event, listener)
  }
  off(event: string, listener?: Listener): this {
    this.#listeners_.set(event, listener ? this.listeners(event).filter((other) => other !== listener) : [])
    return this
  }
  onAny = () => this
  offAny = () => this
  listeners = (event: string): Listener[] => this.#listeners_.get(event) ?? []
  removeAllListeners(): this {
    this.#listeners_.clear()
    return this
  }
  raise(event: string, ...values: unknown[]): void {
    for (const listener of this.listeners(event)) listener(...(values as never[]))
  }

  emit = (event: string, ...values: unknown[]): void => {
    // Nothing is kept for later: what is sent while disconnected never reaches the test's server
    // and does not appear among the sent events.
    if (this.connected) this.#receive(event, values)
  }
  timeout(ms: number) {
    return {
      emit: (event: string, ...values: unknown[]) => {
        // The last argument is the callback. It is taken off first, so that only the real values
        // reach the server.
        const answer = values.pop() as Answer
        const reply = this.connected ? this.#receive(event, values) : undefined
        // Undefined stands for silence, so the callback gets an error after `ms`. Any other reply,
        // even null, is an answer and is given at once.
        if (reply === undefined) setTimeout(() => answer(new Error('operation has timed out')), ms)
        else answer(null, reply)
      },
    }
  }

  connect(): void {
    if (this.connected) return
    // State and id are set before the event is raised, because a listener may send at once and
    // `emit` drops everything while `connected` is false.
    this.connected = true
    this.id = crypto.randomUUID()
    this.raise('connect')
  }
  disconnect(reason = 'io client disconnect'): void {
    if (!this.connected) return
    // Set before the event, so that listeners already find the connection closed and anything they
    // send is dropped.
    this.connected = false
    this.raise('disconnect', reason)
  }
}

/**
 * A room client whose server is the test, for fake timers. The test sees everything that is sent,
 * with the time in seconds since the page was opened, and can send any event.
 */
export function createFakeRoom(inputs: Partial<RoomInputs> = {}) {
  setMaxListeners(100)
  // Must come before `openedAt` is read and the client is made, so that the clock and their timers
  // are the fake ones.
  vi.useFakeTimers()
  vi.stubGlobal('window', Object.assign(new EventTarget(), { location: new URL('http://127.0.0.1/Studio') }))
  vi.stubGlobal('navigator', { onLine: true, userAgent: '', maxTouchPoints: 0 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const openedAt = Date.now()
  // Rounds to tenths of a second: 1,240 ms gives 12.4, then 12, then 1.2.
  const now = () => Math.round((Date.now() - openedAt) / 100) / 10
  const sent: { event: string; at: number; payload: unknown }[] = []
  const doorAskedAt: number[] = []

  // The callbacks below look these members up at each call, so a test may replace them after the
  // client has been made.
  const server = {
    grant: 'grant-1' as string | null,
    token: null as string | null,
    readSnapshot: (): Promise<unknown> => Promise.resolve({ exists: false }),
    /** Returns an event, or says something to it. */
    onEvent: (_event: string, _payload: never): unknown => undefined,
  }
  const connection = new FakeConnection((event, values) => {
    // Recorded before the server reacts, so the list keeps the order of sending even when the
    // reaction makes the client send more.
    sent.push({ event, at: now(), payload: values[0] })
    return server.onEvent(event, values[0] as never)
  })
  const client = new RoomClient(
    { meetingId: 'demo', participantId: 'ben', agoraUid: 7, participantName: 'Ben', ...inputs },
    {
      open: () => connection as unknown as SocketConnection,
      getAuthToken: () => server.token,
      getGrant: () => server.grant,
      askDoor: () => void doorAskedAt.push(now()),
      readSnapshot: () => server.readSnapshot(),
    },
  )
  const say = (event: string, notice?: unknown) => connection.raise(event, notice)
  const person = { participantId: 'ben', agoraUid: '7', name: 'Ben', connectionState: 'connected' }
  return {
    server,
    client,
    connection,
    say,
    /** Takes the join that was sent last. */
    admit: () => {
      // Takes the number of joins sent so far as the id of the latest attempt: after three joins,
      // the third is admitted.
      const joinAttemptId = sent.filter(({ event }) => event === 'meeting-state:join').length
      say('meeting-state:join-saved', { joinAttemptId })
      say('meeting-state:participants-sync', { participants: { 7: person }, joinAttemptId })
    },
    /** Refuses every join from now on. */
    refuse: (reason: string) => {
      // Replaces whatever `onEvent` the test had set. The refusal waits for a microtask, so that
      // it arrives after the client's call to send the join has returned.
      server.onEvent = (event, { joinAttemptId }: { joinAttemptId: number }) => {
        const refusal = { reason, joinAttemptId }
        if (event === 'meeting-state:join')
          queueMicrotask(() => say('meeting-state:admission-required', refusal))
      }
    },
    /** When an event was sent, in seconds. */
    timesOf: (name: string) => sent.filter(({ event }) => event === name).map(({ at }) => at),
    doorAskedAt,
    // The async form lets promises settle between timers, so work that awaits a reply can set
    // further timers within the same stretch. `pass(2.5)` moves the clock by 2,500 ms.
    pass: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000),
  }
}
