import { WEBHOOK_EVENT_IDS } from '@protocol/webhooks'
import { createSignal } from '@/lib/live/Live'
import { type DueKind, dueKind, type DueWork } from './dueWork'
import type { Records } from './storage/records'

/**
 * The events that families send each other. Webhooks, integrations, rewards and notifications
 * depend on them.
 */
const EVENT_NAMES = [
  ...WEBHOOK_EVENT_IDS,
  // Between families only; no webhook carries them.
  /** A host has opened the room for an event, or has launched or ended its webinar. */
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
  /** Somebody (`ownerId`) has changed their name. The old one is in `data.before`. */
  'account.renamed',
  /** Staff, or the client that manages it, have closed an account (`ownerId`). */
  'account.blocked',
  /**
   * An account (`ownerId`) was created with a typed address (`data.email`), and has now proved that
   * it reads its mail.
   */
  'address.proved',
  /** The deletion of an account (`ownerId`) was requested. It happens a moment later. */
  'account.closing',
  /**
   * An account (`ownerId`, `data.email`) is being deleted with everything that it owns. Its records
   * can still be read.
   */
  'account.deleting',
  'account.deleted',
  /**
   * The rights of `data.userId` in the workspace or one of its rooms have changed. `data.hasLeft`
   * is set if they left its team.
   */
  'access.changed',
  'sign-in.started',
  /**
   * The sign-in has a new token, in the browser in which the password was changed. Other copies of
   * the old token have ended.
   */
  'sign-in.renewed',
  'sign-in.ended',
  'record.created',
  'record.updated',
  'record.deleted',
  /** A test has reset the platform. Forget everything that is only kept in memory. */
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

/**
 * These events are sent immediately, even inside a transaction, because listeners need data that is
 * about to be removed.
 */
const TOLD_BEFOREHAND: readonly EventName[] = ['account.deleting', 'room.ending', 'platform.reset']

type Names = EventName | readonly EventName[] | 'all'
type Listener = (event: PlatformEvent) => unknown

interface Follower {
  names: readonly EventName[]
  work: DueKind<PlatformEvent>
}

const namesIn = (names: Names): readonly EventName[] => (names === 'all' ? EVENT_NAMES : [names].flat())

export class EventBus {
  readonly #happened = createSignal<[PlatformEvent]>()
  readonly #followers: Follower[] = []
  readonly #records: Records
  readonly #due: DueWork
  readonly #isoNow: () => string

  constructor({ records, due, isoNow }: { records: Records; due: DueWork; isoNow: () => string }) {
    this.#records = records
    this.#due = due
    this.#isoNow = isoNow
  }

  /**
   * Calls `listener` for the named events. Returns a function that ends this.
   * What the listener stores before its first `await` is in the same transaction as the announced
   * fact: after a crash, either both are stored or neither. If it fails, this is logged and not
   * tried again.
   */
  on(names: Names, listener: Listener): () => void {
    const wanted = namesIn(names)
    return this.#happened.subscribe((event) => {
      try {
        if (wanted.includes(event.name)) this.#records.transaction(() => listener(event))
      } catch (error) {
        console.error(`A listener of "${event.name}" failed:`, error)
      }
    })
  }

  /**
   * The same for work that takes time, such as a request to another service, or that must be tried
   * again after a failure. `work` is a name that must never change. `run` follows the rules of
   * `due.handle`.
   */
  follow(names: Names, work: string, run: Listener) {
    const kind = dueKind<PlatformEvent>(work)
    this.#followers.push({ names: namesIn(names), work: kind })
    this.#due.handle(kind, run)
  }

  /** Announces an event. Listeners are called at the end of the current transaction. */
  announce(name: EventName, ownerId: string, data: Readonly<Record<string, unknown>> = {}) {
    const event: PlatformEvent = { name, ownerId, at: this.#isoNow(), data }
    const followers = this.#followers.filter(({ names }) => names.includes(name))
    if (followers.length > 0)
      this.#records.transaction(() => followers.forEach(({ work }) => this.#due.add(work, event)))
    if (TOLD_BEFOREHAND.includes(name)) this.#happened.emit(event)
    else this.#records.beforeCommit(() => this.#happened.emit(event))
  }
}
