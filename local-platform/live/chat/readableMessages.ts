import { textOf } from '@protocol/fields'
import type { ChatMessage } from '@protocol/room/records'
import { hadCome, wasThere } from '../people/stays'
import { isNameOfOne, isOfFormerGuest } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { maySend } from '../rooms/rights'
import type { KeptMessage } from '../rooms/roomState'
import { isOfBroadcast } from '../session/kinds'

/** Direct messages are for their two people, and what a shadow-banned person writes is for them alone. */
export const isForAll = ({ recipientId, isHidden }: KeptMessage): boolean => !recipientId && !isHidden

/**
 * Hosts pin what is for everybody who comes, and so is what they put on stage: but no words of a guest who has gone, and
 * nothing in a clinic, where the next to come is another patient.
 */
function isForComers(room: LiveRoom, { id, isPinned, userId, userName = '' }: KeptMessage): boolean {
  const { state } = room
  if (!state || state.currentVisit) return false
  return id === state.featuredMessageId || (isPinned === true && !isOfFormerGuest(room, userId, userName))
}

export const wasOnAir = ({ state }: LiveRoom, { isOnAir, serverTs }: KeptMessage): boolean =>
  isOnAir === true || (state !== null && isOfBroadcast(state, serverTs))

/**
 * Whether a message is also for those who come later. Of what was written before a webinar or live stream went on air, in
 * its rehearsal or in the webinar before, and while it was off air, its audience reads only what a host has pinned or put
 * on stage.
 */
export const isForAudience = (room: LiveRoom, message: KeptMessage): boolean =>
  isForAll(message) && (wasOnAir(room, message) || isForComers(room, message))

/** The audience of a planned live stream that is off air is not in the talk of those who prepare it. */
const isSpokenTo = ({ state }: LiveRoom, participantId: string | null): boolean =>
  participantId === null || !state || maySend(state, participantId) || state.onAirSince === undefined

const wasSpokenTo = (room: LiveRoom, participantId: string | null, at: number): boolean =>
  wasThere(room, participantId, at) && isSpokenTo(room, participantId)

/**
 * Whether somebody is the one who had an id and a name. In a new tab, or on another device, they have another id; at one
 * computer, the next guest may have the same one.
 */
function isPerson({ state }: LiveRoom, participantId: string, id = '', name = ''): boolean {
  const { names, otherIds = [] } = state?.attendance?.[participantId] ?? {}
  // Whoever only watches, and people in sessions of earlier versions, have no names.
  return (id === participantId || otherIds.includes(id)) && (!names || isNameOfOne(names, name))
}

export const isWrittenBy = (room: LiveRoom, { userId, userName }: KeptMessage, participantId: string) =>
  isPerson(room, participantId, userId, userName)

export const isWrittenTo = (room: LiveRoom, kept: KeptMessage, participantId: string) =>
  !!kept.recipientId && isPerson(room, participantId, kept.recipientId, textOf(kept.recipientName))

/** Whether somebody in the room may read a message; null is for those who run it from outside. */
export function mayRead(room: LiveRoom, message: KeptMessage, participantId: string | null): boolean {
  const { userId, isHidden, serverTs } = message
  if (isForAudience(room, message)) return true
  if (isForAll(message)) {
    const isOwn = userId === participantId && wasThere(room, participantId, serverTs)
    return isOwn || wasSpokenTo(room, participantId, serverTs)
  }
  if (participantId === null) return false
  const isTheirs =
    isWrittenBy(room, message, participantId) || (!isHidden && isWrittenTo(room, message, participantId))
  return isTheirs && hadCome(room, participantId, serverTs)
}

/** A page knows its person by one id, and takes what was written under another for somebody else's. */
function underOwnId(room: LiveRoom, kept: KeptMessage, participantId: string | null): KeptMessage {
  if (participantId === null || isForAll(kept) || [kept.userId, kept.recipientId].includes(participantId))
    return kept
  return isWrittenBy(room, kept, participantId)
    ? { ...kept, userId: participantId }
    : { ...kept, recipientId: participantId }
}

/** The message as pages get it. Its author must not learn that nobody else does. */
export function shownMessage(kept: KeptMessage): ChatMessage {
  const { isHidden: _, quotedAt: __, isOnAir: ___, ...message } = kept
  return message
}

/** A message on stage is shown to everybody, and none of what it answers. */
export const shownOnStage = (kept: KeptMessage): ChatMessage => ({ ...shownMessage(kept), replyTo: null })

/** Whether all who may read a message may also read what it answers. */
export const isQuoteForAll = ({ state }: LiveRoom, { quotedAt }: KeptMessage): boolean =>
  quotedAt === undefined || (state !== null && isOfBroadcast(state, quotedAt))

/** The message as one of its readers gets it: who was not there yet reads the answer without the words before it. */
export function messageFor(room: LiveRoom, kept: KeptMessage, participantId: string | null): ChatMessage {
  const message = shownMessage(underOwnId(room, kept, participantId))
  const isQuoteTheirs = isQuoteForAll(room, kept) || wasSpokenTo(room, participantId, kept.quotedAt ?? 0)
  return isQuoteTheirs ? message : { ...message, replyTo: null }
}

export const readableMessages = (room: LiveRoom, participantId: string | null): ChatMessage[] =>
  (room.state?.messages ?? [])
    .filter((message) => mayRead(room, message, participantId))
    .map((message) => messageFor(room, message, participantId))
