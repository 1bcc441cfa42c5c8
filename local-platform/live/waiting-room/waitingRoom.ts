import type { Socket } from 'socket.io'
import type {
  AdmissionResponse,
  WaitingGuest,
  WaitingList,
  WaitingRoomMessage,
} from '@protocol/room/waitingRoom'
import { watchForFlood } from '../../ground/sockets/watchForFlood'
import { Steps } from '../../ground/Steps'

/** What a guest can prove besides the id they wait under: webinar attendees come to the door under another one. */
export interface GuestProofs {
  email: string
  /** A secret of the guest's browser. */
  registrationDevice: string
  registrationToken: string
  accountUserId: string | null
}

/** One person in the waiting room, as it outlives a restart. */
export interface WaitingRecord {
  guest: WaitingGuest
  proofs: GuestProofs
  messages: WaitingRoomMessage[]
  /** What a host has decided; it stands until the guest asks again. */
  decision: AdmissionResponse | null
  /** The id under which somebody who was let in came to the door. */
  enteredAs?: string
  /** In a clinic, the appointment by whose link the patient came. */
  appointmentId?: string
  /** Stands for the address to which that link was mailed. */
  invitee?: string
  /** What the guest's page calls itself, where the list names them by another id. */
  claimedId?: string
  /**
   * Let in with everybody who waited, without a host's decision. The door still asks this guest for
   * the room's password.
   */
  isLetInByRule?: boolean
  /** A host has dismissed the reminder that this guest was let in and has not come. */
  isDismissed?: boolean
}

export interface WaitingEntry extends WaitingRecord {
  /** Null while the connection is lost; the place is kept for a moment. */
  socket: Socket | null
  /** While a page moves to another connection, the one before: the move may fail. */
  formerSocket: Socket | null
}

/** What the page of a guest calls itself. */
export const calledId = ({ guest, claimedId }: WaitingEntry) => claimedId ?? guest.odId

export interface WaitingManager {
  socket: Socket
  hostId: string
  /** Asked before each message: a co-host may have lost the rights meanwhile. */
  mayManage: () => boolean
}

/**
 * Hosts are told of changes at most this often: strangers may come, go and rename themselves
 * without end.
 */
const TOLD_EVERY_MS = 250
/**
 * For each of them: they may be thousands, and the host's connection carries more than their names.
 */
const TOLD_EVERY_MS_EACH = 2
/** What all of them write in ten seconds: each host gets it at once. */
const MAX_WRITTEN = 200_000
/** Of all talks together, as a host gets them who comes back. */
const LONGEST_TALKS = 1_000_000
/** Each message also carries its id, names and time. */
const AROUND_WORDS = 250

/** Who waits before one room, and who decides about them. */
export class WaitingRoom {
  readonly entries = new Map<string, WaitingEntry>()
  /**
   * Guests whose page has been gone for a while, for example on a locked phone. No host sees them
   * until they are back.
   */
  readonly asleep = new Set<WaitingEntry>()
  readonly managers = new Map<string, WaitingManager>()
  /** Whether the guests were last told that a host is there. */
  wasHostOnline = false
  /** Numbers the lists that hosts get. */
  revision = 0
  /** Counts what is written, and says whether it is more than hosts can be told. */
  readonly isWrittenTooMuch = watchForFlood(MAX_WRITTEN)
  readonly #keep: () => void
  readonly #tellEveryMs = () => Math.max(TOLD_EVERY_MS, this.entries.size * TOLD_EVERY_MS_EACH)
  /** Tells hosts the list. */
  readonly #news = new Steps(
    () => this.tellManagers('waiting-room-update', { type: 'changed', ...this.list() }),
    this.#tellEveryMs,
  )

  constructor(keep: () => void) {
    this.#keep = keep
  }

  records = (): WaitingRecord[] => [...this.entries.values()].map(withoutSockets)

  /** Those who wait or are on their way in, in the order of their coming; the denied are off the list. */
  #listed = () =>
    [...this.entries]
      .filter(([, { decision, isDismissed }]) => !decision || (decision.admitted && !isDismissed))
      .toSorted(([, one], [, other]) => one.guest.joinedAt - other.guest.joinedAt)

  list = (): WaitingList => ({
    waitingList: this.#listed().map(([, { guest }]) => guest),
    revision: this.revision,
  })

  /**
   * The conversations of the listed guests only: the latest of each, so that all of them fit
   * through a host's connection. A guest who was made co-host gets them, too, and has nothing to do
   * with people who were turned away.
   */
  chats() {
    const listed = this.#listed()
    const space = LONGEST_TALKS / listed.length
    return Object.fromEntries(listed.map(([odId, { messages }]) => [odId, endOfTalk(messages, space)]))
  }

  /** Tells all hosts the new list, at once or soon, and numbers it. */
  changed() {
    this.revision += 1
    this.#keep()
    this.#news.ask()
  }

  /**
   * Hosts see their own decisions at once. While one turns a thousand people away, the long list is
   * sent only now and then.
   */
  tellDecision() {
    if (this.#tellEveryMs() === TOLD_EVERY_MS) this.#news.tellNow()
  }

  tellManagers(event: string, notice: object) {
    for (const [id, { socket, mayManage }] of this.managers) {
      if (!mayManage()) {
        this.managers.delete(id)
        socket.emit('waiting-room-access-denied', { retryable: false })
      } else socket.emit(event, notice)
    }
  }
}

/** In a clinic, those about whom no doctor has decided yet. */
export const listWaitingPatients = ({ entries }: WaitingRoom): WaitingEntry[] =>
  [...entries.values()].filter(({ decision, guest }) => !decision && !guest.isHandoffClaimant)

const MAX_MESSAGES = 200
/** Far more than anybody writes before a door. All of it is stored with each message, and every host gets it. */
const LONGEST_TALK = 20_000

/** Adds to the talk between a guest and the hosts, of which the latest words are kept. */
export function addToTalk(messages: WaitingRoomMessage[], message: WaitingRoomMessage) {
  messages.push(message)
  let length = messages.reduce((sum, one) => sum + one.message.length, 0)
  while (messages.length > MAX_MESSAGES || length > LONGEST_TALK)
    length -= messages.shift()?.message.length ?? length
}

function endOfTalk(messages: readonly WaitingRoomMessage[], space: number): WaitingRoomMessage[] {
  let left = space
  const leftOut = messages.findLastIndex(({ message }) => {
    left -= message.length + AROUND_WORDS
    return left < 0
  })
  return messages.slice(leftOut + 1)
}

function withoutSockets(entry: WaitingEntry): WaitingRecord {
  const { socket: _, formerSocket: __, ...record } = entry
  return record
}
