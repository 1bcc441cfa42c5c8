/*
 * Sends chat messages and the changes made to them afterwards. A new message is put into the local
 * history first and then handed to the delivery code, which reports its progress back through
 * onUpdate. Edits, pins, reactions and questions go out as plain requests that share one helper
 * for the meeting id. Deleting and retrying use the delivery code as well.
 */
import { idText } from '@protocol/fields'
import type { RoomPayload, RoomRequestName } from '@protocol/room/events'
import {
  deleteChatMessageConfirmed,
  retryChatDelivery,
  sendChatWithDelivery,
} from '../../delivery/chatDelivery'
import { isInRoom } from '../../delivery/DeliverySocket'
import { emitRoomRequest, type RoomReply } from '../../delivery/emitRoomRequest'
import {
  upsertChatMessage,
  type ChatDeliveryState,
  type RoomChatMessage,
} from '../../records/chat/chatMessages'
import { showChatNotification } from '../chat/showChatNotification'
import type { RoomCore } from '../RoomCore'
import type { ChatActions } from './RoomActions'

export function createChatActions(room: RoomCore): ChatActions {
  const { socket, store, inputs } = room
  const { meetingId } = inputs

  // The meeting id is added last, so a payload cannot replace it.
  const ask = <Name extends RoomRequestName>(
    event: Name,
    payload: Omit<RoomPayload<Name>, 'meetingId'>,
  ): Promise<RoomReply<Name>> =>
    emitRoomRequest(socket, event, { ...payload, meetingId } as unknown as RoomPayload<Name>)

  // Merges delivery progress into the message with this id and leaves the others as they are. If
  // the message is no longer in the history, nothing is added.
  const onUpdate = (messageId: string, changes: ChatDeliveryState) =>
    store.change('chatHistory', (messages) =>
      messages.map((message) => (idText(message.id) === messageId ? { ...message, ...changes } : message)),
    )

  return {
    emitChatMessage(message) {
      if (!meetingId || !room.isLive()) return
      const own: RoomChatMessage = { ...message, _own: true, _pending: true }
      // This must come before sending, because onUpdate only changes messages that are already in
      // the history.
      store.change('chatHistory', (messages) => upsertChatMessage(messages, own))
      sendChatWithDelivery({
        socket,
        meetingId,
        sessionId: room.getSessionId(),
        message: own,
        // Readiness and the session id are passed as functions too, so the delivery code can read
        // their current values later and does not depend on those from the moment of sending.
        isReady: () => isInRoom(socket),
        getSessionId: room.getSessionId,
        onUpdate,
      })
    },
    retryChat: (messageId) => void retryChatDelivery(socket, messageId),
    emitQaMessage: (questionId, message, attempt) =>
      ask('meeting-state:qa-message', { questionId, message, ...attempt }),
    emitPinMessage: (messageId, isPinned) => ask('meeting-state:message-pin', { messageId, isPinned }),
    // Passing no comment sends a null messageId.
    emitFeatureComment: (comment) => ask('meeting-state:comment-feature', { messageId: comment?.id ?? null }),
    emitDeleteMessage: (messageId) =>
      deleteChatMessageConfirmed(socket, meetingId, room.getSessionId(), messageId),
    emitEditMessage: ({ id, message, mentions }) =>
      ask('meeting-state:message-edit', { messageId: id, message, ...(mentions ? { mentions } : {}) }),
    // The callback gets undefined when the request failed without a reason. So ok false with only
    // an error gives undefined, while ok false with a reason is passed on whole.
    emitMessageReaction: (messageId, emoji, _actorId, action, onAnswer) =>
      void ask('meeting-state:message-reaction', { messageId, emoji, action }).then(({ ok, ...answer }) =>
        onAnswer?.('reason' in answer || ok ? { ...answer, ok } : undefined),
      ),
    showChatDesktopNotification: showChatNotification,
    getCurrentChatReply: () => null,
  }
}
