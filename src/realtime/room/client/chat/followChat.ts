/*
 * Keeps the store's chat in step with the server's notices. New and changed messages are
 * normalised and put into both chatHistory and socketChatMessages, while a history sync merges
 * into chatHistory and replaces the pinned list. Broadcasts, syncs and rejections also settle the
 * pending deliveries of the socket, which are tracked elsewhere.
 */
import { idText } from '@protocol/fields'
import type { ChatRecord } from '@protocol/room/records'
import { toast } from '@/lib/toasts/toast'
import { chatRefusalMessage, confirmChatDeliveries, rejectChatDelivery } from '../../delivery/chatDelivery'
import {
  chatHistoryFor,
  mergeChatHistory,
  normalizeChatMessage,
  upsertChatMessage,
  type RoomChatMessage,
} from '../../records/chat/chatMessages'
import { isSameIdText } from '../../records/fields'
import type { RoomCore } from '../RoomCore'

/** A direct message belongs to the conversation with the other one of its two people. */
function readMessage(message: ChatRecord, participantId: string): RoomChatMessage {
  const { channel, recipientId, userId } = message
  // Both directions of a conversation get the same channel: for participant 7, a message from 7 to
  // 9 and one from 9 to 7 both become "dm:9". A recipient on the channel "Everyone" does not make
  // a message direct.
  const isDirect = !!recipientId && channel !== 'Everyone'
  const partner = isSameIdText(userId, participantId) ? recipientId : userId
  return { ...normalizeChatMessage(message), ...(isDirect ? { channel: `dm:${partner}` } : {}) }
}

/**
 * A deleted message may still carry its pin flag, so both are checked.
 */
const isShownPinned = ({ isPinned, isDeleted }: ChatRecord) => !!isPinned && !isDeleted

export function followChat({ socket, store, inputs }: RoomCore): void {
  const { participantId, meetingId } = inputs

  const upsert = (message: RoomChatMessage) => {
    const { chatHistory, socketChatMessages } = store.getConfirmed()
    store.set({
      chatHistory: upsertChatMessage(chatHistory, message),
      socketChatMessages: upsertChatMessage(socketChatMessages, message),
    })
  }
  // Ids are compared as text, so messageId must have gone through idText already. An id that is in
  // neither list changes nothing.
  const remove = (messageId: string) => {
    const isOther = ({ id }: ChatRecord) => idText(id) !== messageId
    const { chatHistory, socketChatMessages } = store.getConfirmed()
    store.set({
      chatHistory: chatHistory.filter(isOther),
      socketChatMessages: socketChatMessages.filter(isOther),
    })
  }

  socket.on('meeting-state:chat-message-broadcast', ({ message }) => {
    if (!message) return
    // This comes before the check for own messages, because a delivery must be settled even when
    // the list needs no change.
    confirmChatDeliveries(socket, [message])
    const isOwn = isSameIdText(message.userId, participantId)
    const isKnown = store.getConfirmed().chatHistory.some(({ id }) => idText(id) === idText(message.id))
    // One's own message is in the list already, unless another page of the same person wrote it.
    if (!isOwn || !isKnown) upsert(readMessage(message, participantId))
  })

  socket.on('meeting-state:message-updated', ({ message }) => {
    if (!message) return
    // The flag stands after the spread so that it overrides the value from normalising.
    const updated = { ...readMessage(message, participantId), _historyReplay: false }
    upsert(updated)
    // An unpinned or deleted message leaves the pinned list, though it was put into the other two
    // lists just above.
    store.change('pinnedMessages', (pinned) =>
      isShownPinned(updated)
        ? upsertChatMessage(pinned, updated)
        : pinned.filter(({ id }) => idText(id) !== idText(updated.id)),
    )
  })

  socket.on('meeting-state:chat-history-sync', (sync) => {
    const messages = chatHistoryFor(sync.messages, participantId)
    confirmChatDeliveries(socket, messages)
    // Without a pinned list in the sync, the pins are taken from its messages. An empty list is
    // not missing: it removes all pins.
    store.set({
      chatHistory: mergeChatHistory(store.getConfirmed().chatHistory, messages),
      chatHistoryReplay: { messages },
      pinnedMessages: chatHistoryFor(sync.pinnedMessages ?? messages, participantId).filter(isShownPinned),
    })
  })

  socket.on('meeting-state:chat-cleared', ({ clearedAt }) => {
    store.set({
      // Messages that the room has not received yet were not cleared.
      chatHistory: mergeChatHistory(store.getConfirmed().chatHistory, []),
      socketChatMessages: [],
      pinnedMessages: [],
      featuredComment: null,
      chatClearedAt: clearedAt,
      chatClearedRoomId: meetingId,
    })
  })

  socket.on('meeting-state:comment-featured', ({ featuredComment, featuredCommentUpdatedAt }) => {
    // Notices may arrive out of order: with 200 stored, one of 150 is dropped, while another of
    // 200 is applied. Clearing the chat keeps the stored time, so an older comment cannot return
    // afterwards.
    if (featuredCommentUpdatedAt < store.getConfirmed().featuredCommentUpdatedAt) return
    store.set({ featuredComment, featuredCommentUpdatedAt })
  })

  socket.on('meeting-state:chat-message-rejected', ({ messageId, reason }) => {
    // A rejection that the delivery code takes on ends here; otherwise the message is removed and
    // the reason shown.
    if (rejectChatDelivery(socket, messageId, reason)) return
    remove(idText(messageId))
    toast.error(chatRefusalMessage(reason))
  })
}
