import { idText } from '@protocol/fields'
import type { ChatRecord } from '@protocol/room/records'
import { translate } from '@/lib/language/translate'
import type { ChatDeliveryState, RoomChatMessage } from '../records/chat/chatMessages'
import { isSameIdText } from '../records/fields'
import { getServerNow } from '../socket/serverClock'
import type { DeliverySocket } from './DeliverySocket'
import { emitRoomRequest } from './emitRoomRequest'
import { sendWithAnswer } from './sendWithAnswer'

/** A message that is on its way this long says so. */
const CHAT_SENDING_LABEL_DELAY_MS = 1_000
/** Without a confirmation for this long the person may try again. */
const CHAT_UNCONFIRMED_MS = 15_000
/** The room knows a message's stamp for this long. A later repeat could show it twice. */
const CHAT_RETRY_WINDOW_MS = 120_000
const TURN_MS = 250
const ANSWER_WAIT_MS = 1_500

export interface ChatSend {
  socket: DeliverySocket
  meetingId: string
  /** Null while the room has no session: the message then waits for one. */
  sessionId: string | null
  message: RoomChatMessage
  /** Whether the room hears this page. */
  isReady: () => boolean
  getSessionId: () => string | null
  /** Gets the fields to lay over the shown message. */
  onUpdate: (messageId: string, changes: ChatDeliveryState) => void
}

/** Why the room did not take a message. */
export function chatRefusalMessage(reason: unknown): string {
  if (reason === 'disabled_by_host') return translate('Chat is disabled by the host.')
  if (reason === 'chat_disabled_for_all') return translate('Chat is disabled for everyone right now.')
  return translate('Message was not sent.')
}

const failed = (text: string): ChatDeliveryState => ({
  _pending: false,
  _delivery: 'failed',
  _retryable: false,
  _deliveryError: text,
})

const expired = () =>
  failed(
    translate(
      'Delivery was not confirmed. Retry has expired; check the conversation before sending a new message.',
    ),
  )

/** The message as others get it: what this page noted about it stays here. */
function toSentMessage(message: RoomChatMessage): ChatRecord {
  const fields = Object.entries(structuredClone(message)).filter(([name]) => !name.startsWith('_'))
  return Object.fromEntries(fields) as ChatRecord
}

/** "unconfirmed" may have arrived, and may be tried again under its stamp; "over" ended otherwise. */
type Phase = 'running' | 'unconfirmed' | 'confirmed' | 'over'

/** One message and its stamp. It outlives a failed try, so that a retry cannot show the message twice. */
class ChatDelivery {
  phase: Phase = 'over'
  #send: ChatSend
  readonly #message: ChatRecord
  readonly #stamp: { sessionId: string | null; issuedAt: number }
  #wasSent = false
  #isAnswerDue = false
  #isWaiting = false
  /** When this try was first sent, by the monotonic clock. */
  #firstSentAt: number | null = null
  #timers: ReturnType<typeof setTimeout>[] = []

  constructor(send: ChatSend) {
    this.#send = send
    this.#message = toSentMessage(send.message)
    this.#stamp = { sessionId: send.sessionId || null, issuedAt: getServerNow() }
  }

  get isExpired(): boolean {
    return getServerNow() - this.#stamp.issuedAt >= CHAT_RETRY_WINDOW_MS
  }

  run(send: ChatSend = this.#send): void {
    if (this.phase === 'running' || this.phase === 'confirmed') return
    this.#send = send
    this.phase = 'running'
    this.#firstSentAt = null
    this.report({ _pending: true, _delivery: null, _deliveryError: null, _retryable: false })
    this.#timers = [
      setTimeout(() => this.report({ _delivery: 'sending' }), CHAT_SENDING_LABEL_DELAY_MS),
      setInterval(() => this.#takeTurn(), TURN_MS),
    ]
    this.#takeTurn()
  }

  report(changes: ChatDeliveryState): void {
    this.#send.onUpdate(this.#message.id, changes)
  }

  #stop(phase: Phase, changes: ChatDeliveryState): void {
    this.phase = phase
    this.#isWaiting = false
    for (const timer of this.#timers) clearTimeout(timer)
    this.report({ ...changes, _waiting: false })
  }

  refuse(reason: unknown): void {
    if (this.phase !== 'confirmed') this.#stop('over', failed(chatRefusalMessage(reason)))
  }

  cancel(): void {
    const text = this.#wasSent
      ? translate('The room or your access changed. This message was not retried.')
      : translate('Not sent: you are not in the room yet.')
    if (this.phase === 'running') this.#stop('over', failed(text))
  }

  confirm(serverTs: number): void {
    if (this.phase === 'confirmed') return
    const delivered = { _pending: false, _delivery: null, _retryable: false, _deliveryError: null }
    this.#stop('confirmed', { serverTs, ...delivered })
  }

  /** The room's own copy proves the delivery; somebody else's message under the same id does not. */
  confirmFrom(copy: RoomChatMessage): void {
    const isOwn = !!copy._own || isSameIdText(copy.userId, this.#message.userId)
    const isAccepted = Number.isFinite(copy.serverTs) && Number(copy.serverTs) > 0
    if (isOwn && isAccepted && this.#send.getSessionId() === this.#stamp.sessionId)
      this.confirm(Number(copy.serverTs))
  }

  #takeTurn(): void {
    const { socket, isReady, getSessionId } = this.#send
    const canSend = socket.connected && isReady()
    if (!this.#stamp.sessionId && !this.#wasSent && canSend) this.#stamp.sessionId = getSessionId() || null
    const isWaiting = !this.#stamp.sessionId
    if (isWaiting !== this.#isWaiting) this.report({ _waiting: isWaiting })
    this.#isWaiting = isWaiting
    if (isWaiting) return

    if (getSessionId() !== this.#stamp.sessionId) this.cancel()
    else if (this.#wasSent && this.isExpired) this.#stop('over', expired())
    else if (socket.roomServicePaused) this.#firstSentAt = null
    else if (this.#firstSentAt !== null && performance.now() - this.#firstSentAt >= CHAT_UNCONFIRMED_MS)
      this.#stop('unconfirmed', {
        _pending: true,
        _delivery: 'failed',
        _retryable: true,
        _deliveryError: translate('Delivery was not confirmed.'),
      })
    else if (canSend && !this.#isAnswerDue) void this.#sendOnce()
  }

  async #sendOnce(): Promise<void> {
    const { socket, meetingId } = this.#send
    if (!this.#wasSent) this.#stamp.issuedAt = getServerNow()
    this.#wasSent = true
    this.#firstSentAt ??= performance.now()
    this.#isAnswerDue = true
    const payload = { meetingId, message: this.#message, delivery: { ...this.#stamp } }
    const answer = await sendWithAnswer(socket, 'meeting-state:chat-message', payload, ANSWER_WAIT_MS)
    this.#isAnswerDue = false
    if (!answer || answer.retryable) return
    if (answer.ok && Number(answer.serverTs) > 0) this.confirm(Number(answer.serverTs))
    else if (answer.ok === false) this.refuse(answer.reason)
  }
}

const deliveriesOf = new WeakMap<DeliverySocket, Map<string, ChatDelivery>>()

function deliveriesOn(socket: DeliverySocket): Map<string, ChatDelivery> {
  const known = deliveriesOf.get(socket) ?? new Map<string, ChatDelivery>()
  deliveriesOf.set(socket, known)
  return known
}

/** Forgets old messages. If one could still be tried again, it now says that this is over. */
function sweep(deliveries: Map<string, ChatDelivery>, exceptId: string): void {
  for (const [id, delivery] of deliveries) {
    if (id === exceptId || delivery.phase === 'running' || !delivery.isExpired) continue
    if (delivery.phase === 'unconfirmed') delivery.report(expired())
    deliveries.delete(id)
  }
}

/** Sends a message until the room has it, always under the same stamp, so that it appears once. */
export function sendChatWithDelivery(send: ChatSend): void {
  const deliveries = deliveriesOn(send.socket)
  const id = idText(send.message.id)
  sweep(deliveries, id)
  const delivery = deliveries.get(id) ?? new ChatDelivery(send)
  deliveries.set(id, delivery)
  delivery.run(send)
}

/** Tries a failed message again. False when nothing is known of it. */
export function retryChatDelivery(socket: DeliverySocket, messageId: string): boolean {
  const delivery = deliveriesOf.get(socket)?.get(idText(messageId))
  delivery?.run()
  return delivery !== undefined
}

/** Takes the room's copies of messages as proof that they arrived. */
export function confirmChatDeliveries(socket: DeliverySocket, messages: readonly RoomChatMessage[]): void {
  const deliveries = deliveriesOf.get(socket)
  if (!deliveries?.size) return
  for (const message of messages) deliveries.get(idText(message.id))?.confirmFrom(message)
}

/** Marks a message as refused. False when it was not sent from here: its owner then takes it off the list. */
export function rejectChatDelivery(socket: DeliverySocket, messageId: string, reason?: unknown): boolean {
  const delivery = deliveriesOf.get(socket)?.get(idText(messageId))
  delivery?.refuse(reason)
  return delivery !== undefined
}

/** Ends all deliveries: the room is over, the seat was taken away, or the page leaves. */
export function forgetChatDeliveries(socket: DeliverySocket): void {
  const deliveries = deliveriesOf.get(socket)
  for (const delivery of deliveries?.values() ?? []) delivery.cancel()
  deliveries?.clear()
}

/** Deletes a message for everyone; only an `ok` answer means that it is gone. */
export function deleteChatMessageConfirmed(
  socket: DeliverySocket | null | undefined,
  meetingId: string,
  sessionId: string | null,
  messageId: string,
) {
  return emitRoomRequest(socket, 'meeting-state:message-delete', { meetingId, sessionId, messageId })
}
