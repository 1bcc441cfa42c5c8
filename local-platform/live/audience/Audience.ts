import type { Server as SocketServer, Socket } from 'socket.io'
import { contractMarksIdOf } from '@protocol/contracts/live'
import { recordOf, textOf } from '@protocol/fields'
import type { RoomNoticeName } from '@protocol/room/events'
import type { ViewerNotices, ViewerState } from '@protocol/room/viewers'
import { findEffect } from '@/stage/rules/reactionEffects'
import { RateLimit } from '../../ground/http/rateLimit'
import type { Participant } from '../rooms/participant'

/** One attendee's seat. It is kept in memory: after a restart the page's next heartbeat takes it again. */
export interface ViewerSeat {
  /** Public, unlike the viewer session id that it is made from. */
  readonly id: string
  readonly viewerType: 'webinar' | 'meeting'
  /** The id that the room's door knows; a removal must name it. */
  readonly doorId: string
  /** Lets the room's handlers treat an attendee as anybody else. */
  readonly participant: Participant
  /** The latest admission token's serial. */
  serial: string
  source: 'channel' | 'stream'
  /** The page was closed, and may be opened again in a moment. */
  isAway: boolean
  /** Until then the seat is kept for a page that has not connected yet; null once it has. */
  expectedUntil: number | null
}

const DONE_ON_STAGE = [
  'meeting-state:scene-changed',
  'meeting-state:stage-layout-changed',
  'meeting-state:screen-share-changed',
  'meeting-state:whiteboard-session-changed',
  'meeting-state:laser-pointer-changed',
  'laser-pointer:move',
  'meeting-state:annotation-start',
  'meeting-state:annotation-point',
  'meeting-state:annotation-erase',
  'meeting-state:annotation-clear',
] as const satisfies readonly RoomNoticeName[]

/**
 * Notices that attendees get unchanged. After any other one, they get what has changed in their
 * viewer state.
 */
const PASSED_ON = new Set<RoomNoticeName>([
  'meeting-state:chat-message-broadcast',
  'meeting-state:message-updated',
  'meeting-state:chat-cleared',
  'meeting-state:comment-featured',
  'meeting-state:reaction-broadcast',
  'meeting-state:broadcast-message',
  'meeting-state:qa-changed',
  'meeting-state:mic-state',
  ...DONE_ON_STAGE,
  'meeting-state:started-at',
  'meeting-state:webinar-ended',
  'meeting-state:ended',
])

/**
 * What hosts do on stage. While a live stream is off air, that is not for its audience, whether it
 * watches from the Viewer or from within the room.
 */
export const OF_STAGE: ReadonlySet<string> = new Set<RoomNoticeName | keyof ViewerNotices>([
  'meeting-state:viewer-state',
  'oxa:present',
  ...DONE_ON_STAGE,
])

/** Collects changes, such as a thousand votes, into a few pushes. */
const PUSH_DELAY_MS = 150
/** More than anybody can tell apart on a stage. */
const REACTIONS_PER_SECOND = 20

/** Whether a notice is about marks on a shared contract. Only people in the room may see those. */
export const isOnContract = ({ shareId }: { shareId?: unknown }): boolean =>
  textOf(shareId).startsWith(contractMarksIdOf(''))

/** Those who watch a room from the Viewer, and what they are told. */
export class Audience {
  readonly seats = new Map<string, ViewerSeat>()
  /** Who waits for a seat: since when, and when they last asked. */
  readonly queue = new Map<string, { since: number; askedAt: number }>()
  readonly #sockets: SocketServer
  readonly #group: string
  readonly #readState: () => ViewerState | null
  readonly #isOffAir: () => boolean
  readonly #isApart: (id: string) => boolean
  readonly #reactions = new RateLimit(Date.now, { allowed: REACTIONS_PER_SECOND, windowMs: 1_000 })
  /** Each part of the viewer state as it was last pushed, as text. */
  readonly #pushed = new Map<string, string>()
  #push: NodeJS.Timeout | null = null

  constructor(
    sockets: SocketServer,
    group: string,
    {
      readState,
      isOffAir,
      isApart,
    }: {
      readState: () => ViewerState | null
      isOffAir: () => boolean
      /** Whether this person has been sent to a breakout room, perhaps on another page. */
      isApart: (id: string) => boolean
    },
  ) {
    this.#sockets = sockets
    this.#group = group
    this.#readState = readState
    this.#isOffAir = isOffAir
    this.#isApart = isApart
  }

  /** The seats whose page is open. */
  present = (): ViewerSeat[] => [...this.seats.values()].filter(({ isAway }) => !isAway)

  /**
   * Whether somebody watches now. A seat alone is not enough: it is kept after the page was closed,
   * and while a live stream is off air, when its hosts are among themselves. Somebody in a breakout
   * room must not hear the main room on a second page.
   */
  isPresent = (id: string): boolean => {
    const seat = this.seats.get(id)
    if (seat?.isAway !== false) return false
    return seat.participant.standing !== null || !(this.#isOffAir() || this.#isApart(id))
  }

  /**
   * The seat on which somebody watches now. The door must have let them in for it: anybody can take a
   * seat under the id of somebody who was in the room, and must not keep them there by it.
   */
  seatOf(id: string, doorId: string): ViewerSeat | null {
    const seat = this.seats.get(id)
    const isTheirs = doorId === id || doorId === seat?.doorId
    return seat && isTheirs && this.isPresent(id) ? seat : null
  }

  subscribe(seat: ViewerSeat, socket: Socket) {
    if (seat.participant.socket !== socket) this.unsubscribe(seat)
    seat.participant.socket = socket
    seat.expectedUntil = null
    void socket.join(this.#group)
    // The newcomer may have read a later state than the last push. So the next push sends every
    // part.
    if (this.#push || this.seats.size === 1) this.#pushed.clear()
  }

  unsubscribe({ participant }: ViewerSeat) {
    void participant.socket?.leave(this.#group)
    participant.socket = null
  }

  tell(name: string, notice?: unknown, except?: Socket | null) {
    if (OF_STAGE.has(name) && this.#isOffAir()) return this.#tellTeam(name, notice, except)
    const everybody = this.#sockets.to(this.#group)
    ;(except ? everybody.except(except.id) : everybody).emit(name, notice)
  }

  #tellTeam(name: string, notice: unknown, except?: Socket | null) {
    for (const { participant } of this.seats.values())
      if (participant.standing !== null && participant.socket !== except)
        participant.socket?.emit(name, notice)
  }

  /** Follows what the room tells its people. */
  passOn(name: RoomNoticeName, notice: unknown, except?: Participant) {
    if (this.seats.size === 0 || recordOf(notice)._stageScope) return
    if (isOnContract(recordOf(notice))) return
    if (name === 'meeting-state:effect-broadcast') {
      // The Viewer has no effects of its own. It shows their emoji, as of a reaction.
      const emoji = findEffect(textOf(recordOf(notice).effectId))?.emoji
      if (emoji) this.passOn('meeting-state:reaction-broadcast', { reaction: { emoji } })
      return
    }
    if (!PASSED_ON.has(name)) {
      this.#push ??= setTimeout(() => this.#pushChanges(), PUSH_DELAY_MS).unref()
      return
    }
    if (name === 'meeting-state:reaction-broadcast' && !this.#reactions.allow(name)) return
    this.tell(name, notice, except?.socket)
  }

  clear() {
    for (const seat of this.seats.values()) {
      seat.participant.cancelDeparture?.()
      this.unsubscribe(seat)
    }
    this.seats.clear()
    this.queue.clear()
    this.#pushed.clear()
  }

  #pushChanges() {
    this.#push = null
    const changed = Object.entries(this.#readState() ?? {}).filter(([part, value]) => {
      const text = JSON.stringify(value)
      return this.#pushed.get(part) !== text && this.#pushed.set(part, text)
    })
    if (changed.length > 0) this.tell('meeting-state:viewer-state', Object.fromEntries(changed))
  }
}
