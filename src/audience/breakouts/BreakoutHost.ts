/*
 * Carries out what a host does with breakout rooms: opening, closing, adding and removing them,
 * sending messages, and answering calls for help. Requests go out through the current meeting
 * state, and refusals or a missing connection end up as a toast or a failure notice. The live
 * value `busy` is the shared lock: opening, adding, removing and messaging refuse to begin while
 * it is set. Closing, timers and help requests do not use it. Without a running session, adding a
 * room changes only the local draft.
 */
import { getIntlLocale, getUiLocale } from '@/lib/language/activeLocale'
import { translate } from '@/lib/language/translate'
import { createLive, createLiveRecord, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import type {
  BreakoutFailure,
  BreakoutPlan,
  OnBreakoutAnswer,
} from '@/realtime/room/client/actions/RoomActions'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { breakoutRefusalMessage } from '@/realtime/room/delivery/breakoutRefusalMessage'
import { BREAKOUT_ROOM_REQUEST_LIMIT } from '@/realtime/room/records/breakouts'
import type { BreakoutHelpRequestEntry } from './activeBreakoutState'
import type { Breakouts } from './Breakouts'
import { BreakoutDraft } from './draft/BreakoutDraft'
import { nextRoomName } from './draft/roomNames'
import { requestWithAck, showFailure } from './requestWithAck'

/** How many rooms a host may have. */
export const roomLimitOf = ({
  breakoutRoomLimit: limit,
}: Pick<MeetingStateValue, 'breakoutRoomLimit'>): number =>
  limit && limit > 0 ? Math.min(limit, BREAKOUT_ROOM_REQUEST_LIMIT) : BREAKOUT_ROOM_REQUEST_LIMIT

const describeBreakoutError = (reply: BreakoutFailure | undefined, fallback: string) =>
  breakoutRefusalMessage(translate, reply, fallback, getIntlLocale(getUiLocale()))

/**
 * Words the local check through the same function as a refusal from the server, so both read
 * alike.
 */
const describeLimit = (limit: number) => describeBreakoutError({ code: 'BREAKOUT_ROOM_LIMIT', limit }, '')

/** Sends a request and waits for its answer; null when it could not be sent. */
const answerOf = (send: (onAnswer: OnBreakoutAnswer) => boolean) =>
  new Promise<BreakoutFailure | null>((resolve) => {
    // A false result means that nothing was sent, so no answer will come and the promise settles
    // with null at once. Otherwise it settles when the answer arrives.
    if (!send(resolve)) resolve(null)
  })

/**
 * Removal carries the room id, so it can be told which room is being deleted. Null means that
 * nothing is pending.
 */
type Busy = 'open' | 'add' | `remove:${string}` | 'message' | null

/** What a host prepares and does to the breakout rooms. It outlasts the dialog, so nothing typed is lost. */
export class BreakoutHost {
  readonly breakouts: Breakouts
  readonly draft = new BreakoutDraft()
  /** The message being written; without chosen rooms it goes to all. */
  readonly message = createLiveRecord<{ text: string; roomIds: readonly string[] }>({ text: '', roomIds: [] })
  readonly #busy = createLive<Busy>(null)
  /** The one request that waits for its answer. */
  readonly busy: Live<Busy> = this.#busy

  constructor(breakouts: Breakouts) {
    this.breakouts = breakouts
    // Opening reports only failures through a callback; success shows in rooms becoming active.
    // Checking for "open" keeps such an update from releasing the lock of another request.
    breakouts.active.subscribe(() => {
      if (breakouts.active.get() && this.#busy.get() === 'open') this.#busy.set(null)
    })
  }

  get #room(): MeetingStateValue {
    return this.breakouts.room.get()
  }

  /** Opens the rooms of a plan; without one, the drafted rooms. */
  handleStartBreakout(given?: BreakoutPlan): void {
    // Gives no plan while another request is pending, and the draft may have none to offer either.
    // Both cases end quietly.
    const plan = this.#busy.get() ? null : (given ?? this.draft.toPlan())
    if (!plan) return
    // Checked before the lock is taken, so a plan that is too large leaves nothing to undo.
    const limit = roomLimitOf(this.#room)
    if (plan.rooms.length > limit)
      return showFailure(translate('Too Many Breakout Rooms'), describeLimit(limit))
    const fail = (description: string) => {
      this.#busy.set(null)
      showFailure(translate('Breakout Rooms Unavailable'), description)
    }
    const onFailed = (reply?: BreakoutFailure) =>
      fail(describeBreakoutError(reply, translate('The breakout rooms did not open. Try again.')))
    // Set before sending. If the failure callback ran during the call, a later assignment would
    // lock the host out again.
    this.#busy.set('open')
    if (!this.#room.emitBreakoutStart(plan, { onFailed }))
      fail(translate('Reconnect to the meeting before opening breakout rooms.'))
  }

  handleEndBreakout(): void {
    if (this.#room.emitBreakoutCloseRooms()) return
    showFailure(
      translate('Breakout Rooms Unavailable'),
      translate('Reconnect to the meeting before ending breakout rooms.'),
    )
  }

  /** Adds a room to the running session, or else to the draft. */
  async handleBreakoutAddRoom(): Promise<void> {
    const active = this.breakouts.active.get()
    const { rooms } = active ?? this.draft.seating.get()
    const limit = roomLimitOf(this.#room)
    // Equality already refuses, because one more room would exceed the limit: with a limit of 10,
    // a ninth room leads on to a tenth, but ten rooms do not lead to an eleventh.
    if (rooms.length >= limit) return void toast.error(describeLimit(limit))
    // Precedes the busy check, so the draft can still grow while a request is pending.
    if (!active) return this.draft.addRoom()
    if (this.#busy.get()) return
    // The new name is worked out from the rooms that are running now.
    const reply = await this.#ask('add', (done) => this.#room.emitBreakoutAddRoom(nextRoomName(rooms), done))
    if (!reply)
      showFailure(
        translate('Breakout Room Unavailable'),
        translate('Reconnect to the meeting before adding a breakout room.'),
      )
    else if (reply.success) toast.success(translate('Breakout room added'))
    else toast.error(describeBreakoutError(reply, translate('Could not add breakout room')))
  }

  /** Deletes a running room; its people return to the main room. */
  async handleBreakoutRemoveRoom(roomId: string): Promise<void> {
    if (this.#busy.get()) return
    const reply = await this.#ask(`remove:${roomId}`, (done) =>
      this.#room.emitBreakoutRemoveRoom(roomId, done),
    )
    // Null means that the request was not sent. A refusal does get a reply, and is reported with
    // its own error text further down.
    if (!reply)
      showFailure(
        translate('Breakout Room Unavailable'),
        translate('Reconnect to the meeting before deleting a breakout room.'),
      )
    else if (reply.success) toast.success(translate('Breakout room deleted'))
    else toast.error(translate(reply.error || 'Could not delete breakout room'))
  }

  /** Sends the message. It is cleared only once the room has taken it. */
  async handleBreakoutBroadcast(): Promise<void> {
    const { text, roomIds } = this.message.get()
    if (!text.trim() || this.#busy.get()) return
    const open = this.breakouts.active.get()?.rooms.filter(({ isActive }) => isActive) ?? []
    // Rooms chosen earlier may have closed since, so only those still open are kept.
    const chosen = roomIds.filter((roomId) => open.some(({ id }) => id === roomId))
    // With rooms A and B open, choosing A sends just A. Choosing both, or none, sends undefined,
    // which addresses all rooms.
    const targets = chosen.length === 0 || chosen.length === open.length ? undefined : chosen
    const reply = await this.#ask('message', (done) =>
      this.#room.emitBreakoutBroadcastMessage(text, targets, done),
    )
    // Covers both a message that was not sent and one that was refused. Text and chosen rooms are
    // kept, so the host can try again.
    if (!reply?.success) {
      const reason = translate(
        reply?.error || 'Reconnect to the meeting before sending a breakout broadcast.',
      )
      return showFailure(translate('Breakout Broadcast Unavailable'), reason)
    }
    // The host may go on typing while the answer is awaited. Changed text is a new message and
    // must not be wiped.
    if (this.message.get().text === text) this.message.set({ text: '', roomIds: [] })
  }

  /** Starts a running room's timer anew. */
  handleBreakoutSetRoomTimer(roomId: string, minutes: number): void {
    this.#room.emitBreakoutSetRoomTimer(roomId, minutes)
  }

  async handleHelpRequestHandled({ roomId, odId }: BreakoutHelpRequestEntry): Promise<void> {
    const { socket, meetingId = '' } = this.#room
    // Waits for a confirmation without taking the lock. "done" passes silently, "offline" asks the
    // host to reconnect, and any other outcome counts as unconfirmed.
    const outcome = await requestWithAck(socket, 'breakout:respond-help', { meetingId, roomId, odId })
    if (outcome === 'offline')
      showFailure(
        translate('Help request still open'),
        translate('Reconnect to the meeting before dismissing a help request.'),
      )
    else if (outcome !== 'done')
      showFailure(
        translate('Dismiss not confirmed'),
        translate("We couldn't confirm the dismiss. Try again."),
      )
  }

  /**
   * Holds the lock from just before sending until the answer is in. It does not check whether the
   * lock is free, so callers must do that first, or they would overwrite the mark of a pending
   * request.
   */
  async #ask(busy: Busy, send: (onAnswer: OnBreakoutAnswer) => boolean) {
    this.#busy.set(busy)
    const reply = await answerOf(send)
    this.#busy.set(null)
    return reply
  }
}
