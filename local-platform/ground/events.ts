import { WEBHOOK_EVENT_IDS } from '@protocol/webhooks'
import { createSignal } from '@/lib/live/Live'

/** What families tell each other. Webhooks, integrations, rewards and notifications live on these. */
const EVENT_NAMES = [
  ...WEBHOOK_EVENT_IDS,
  // Between families only; no webhook carries them.
  /** A host came with an event, or launched or ended its webinar. */
  'room.event-changed',
  /** Somebody has written, voted or reacted for the first time since they came. */
  'participant.engaged',
  /** A session is about to end: its state can still be read. */
  'room.ending',
  /** A payment page has ended in "paid", "failed" or "cancelled". */
  'payment.settled',
  /** A contract's copy was sent or has changed; a live one names its room and session. */
  'contract.changed',
  'lead.captured',
  'order.paid',
  'order.refunded',
  'account.created',
  /** An account (`ownerId`) that came with a typed address (`data.email`) has proved that it is theirs. */
  'address.proved',
  /** An account (`ownerId`, `data.email`) is about to go with all that it owns: its records can still be read. */
  'account.deleting',
  'account.deleted',
  /** What `data.userId` may do in the workspace, or in one of its rooms, has changed; `data.hasLeft` if they left its team. */
  'access.changed',
  'sign-in.started',
  'sign-in.ended',
  'record.created',
  'record.updated',
  'record.deleted',
  /** A test asked for the seed again: forget what is only in memory. */
  'platform.reset',
] as const

export type EventName = (typeof EVENT_NAMES)[number]

export interface PlatformEvent {
  name: EventName
  /** The account that it happened to: the id of the workspace's owner. */
  ownerId: string
  at: string
  data: Readonly<Record<string, unknown>>
}

type Listener = (event: PlatformEvent) => void

export class EventBus {
  readonly #happened = createSignal<[PlatformEvent]>()
  readonly #isoNow: () => string

  constructor(isoNow: () => string) {
    this.#isoNow = isoNow
  }

  /** Hears the named events, or all of them when none is named; the answer ends it. */
  on(names: EventName | readonly EventName[] | 'all', listener: Listener): () => void {
    const wanted: readonly EventName[] = names === 'all' ? EVENT_NAMES : [names].flat()
    return this.#happened.subscribe((event) => {
      try {
        if (wanted.includes(event.name)) listener(event)
      } catch (error) {
        console.error(`A listener of "${event.name}" failed:`, error)
      }
    })
  }

  /** Tells what happened, after it is stored. A listener that fails never undoes it. */
  announce(name: EventName, ownerId: string, data: Readonly<Record<string, unknown>> = {}) {
    this.#happened.emit({ name, ownerId, at: this.#isoNow(), data })
  }
}
