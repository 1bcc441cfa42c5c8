import { idText } from '@protocol/fields'
import type { ChatRecord } from '@protocol/room/records'
import { isSameIdText, toList } from '../fields'
import { normalizeChatReactions } from './chatReactions'

/** The list keeps its newest messages; older ones leave it. */
export const CHAT_LIST_LIMIT = 500

/** How a message of one's own fares; these fields never leave the page. */
export interface ChatDeliveryState {
  _pending?: boolean
  _delivery?: 'sending' | 'failed' | null
  _deliveryError?: string | null
  _retryable?: boolean
  /** It waits for the room's session. */
  _waiting?: boolean
  serverTs?: number
}

/** A message as a page holds it. */
export interface RoomChatMessage extends ChatRecord, ChatDeliveryState {
  _own?: boolean
  _historyReplay?: boolean
  serverTs?: number
}

export function normalizeChatMessage<Message extends ChatRecord>(message: Message): Message {
  return {
    ...message,
    reactions: normalizeChatReactions(message.reactions),
    isPinned: !!message.isPinned,
    isDeleted: !!message.isDeleted,
  }
}

const revisionOf = (message: ChatRecord) => message.revision ?? 0
const DELIVERED: ChatDeliveryState = { _delivery: null, _deliveryError: null, _retryable: false }

const TEXT_FIELDS = ['message', 'mentions', 'edited', 'editedAt', 'revision', 'oxa'] as const
const REACTION_FIELDS = ['reactions', 'reactionRevision'] as const

const pick = (message: RoomChatMessage, fields: readonly string[]) =>
  Object.fromEntries(fields.map((field) => [field, message[field]]))

function mergeDeleted(current: RoomChatMessage, incoming: RoomChatMessage): RoomChatMessage {
  const isIncomingNewer = !current.isDeleted || revisionOf(incoming) >= revisionOf(current)
  const kept = incoming.isDeleted && isIncomingNewer ? incoming : current
  const isOwn = !!current._own || !!incoming._own
  return { ...kept, ...(isOwn ? { _own: true } : {}), message: '', isDeleted: true, isPinned: false }
}

/** Merges two copies of a message, in any order: text and reactions have their own revisions. */
export function mergeChatMessage(
  current: RoomChatMessage | null | undefined,
  incoming: RoomChatMessage,
): RoomChatMessage {
  if (!current) return incoming
  if (current.isDeleted || incoming.isDeleted) return mergeDeleted(current, incoming)

  const lead = revisionOf(incoming) - revisionOf(current)
  const keepsText = lead < 0 || (lead === 0 && !!current.edited && !incoming.edited)
  const keepsReactions = (incoming.reactionRevision ?? 0) < (current.reactionRevision ?? 0)
  const isAccepted = incoming._pending === false && (incoming.serverTs ?? 0) > 0
  const keepsReply = !!current.replyTo?.isDeleted && isSameIdText(current.replyTo.id, incoming.replyTo?.id)
  return {
    ...current,
    ...incoming,
    ...(isAccepted ? DELIVERED : {}),
    ...(keepsText ? pick(current, TEXT_FIELDS) : {}),
    ...(keepsReactions ? pick(current, REACTION_FIELDS) : {}),
    ...(keepsReply ? { replyTo: current.replyTo } : {}),
  }
}

/** The list with the message in it, once. */
export function upsertChatMessage(
  messages: readonly RoomChatMessage[],
  message: RoomChatMessage,
): RoomChatMessage[] {
  const next = normalizeChatMessage(message)
  const index = messages.findIndex((entry) => idText(entry.id) === idText(next.id))
  if (index === -1) return [...messages, next].slice(-CHAT_LIST_LIMIT)
  return messages.map((entry, at) => (at === index ? mergeChatMessage(entry, next) : entry))
}

/** The messages of the room's record that this participant may read. */
export function chatHistoryFor(
  messages: unknown,
  participantId: string | null | undefined,
): RoomChatMessage[] {
  const isReadable = ({ recipientId, channel, userId }: RoomChatMessage) => {
    const isForAll = !recipientId && (!channel || channel === 'Everyone')
    return isForAll || isSameIdText(userId, participantId) || isSameIdText(recipientId, participantId)
  }
  return toList<RoomChatMessage | null>(messages)
    .filter((message) => message !== null && typeof message === 'object')
    .filter(isReadable)
    .map((message) => ({ ...normalizeChatMessage(message), _historyReplay: true, _pending: false }))
}

const isUnsent = (message: RoomChatMessage) => !!message._pending || message._delivery === 'failed'

/**
 * Replaces the shown list with the room's history. Messages that the room has not accepted stay at
 * the end, where a full history cannot push them out.
 */
export function mergeChatHistory(
  shown: readonly RoomChatMessage[],
  history: readonly RoomChatMessage[],
): RoomChatMessage[] {
  const unsent = new Map(shown.filter(isUnsent).map((message) => [idText(message.id), message]))
  const merged = new Map<string, RoomChatMessage>()
  for (const message of history) {
    const id = idText(message.id)
    merged.set(id, mergeChatMessage(merged.get(id) ?? unsent.get(id), normalizeChatMessage(message)))
    unsent.delete(id)
  }
  return [...merged.values(), ...unsent.values()].slice(-CHAT_LIST_LIMIT)
}
