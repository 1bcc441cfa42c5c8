/*
 * Holds an attendee's chat as live values: the message list, the featured comment and the person
 * written to. A written message is listed at once as pending and handed to the delivery module,
 * whose updates patch that entry by id. The room's broadcasts, edits and history are then merged
 * into the same entries, so one message does not appear twice. Additions, merges and patches all
 * pass through one sort that also caps the list. The featured comment follows its own stamp, apart
 * from the list.
 */
import { numberOf } from '@protocol/fields'
import type { ChatMessage } from '@/audience/chat/messages/chatMessage'
import { createLive } from '@/lib/live/Live'
import {
  confirmChatDeliveries,
  deleteChatMessageConfirmed,
  rejectChatDelivery,
  retryChatDelivery,
  sendChatWithDelivery,
} from '@/realtime/room/delivery/chatDelivery'
import { isInRoom } from '@/realtime/room/delivery/DeliverySocket'
import {
  CHAT_LIST_LIMIT,
  type ChatDeliveryState,
  mergeChatMessage,
  type RoomChatMessage,
} from '@/realtime/room/records/chat/chatMessages'
import type { ViewerSocket } from './ViewerSocket'

/** What the chat needs to know of the attendee's join. */
export interface ChatIdentity {
  meetingId: string
  name: string
  participantId: () => string | null
  sessionId: () => string | null
}

/**
 * Number.MAX_VALUE rather than Infinity, because Infinity minus Infinity is NaN and would spoil
 * the sort. Stamps 5, none, 3 come out as 3, 5, none, and two unstamped messages differ by 0, so
 * the stable sort keeps their order.
 */
const timeOf = ({ serverTs }: ChatMessage) => (numberOf(serverTs) > 0 ? Number(serverTs) : Number.MAX_VALUE)

/** Messages that the room has not stamped yet come last, in the order of their writing. */
const sortByServerTs = (messages: readonly ChatMessage[]): ChatMessage[] =>
  messages.toSorted((one, other) => timeOf(one) - timeOf(other)).slice(-CHAT_LIST_LIMIT)

/**
 * The check for a non-empty clientMsgId matters: two messages that both lack one would otherwise
 * compare as equal.
 */
const isSameMessage = (one: ChatMessage, other: RoomChatMessage) =>
  one.id === other.id || (!!one.clientMsgId && one.clientMsgId === other.clientMsgId)

/** The one person whom an attendee writes to. */
export interface Addressee {
  id: string
  name: string
}

/** The room's chat as an attendee has it, and the comment that the host shows on stage. */
export class ViewerChat {
  readonly messages = createLive<readonly ChatMessage[]>([])
  readonly featuredComment = createLive<RoomChatMessage | null>(null)
  /** Null while messages go to everyone. */
  readonly addressee = createLive<Addressee | null>(null)
  /** The host has turned it off for attendees. */
  readonly isDisabled = createLive(false)
  readonly #socket: ViewerSocket
  readonly #identity: ChatIdentity
  /**
   * Highest stamp taken in this session; only the first answer of a next session may lower it.
   */
  #featuredStamp = 0

  constructor(socket: ViewerSocket, identity: ChatIdentity) {
    this.#socket = socket
    this.#identity = identity
    socket.on('meeting-state:chat-history-sync', ({ messages }) => this.#takeHistory(messages))
    socket.on('meeting-state:chat-message-broadcast', ({ message }) => this.#take(message))
    socket.on('meeting-state:message-updated', ({ message }) => {
      // An edit of a message that is not listed is ignored, but a deletion is taken even then.
      if (message.isDeleted || this.messages.get().some(({ id }) => id === message.id)) this.#take(message)
    })
    socket.on('meeting-state:chat-message-rejected', ({ messageId, reason }) => {
      // Any other reason sets this back to false.
      this.isDisabled.set(reason === 'disabled_by_host' || reason === 'chat_disabled_for_all')
      // When the delivery module takes the rejection, the entry stays listed; otherwise it is
      // removed here.
      if (rejectChatDelivery(socket, messageId, reason)) return
      this.messages.update((list) => list.filter(({ id }) => id !== messageId))
    })
    // Without a stamp, clearing counts as one step newer than what is held: at 7 it becomes 8, so
    // a late notice stamped 7 cannot bring the comment back.
    socket.on('meeting-state:chat-cleared', ({ featuredCommentUpdatedAt = this.#featuredStamp + 1 }) => {
      this.messages.set([])
      this.feature(null, featuredCommentUpdatedAt)
    })
    socket.on('meeting-state:comment-featured', (notice) =>
      this.feature(notice.featuredComment, notice.featuredCommentUpdatedAt),
    )
  }

  /** Notices of one session can arrive in the wrong order: the highest stamp wins. */
  feature(comment: RoomChatMessage | null | undefined, stamp = 0, { isNextSession = false } = {}): void {
    // An equal stamp passes. A missing one counts as 0 and loses as soon as a positive stamp is
    // held.
    if (!isNextSession && stamp < this.#featuredStamp) return
    this.#featuredStamp = stamp
    this.featuredComment.set(comment ?? null)
  }

  /** False when the message could not even be queued: the text then stays in the field. */
  readonly send = (text: string): boolean => {
    const socket = this.#socket
    const { meetingId, name, sessionId, participantId } = this.#identity
    if (!sessionId() || !text.trim()) return false
    const to = this.addressee.get()
    const message: ChatMessage = {
      id: `v_${Date.now()}_${Math.random().toString(36).slice(2, 8)}`,
      userId: participantId() ?? '',
      user: name || 'Viewer',
      message: text.trim(),
      channel: to ? `dm:${to.id}` : 'Everyone',
      ...(to && { recipientId: to.id, recipientName: to.name }),
      isViewer: true,
      timestamp: Date.now(),
      _own: true,
      _pending: true,
    }
    // Listed before delivery starts, so that the updates by id have an entry to change.
    this.messages.update((list) => sortByServerTs([...list, message]))
    sendChatWithDelivery({
      socket,
      meetingId,
      message,
      sessionId: sessionId(),
      getSessionId: sessionId,
      isReady: () => isInRoom(socket),
      onUpdate: (id, changes) => this.#patch(id, changes),
    })
    return true
  }

  readonly retry = (messageId: string): void => void retryChatDelivery(this.#socket, messageId)

  readonly delete = async (messageId: string) => {
    const { meetingId, sessionId } = this.#identity
    const answer = await deleteChatMessageConfirmed(this.#socket, meetingId, sessionId(), messageId)
    // The list changes only after a positive answer. The entry itself stays, with its text
    // emptied.
    if (answer.ok)
      this.#patch(messageId, { isDeleted: true, isPinned: false, message: '', revision: answer.revision })
    return answer
  }

  #patch(messageId: string, changes: Partial<ChatMessage> | ChatDeliveryState): void {
    this.messages.update((list) =>
      sortByServerTs(list.map((one) => (one.id === messageId ? { ...one, ...changes } : one))),
    )
  }

  /** The room's copy of a message, laid over the one that is listed. */
  #merged(message: RoomChatMessage): ChatMessage {
    const listed = this.messages.get().find((one) => isSameMessage(one, message))
    // A listed copy that is marked as own stays so, even if the room's copy carries another
    // userId.
    const _own = !!listed?._own || message.userId === this.#identity.participantId()
    return mergeChatMessage(listed, { ...message, _own, _pending: false }) as ChatMessage
  }

  #take(message: RoomChatMessage): void {
    confirmChatDeliveries(this.#socket, [message])
    const others = this.messages.get().filter((one) => !isSameMessage(one, message))
    // #merged still needs the old entry from the list, so it has to run before the list is
    // replaced, as it does here.
    this.messages.set(sortByServerTs([...others, this.#merged(message)]))
  }

  #takeHistory(history: readonly RoomChatMessage[]): void {
    confirmChatDeliveries(this.#socket, history)
    // History replaces the list, except for messages that are pending or failed and not in it.
    // With A sent, B pending and C failed, a history of only A gives A, B, C; a sent D that the
    // history lacks disappears.
    const unsent = this.messages
      .get()
      .filter((one) => one._pending || one._delivery === 'failed')
      .filter((one) => !history.some((other) => isSameMessage(one, other)))
    this.messages.set(sortByServerTs([...history.map((message) => this.#merged(message)), ...unsent]))
  }
}
