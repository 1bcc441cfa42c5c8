import type { ChatMessage } from '@protocol/room/records'
import { isOfTheirVisit } from '../clinic/currentVisit'
import { isOfGuest, isOfTheirTalk } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { maySend } from '../rooms/rights'
import type { KeptMessage } from '../rooms/roomState'

/** Direct messages are for their two people, and what a shadow-banned person writes is for them alone. */
export const isForAll = ({ recipientId, isHidden }: KeptMessage): boolean => !recipientId && !isHidden

/** Hosts pin what is for everybody who comes: their own words, and none of an earlier guest's. So is what they put on stage. */
const isForComers = (room: LiveRoom, { id, isPinned, userId }: KeptMessage): boolean =>
  (isPinned === true && !isOfGuest(room, userId)) || id === room.state?.featuredMessageId

/**
 * The same for the audience of a webinar or live stream. Of what was written before it went on air, in its rehearsal or in
 * the webinar before, and while it is off air, it reads only what a host has pinned or put on stage.
 */
export function isForAudience(room: LiveRoom, message: KeptMessage): boolean {
  const { webinarLaunchedAt, onAirSince = 0 } = room.state ?? {}
  const isOfBroadcast = message.serverTs >= (webinarLaunchedAt ?? onAirSince ?? Infinity)
  return isForAll(message) && (isOfBroadcast || isForComers(room, message))
}

/** Whether somebody was there when it was written, or is of the team. A host may bring anybody of the audience on stage. */
const belongsToTalk = (room: LiveRoom, { serverTs }: KeptMessage, participantId: string | null): boolean => {
  if (!room.state || participantId === null) return true
  const place = room.placeOfAnybody(participantId)
  const isOfTeam = !place || place.standing !== null
  if (maySend(room.state, participantId)) return isOfTeam || (place?.cameAt ?? Infinity) <= serverTs
  // While a planned live stream was off air, its audience was there as well.
  return room.state.onAirSince === undefined && (place?.cameAt ?? Infinity) <= serverTs
}

/** Whether somebody in the room may read a message; null is for those who run it from outside. */
export function mayRead(room: LiveRoom, message: KeptMessage, participantId: string | null): boolean {
  const { userId, recipientId, isHidden, serverTs } = message
  if (!isOfTheirVisit(room, participantId, serverTs)) return false
  if (!isForComers(room, message) && !isOfTheirTalk(room, participantId, serverTs)) return false
  if (isForAudience(room, message) || (participantId !== null && userId === participantId)) return true
  if (isForAll(message)) return belongsToTalk(room, message, participantId)
  return !isHidden && recipientId === participantId
}

/** The message as pages get it. Its author must not learn that nobody else does. */
export function shownMessage(kept: KeptMessage): ChatMessage {
  const { isHidden: _, ...message } = kept
  return message
}

export const readableMessages = (room: LiveRoom, participantId: string | null): ChatMessage[] =>
  (room.state?.messages ?? []).filter((message) => mayRead(room, message, participantId)).map(shownMessage)
