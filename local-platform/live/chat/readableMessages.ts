import type { ChatRecord } from '@protocol/room/records'
import { personAt } from '../people/recognise'
import { hadCome, wasThere } from '../people/stays'
import { formerGuests } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import { maySend } from '../rooms/rights'
import type { KeptMessage } from '../rooms/roomState'
import { isOfBroadcast } from '../session/kinds'

/** Direct messages are for their two people, and what a shadow-banned person writes is for them alone. */
export const isForAll = ({ recipientId, isHidden }: KeptMessage): boolean => !recipientId && !isHidden

/**
 * Whether people who come later may read a message because hosts have pinned it or put it on stage.
 * A pinned message of a guest who has gone is not for them. In a clinic nothing is, because the
 * next to come is another patient.
 */
function isForComers(room: LiveRoom, { id, isPinned, userId }: KeptMessage): boolean {
  const { state } = room
  const isShown = isPinned === true || id === state?.featuredMessageId
  if (!state || !isShown || room.isForPatients()) return false
  const isOfFormer = () => formerGuests(room).has(personAt(state, userId))
  return id === state.featuredMessageId || !isOfFormer()
}

export const wasOnAir = ({ state }: LiveRoom, { isOnAir, serverTs }: KeptMessage): boolean =>
  isOnAir === true || (state !== null && isOfBroadcast(state, serverTs))

/**
 * Whether the whole audience may read a message, also people who come later. They read what was
 * written on air. From a rehearsal, an earlier webinar or a break, they only read what a host has
 * pinned or put on stage.
 */
export const isForAudience = (room: LiveRoom, message: KeptMessage): boolean =>
  isForAll(message) && (wasOnAir(room, message) || isForComers(room, message))

/**
 * Whether somebody may follow what is said now. While a planned live stream is off air, its
 * audience may not.
 */
const isSpokenTo = ({ state }: LiveRoom, participantId: string | null): boolean =>
  participantId === null || !state || maySend(state, participantId) || state.onAirSince === undefined

const wasSpokenTo = (room: LiveRoom, participantId: string | null, at: number): boolean =>
  wasThere(room, participantId, at) && isSpokenTo(room, participantId)

/**
 * Whether the id in a message means this participant. In a new tab, or on another device, people have
 * another id.
 */
function isPerson({ state }: LiveRoom, participantId: string, id: string): boolean {
  const person = state && personAt(state, participantId)
  // Attendees in the Viewer are known by their ids alone.
  return person ? personAt(state, id) === person : id === participantId
}

export const isWrittenBy = (room: LiveRoom, { userId }: KeptMessage, participantId: string) =>
  isPerson(room, participantId, userId)

export const isWrittenTo = (room: LiveRoom, { recipientId }: KeptMessage, participantId: string) =>
  !!recipientId && isPerson(room, participantId, recipientId)

/**
 * Whether a participant may read a message. Null stands for somebody who runs the room from
 * outside.
 */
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

/**
 * A page knows its person by one id only. In a private message, that id replaces an earlier one.
 */
function underOwnId(room: LiveRoom, kept: KeptMessage, participantId: string | null): KeptMessage {
  if (participantId === null || isForAll(kept) || [kept.userId, kept.recipientId].includes(participantId))
    return kept
  return isWrittenBy(room, kept, participantId)
    ? { ...kept, userId: participantId }
    : { ...kept, recipientId: participantId }
}

/** The message as pages get it, without `isHidden`: a shadow-banned author must not notice. */
export function shownMessage(kept: KeptMessage): ChatRecord {
  const { isHidden: _, quotedAt: __, isOnAir: ___, ...message } = kept
  return message
}

/** Everybody sees the message on stage, but not everybody may read what it quotes. */
export const shownOnStage = (kept: KeptMessage): ChatRecord => ({ ...shownMessage(kept), replyTo: null })

/** Whether all who may read a message may also read what it answers. */
export const isQuoteForAll = ({ state }: LiveRoom, { quotedAt }: KeptMessage): boolean =>
  quotedAt === undefined || (state !== null && isOfBroadcast(state, quotedAt))

/**
 * The message as one participant gets it. The quote is left out if they were not there when it was
 * written.
 */
export function messageFor(room: LiveRoom, kept: KeptMessage, participantId: string | null): ChatRecord {
  const message = shownMessage(underOwnId(room, kept, participantId))
  const isQuoteTheirs = isQuoteForAll(room, kept) || wasSpokenTo(room, participantId, kept.quotedAt ?? 0)
  return isQuoteTheirs ? message : { ...message, replyTo: null }
}

export const readableMessages = (room: LiveRoom, participantId: string | null): ChatRecord[] =>
  (room.state?.messages ?? [])
    .filter((message) => mayRead(room, message, participantId))
    .map((message) => messageFor(room, message, participantId))
