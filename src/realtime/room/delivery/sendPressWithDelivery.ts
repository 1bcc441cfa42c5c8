import type { ActionDelivery, PressAnswer, RoomPayload, RoomRequestName } from '@protocol/room/events'
import { translate } from '@/lib/language/translate'
import { isServerClockFresh, requestServerClockPing, serverTimeAtPerfStamp } from '../socket/serverClock'
import { isInRoom, type DeliverySocket } from './DeliverySocket'
import { sendWithAnswer } from './sendWithAnswer'

/** Requests that carry a stamp: the room acts on each once, however often it arrives. */
export type PressName = {
  [Name in RoomRequestName]: 'actionDelivery' extends keyof RoomPayload<Name> ? Name : never
}[RoomRequestName]

/** How a press ended; `ok` is true only when it is known to have worked. */
export interface PressOutcome extends PressAnswer {
  /** The room's broadcast of the effect came before its answer. */
  echoed?: true
  /** The room was asked afterwards what became of it. */
  asked?: true
  /** Another press was on its way already; nothing was sent for this one. */
  duplicate?: true
  /** A later press took its place. */
  superseded?: true
  /** It was sent, and nobody knows whether it worked. */
  uncertain?: true
}

export interface Press<Name extends PressName = PressName> {
  socket: DeliverySocket | null | undefined
  /** "prefix:target". At most one press for each key, and for each target, is on its way. */
  key: string
  event: Name
  payload: Omit<RoomPayload<Name>, 'actionDelivery'> & { meetingId: string }
  /** The room's session that the press is meant for. */
  sessionId: string | null
  /** The room's session now. A press never reaches another session than its own. */
  getSessionId: () => string | null
  onPending?: (isPending: boolean) => void
  id?: string
  /** Replaces a press of the same key instead of joining it. */
  supersede?: boolean
  /** May go out before the room's session is known. */
  sessionless?: boolean
  /** Asks the room at the deadline, and until it answers, instead of giving up. */
  askRoom?: boolean
  /** Waits for another press on the same target. Without this, the later press is not sent. */
  waitsForOthers?: boolean
}

const PRESS_DEADLINE_MS = 12_000
const GRACE_MS = 2_000
const TURN_MS = 200
const ANSWER_WAIT_MS = 1_200

const refused = (error: string): PressOutcome => ({ ok: false, error })
const uncertainText = () =>
  translate('Could not confirm the action. Check the participant, then press again.')

type PressTurn = 'send' | 'ask' | 'wait' | 'not-in-time' | 'uncertain'

interface PressProgress {
  elapsedMs: number
  wasSent: boolean
  /** Sent once more after the deadline. */
  wasSentLate: boolean
  askRoom: boolean
}

/** What is due for a press that has no answer yet. */
function nextPressTurn({ elapsedMs, wasSent, wasSentLate, askRoom }: PressProgress): PressTurn {
  if (elapsedMs < PRESS_DEADLINE_MS) return 'send'
  if (!wasSent) return 'not-in-time'
  if (askRoom) return 'ask'
  if (elapsedMs >= PRESS_DEADLINE_MS + GRACE_MS) return 'uncertain'
  return wasSentLate ? 'wait' : 'send'
}

const accessChanged = () => refused(translate('Your room or access changed. The action was not retried.'))

/** One press on its way: it takes a turn every 200 ms until something ends it. */
class PendingPress<Name extends PressName = PressName> {
  readonly outcome: Promise<PressOutcome>
  readonly id: string
  readonly #socket: DeliverySocket
  readonly #press: Press<Name>
  readonly #stamp: ActionDelivery
  readonly #pressedAt = performance.now()
  readonly #timer = setInterval(() => this.takeTurn(), TURN_MS)
  readonly #forget: () => void
  #settle!: (outcome: PressOutcome) => void
  #hasEnded = false
  #isAnswerDue = false
  #wasSentLate = false

  constructor(socket: DeliverySocket, press: Press<Name>, forget: () => void) {
    this.#socket = socket
    this.#press = press
    this.#forget = forget
    this.id = press.id ?? crypto.randomUUID()
    this.#stamp = { id: this.id, sessionId: press.sessionId || null, issuedAt: null }
    this.outcome = new Promise((resolve) => (this.#settle = resolve))
  }

  end(outcome: PressOutcome): void {
    if (this.#hasEnded) return
    this.#hasEnded = true
    clearInterval(this.#timer)
    this.#forget()
    this.#press.onPending?.(false)
    this.#settle(outcome)
  }

  takeTurn(): void {
    const { sessionId, issuedAt } = this.#stamp
    if (sessionId && this.#press.getSessionId() !== sessionId) {
      this.end(accessChanged())
      return
    }
    const elapsedMs = performance.now() - this.#pressedAt
    const turn = nextPressTurn({
      elapsedMs,
      wasSent: issuedAt !== null,
      wasSentLate: this.#wasSentLate,
      askRoom: !!this.#press.askRoom,
    })
    if (turn === 'not-in-time') this.end(refused(translate("That didn't happen in time. Press again.")))
    if (turn === 'uncertain') this.end({ ...refused(uncertainText()), uncertain: true })
    if (this.#isAnswerDue || !isInRoom(this.#socket)) return
    if (turn === 'send') this.#send(elapsedMs >= PRESS_DEADLINE_MS)
    if (turn === 'ask') this.#ask()
  }

  #send(isLate: boolean): void {
    if (this.#stamp.issuedAt === null && !isServerClockFresh()) {
      requestServerClockPing(this.#socket)
      return
    }
    this.#stamp.issuedAt ??= serverTimeAtPerfStamp(this.#pressedAt)
    this.#wasSentLate = isLate
    const payload = { ...this.#press.payload, actionDelivery: { ...this.#stamp } }
    void this.#awaitAnswer(this.#press.event, payload as unknown as RoomPayload<Name>, {})
  }

  #ask(): void {
    const question = { meetingId: this.#press.payload.meetingId, ...this.#stamp }
    void this.#awaitAnswer('meeting-state:press-close', question, { asked: true })
  }

  async #awaitAnswer<Event extends PressName | 'meeting-state:press-close'>(
    event: Event,
    payload: RoomPayload<Event>,
    marks: Pick<PressOutcome, 'asked'>,
  ): Promise<void> {
    this.#isAnswerDue = true
    const answer: Partial<PressAnswer> | null = await sendWithAnswer(
      this.#socket,
      event,
      payload,
      ANSWER_WAIT_MS,
    )
    this.#isAnswerDue = false
    if (typeof answer?.ok === 'boolean' && !answer.retryable)
      this.end({ ...answer, ok: answer.ok, error: answer.error && translate(answer.error), ...marks })
  }
}

const pendingOf = new WeakMap<DeliverySocket, Map<string, PendingPress>>()

const targetOf = (key: string) => (key.includes(':') ? key.slice(key.indexOf(':') + 1) : null)

function findPressOnTarget(pending: ReadonlyMap<string, PendingPress>, key: string) {
  const target = targetOf(key)
  return target === null ? undefined : [...pending].find(([other]) => targetOf(other) === target)?.[1]
}

/**
 * Sends a press until the room answers, always under the same stamp, so that it acts once. When
 * nobody knows whether it worked, the outcome says `uncertain`.
 */
export async function sendPressWithDelivery<Name extends PressName>(
  press: Press<Name>,
): Promise<PressOutcome> {
  const { socket, key } = press
  if (!socket || (!press.sessionId && !press.sessionless))
    return refused(translate('Room controls are not ready. Press again once connected.'))

  const pending = pendingOf.get(socket) ?? new Map<string, PendingPress>()
  pendingOf.set(socket, pending)
  if (press.supersede) pending.get(key)?.end({ ok: false, superseded: true })
  const same = pending.get(key)
  if (same) return { ...(await same.outcome), duplicate: true }
  const other = findPressOnTarget(pending, key)
  if (other && press.waitsForOthers) {
    await other.outcome
    return sendPressWithDelivery(press)
  }
  if (other) return { ok: false, duplicate: true }

  const started = new PendingPress(socket, press, () => pending.delete(key))
  pending.set(key, started as unknown as PendingPress)
  press.onPending?.(true)
  started.takeTurn()
  return started.outcome
}

/** Ends a press whose effect the room has announced. False when it is not on its way. */
export function confirmPress(socket: DeliverySocket, pressId: string): boolean {
  const press = [...(pendingOf.get(socket)?.values() ?? [])].find(({ id }) => id === pressId)
  press?.end({ ok: true, echoed: true })
  return press !== undefined
}

/** Ends every press on its way: the room was left or the page may not act in it any more. */
export function cancelPresses(socket: DeliverySocket): void {
  for (const press of pendingOf.get(socket)?.values() ?? []) press.end(accessChanged())
}
