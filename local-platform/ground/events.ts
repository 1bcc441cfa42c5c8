import { WEBHOOK_EVENT_IDS } from '@protocol/webhooks'
import { createSignal } from '@/lib/live/Live'
import { type DueKind, dueKind, type DueWork } from './dueWork'
import type { Records } from './storage/records'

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
  /** Somebody (`ownerId`) goes by another name than before (`data.before`). */
  'account.renamed',
  /** An account (`ownerId`) that came with a typed address (`data.email`) has proved that it is theirs. */
  'address.proved',
  /** Somebody wants an account (`ownerId`) deleted: it goes a moment later. */
  'account.closing',
  /** An account (`ownerId`, `data.email`) is about to go with all that it owns: its records can still be read. */
  'account.deleting',
  'account.deleted',
  /** What `data.userId` may do in the workspace, or in one of its rooms, has changed; `data.hasLeft` if they left its team. */
  'access.changed',
  'sign-in.started',
  /** It goes on by a new token in the browser in which the password was changed, and in no other. */
  'sign-in.renewed',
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

/** Told while what is about to go can still be read, so also in the middle of a transaction. */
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
   * Hears the named events; the answer ends it. What a listener stores before it waits for anything is stored with the
   * fact that was announced: a crash leaves both or neither. One that fails is told in the log, and not called again.
   */
  on(names: Names, listener: Listener): () => void {
    const wanted = namesIn(names)
    return this.#happened.subscribe((event) => {
      try {
        if (wanted.includes(event.name)) this.#records.together(() => listener(event))
      } catch (error) {
        console.error(`A listener of "${event.name}" failed:`, error)
      }
    })
  }

  /**
   * The same for what has to wait, as for another service, and for what is to be tried again when it fails. `work` names
   * the follower for good. What holds for `due.handle` holds for `run`.
   */
  follow(names: Names, work: string, run: Listener) {
    const kind = dueKind<PlatformEvent>(work)
    this.#followers.push({ names: namesIn(names), work: kind })
    this.#due.handle(kind, run)
  }

  /** Tells what happened at the end of the transaction that it happened in. */
  announce(name: EventName, ownerId: string, data: Readonly<Record<string, unknown>> = {}) {
    const event: PlatformEvent = { name, ownerId, at: this.#isoNow(), data }
    const followers = this.#followers.filter(({ names }) => names.includes(name))
    if (followers.length > 0)
      this.#records.together(() => followers.forEach(({ work }) => this.#due.add(work, event)))
    if (TOLD_BEFOREHAND.includes(name)) this.#happened.emit(event)
    else this.#records.atLast(() => this.#happened.emit(event))
  }
}
