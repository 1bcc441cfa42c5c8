/*
 * Keeps one host's store, queue of arrivals and current connection together. `enter` opens the
 * connection; before that, and after the function it returns has run, a decision answers
 * `COMMAND_NOT_IN_TIME` and nothing is sent. Decisions pass through `#decide`, which sends them
 * and then asks for a new list, while chat messages go straight to the connection. The list on the
 * screen changes through the store, not through the results of the commands.
 */
import { text } from '@/lib/language/translate'
import { RoomStore } from '@/realtime/room/client/state/RoomStore'
import { OWN_PAGE } from '../socket/WaitingRoomGateway'
import { Arrivals, type WaitingRoomArrival } from './Arrivals'
import { COMMAND_NOT_IN_TIME, hasAlreadyLeft, type HostCommandResult } from './HostCommandResult'
import { type HostTarget, type HostState, INITIAL_HOST_STATE } from './HostConnection'
import type { OpenHostConnection, openHostConnection } from './openHostConnection'
import { getWaitingEntryId, isWaitingGuestPending } from './waitingList'

const refuse = (message: string): HostCommandResult => ({ ok: false, message })

/** Somebody who decides who comes in: sees the waiting guests, talks with them, and lets them in or not. */
export class WaitingRoomHost {
  readonly store = new RoomStore<HostState>(INITIAL_HOST_STATE)
  readonly #target: HostTarget
  readonly #gateway
  readonly #arrivals = new Arrivals()
  #isSoundOn = false
  #connection: OpenHostConnection | null = null

  constructor(target: HostTarget, gateway = OWN_PAGE) {
    this.#target = target
    this.#gateway = gateway
  }

  setArrivalSound(isOn: boolean): void {
    this.#isSoundOn = isOn
  }

  /**
   * Starts managing. Returns the function that ends it. `open` is passed in, so that only the pages
   * of managers load it.
   */
  enter(open: typeof openHostConnection): () => void {
    const { store } = this
    const connection = open({
      target: this.#target,
      store,
      arrivals: this.#arrivals,
      // Passed as a function, so that a switch made by `setArrivalSound` while the connection is
      // open counts for the next newcomer.
      isSoundOn: () => this.#isSoundOn,
      gateway: this.#gateway,
    })
    this.#connection = connection
    return () => {
      // Leaving comes first: it aborts `life` and removes the listeners, so a late list can't
      // refill the store after the reset below.
      connection.leave()
      this.#connection = null
      this.#arrivals.forget()
      store.set(INITIAL_HOST_STATE)
    }
  }

  readonly reconnectWaitingRoom = (): void => this.#connection?.reconnect()

  readonly consumeWaitingRoomArrivals = (): readonly WaitingRoomArrival[] => {
    const arrivals = this.#arrivals.consume()
    // The store gets what is left of the queue; without this the screen would still hold the
    // arrivals just taken.
    this.store.set({ waitingRoomArrivals: this.#arrivals.queue })
    return arrivals
  }

  readonly admitParticipant = (odId: string): Promise<HostCommandResult> =>
    this.#decide(({ send }) => send('admit-participant', { ...this.#target, odId }))

  /** Admits everybody, or only the guests whom the host sees on the screen. */
  readonly admitAll = (odIds?: readonly string[]): Promise<HostCommandResult> =>
    this.#decide(({ send }) => {
      // Without `odIds` the key is left out altogether. An empty array is still sent, as a list
      // that names nobody.
      const meant = odIds ? { odIds: [...odIds] } : {}
      return send('admit-all-participants', { ...this.#target, ...meant })
    })

  readonly denyParticipant = (odId: string, reason?: string): Promise<HostCommandResult> =>
    this.#decide(({ send }) => {
      // Fixed at the press: a list that comes in while the command waits or is repeated doesn't
      // change it.
      const wasPending = this.#pendingIds().includes(odId)
      return send('deny-participant', { ...this.#target, odId, reason, wasPending })
    })

  readonly denyAll = (): Promise<HostCommandResult> =>
    this.#decide(async ({ send }) => {
      // A snapshot of the press: a guest who arrives while the denials are under way is not among
      // them.
      const odIds = this.#pendingIds()
      if (odIds.length === 0) return refuse(text('No guests are waiting right now.'))
      // The denials run side by side, each with its own retries and deadline, so the sum waits for
      // the slowest.
      const deny = (odId: string) => send('deny-participant', { ...this.#target, odId, wasPending: true })
      return summarizeDenials(await Promise.all(odIds.map(deny)))
    })

  readonly sendMessage = async (
    odId: string,
    words: string,
    senderName = 'Host',
  ): Promise<HostCommandResult> => {
    const message = words.trim()
    if (!message) return refuse(text('Message cannot be empty'))
    const { meetingId } = this.#target
    const command = { meetingId, odId, message, senderName }
    return this.#connection ? this.#connection.send('send-message-to-waiting', command) : COMMAND_NOT_IN_TIME
  }

  readonly triggerAutoAdmitRegistered = (): void =>
    this.#connection?.socket.emit('auto-admit-registered', { ...this.#target })

  /**
   * Entries without an id are dropped, because no command could name them.
   */
  #pendingIds = () =>
    this.store.get().waitingParticipants.filter(isWaitingGuestPending).map(getWaitingEntryId).filter(Boolean)

  /**
   * Asks for the list after each decision, because the list shows the outcome even if the answer
   * was lost.
   */
  async #decide(
    run: (connection: OpenHostConnection) => Promise<HostCommandResult>,
  ): Promise<HostCommandResult> {
    // Held across the wait, so that the list is asked for on the connection that carried the
    // decision. If the host has left meanwhile, that request does nothing.
    const connection = this.#connection
    if (!connection) return COMMAND_NOT_IN_TIME
    const result = await run(connection)
    connection.requestList()
    return result
  }
}

/**
 * Sums up many denials in one result. A guest who has already left counts as done, so one success
 * and one departed guest give `ok: true` with a count of 2. With failures, the count in
 * `messageVars` covers the failures alone. No results at all count as success.
 */
export function summarizeDenials(results: readonly HostCommandResult[]): HostCommandResult {
  const failures = results.filter((result) => result.ok === false && !hasAlreadyLeft(result))
  const count = failures.length
  if (count === 0) return { ok: true, count: results.length }
  const messageVars = { count }
  // When all of them failed, the first reason stands for the rest, since it tells the host more
  // than a number would.
  if (count === results.length) {
    const message = failures[0]?.message ?? text('Unable to deny the waiting guests.')
    return { ok: false, messageVars, message }
  }
  const message =
    count === 1 ? text('1 guest could not be denied.') : text('{count} guests could not be denied.')
  return { ok: false, messageVars, message }
}
