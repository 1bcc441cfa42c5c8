import type { ChatMessage } from '@protocol/room/records'
import { readsSince } from '../clinic/currentVisit'
import type { LiveRoom } from '../rooms/liveRoom'
import type { KeptMessage } from '../rooms/roomState'

/** Direct messages are for their two people, and what a shadow-banned person writes is for them alone. */
export const isForAll = ({ recipientId, isHidden }: KeptMessage): boolean => !recipientId && !isHidden

/** Whether somebody in the room may read a message; null is for those who run it from outside. */
export function mayRead(room: LiveRoom, message: KeptMessage, participantId: string | null): boolean {
  const { userId, recipientId, isHidden, serverTs } = message
  if (serverTs < readsSince(room, participantId)) return false
  if (isForAll(message) || (participantId !== null && userId === participantId)) return true
  return !isHidden && recipientId === participantId
}

/** The message as pages get it. Its author must not learn that nobody else does. */
export function shownMessage(kept: KeptMessage): ChatMessage {
  const { isHidden: _, ...message } = kept
  return message
}

export const readableMessages = (room: LiveRoom, participantId: string | null): ChatMessage[] =>
  (room.state?.messages ?? []).filter((message) => mayRead(room, message, participantId)).map(shownMessage)
