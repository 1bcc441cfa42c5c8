import { RoomStore } from '@/realtime/room/client/state/RoomStore'
import { OWN_PAGE } from '../socket/WaitingRoomGateway'
import { sendToHost } from './followHostChat'
import { type GuestPerson, type GuestTarget, type GuestState, INITIAL_GUEST_STATE } from './GuestConnection'
import { type OpenGuestConnection, openGuestConnection } from './openGuestConnection'

const ASK_AGAIN_AFTER_MS = 5_000

/**
 * A guest who waits before a room. The guest keeps the place while connections break, and hears
 * what the host decides.
 */
export class WaitingRoomGuest {
  readonly store = new RoomStore<GuestState>(INITIAL_GUEST_STATE)
  #person: GuestPerson
  readonly #target: GuestTarget
  readonly #gateway
  #connection: OpenGuestConnection | null = null
  #cooling: ReturnType<typeof setTimeout> | undefined

  constructor(target: GuestTarget, person: GuestPerson, gateway = OWN_PAGE) {
    this.#target = target
    this.#person = person
    this.#gateway = gateway
  }

  /** People may change their name while they wait: it goes out with the next join. */
  describe(person: GuestPerson): void {
    this.#person = person
  }

  /** Takes the place; returns the function that leaves it. */
  enter(): () => void {
    this.#begin(null)
    return this.disconnect
  }

  readonly disconnect = (): void => {
    this.#connection?.leave()
    this.#connection = null
    clearTimeout(this.#cooling)
    this.store.set({ retryCoolingDown: false })
  }

  /** Returns whether the message reached the host. */
  readonly sendMessage = (message: string): Promise<boolean> =>
    this.#connection ? sendToHost(this.#connection, message) : Promise.resolve(false)

  readonly canRequestAgain = (): boolean => {
    const { status, denial } = this.store.get()
    return status === 'denied' && !!denial?.eventId && !this.#person.warmHandoff
  }

  /** Asks the host to reconsider a refusal, at most once in five seconds. */
  readonly requestAgain = (): void => {
    const { denial, retryCoolingDown } = this.store.get()
    if (!this.canRequestAgain() || retryCoolingDown) return
    this.store.set({ retryCoolingDown: true })
    this.#cooling = setTimeout(() => this.store.set({ retryCoolingDown: false }), ASK_AGAIN_AFTER_MS)
    this.#begin(denial?.eventId ?? null)
  }

  #begin(deniedEventId: string | null): void {
    this.#connection?.leave()
    const { store } = this
    const { messages, retryCoolingDown } = store.get()
    store.set({ ...INITIAL_GUEST_STATE, messages, retryCoolingDown, status: 'connecting' })
    this.#connection = openGuestConnection({
      target: this.#target,
      person: () => this.#person,
      store,
      gateway: this.#gateway,
      deniedEventId,
    })
  }
}
