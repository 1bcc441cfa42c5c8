import type { ChatMessage } from '@protocol/room/records'
import type { KeptMessage, RoomState } from '../rooms/roomState'

/** Direct messages are for their two people, and what a shadow-banned person writes is for them alone. */
export function mayRead(
  { userId, recipientId, isHidden }: KeptMessage,
  participantId: string | null,
): boolean {
  if (participantId !== null && userId === participantId) return true
  if (isHidden) return false
  return !recipientId || recipientId === participantId
}

/** The message as pages get it. Its author must not learn that nobody else does. */
export function shownMessage(kept: KeptMessage): ChatMessage {
  const { isHidden: _, ...message } = kept
  return message
}

export const readableMessages = ({ messages }: RoomState, participantId: string | null): ChatMessage[] =>
  messages.filter((message) => mayRead(message, participantId)).map(shownMessage)
