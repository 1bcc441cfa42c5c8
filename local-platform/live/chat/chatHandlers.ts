import { idText, recordOf, textOf } from '@protocol/fields'
import { toggleChatReaction } from '@/realtime/room/records/chat/chatReactions'
import type { ChatChangeAnswer } from '@protocol/room/events'
import type { ChatMessage } from '@protocol/room/records'
import { canPresentRole } from '@protocol/roles'
import type { TryLimit } from '../../ground/http/tryLimit'
import { noteEngagement } from '../people/noteEngagement'
import type { Live } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Place } from '../rooms/place'
import { isAccountDemoted, mayAsGuest } from '../rooms/rights'
import { roleOf, runsRoom } from '../rooms/roles'
import type { KeptMessage, RoomState } from '../rooms/roomState'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, type Seat } from '../socket/seat'
import { featureComment } from './featureComment'
import { findOneTooMany } from './findOneTooMany'
import { findAttached, LONGEST_MESSAGE, readMentions, readMessage } from './readMessage'
import {
  isForAudience,
  isQuoteForAll,
  isWrittenBy,
  isWrittenTo,
  mayRead,
  messageFor,
  shownMessage,
} from './readableMessages'
import { isViewerId } from '@protocol/room/viewers'

const MOST_EMOJIS = 50

/** Why somebody may not write now; null when they may. */
export function chatRefusal(state: RoomState, participantId: string): string | null {
  const role = roleOf(state, participantId)
  if (role === 'owner' || role === 'admin') return null
  if (state.hostControls.chatDisabledForAll) return 'chat_disabled_for_all'
  return canPresentRole(role) || state.hostControls.allowGuestChat ? null : 'disabled_by_host'
}

/** What somebody has sent by mistake opens at its address no more, unless another message shows it, too. */
function removeFileOf({ live, room, state }: Seat, kept: KeptMessage) {
  const addressOf = ({ image, file }: KeptMessage) => textOf(image || recordOf(file).url)
  const address = addressOf(kept)
  const isElsewhere = state.messages.some((one) => one.id !== kept.id && addressOf(one) === address)
  const stored = address && !isElsewhere ? live.platform.files.findByUrl(address) : null
  // The address of another person's file can be sent once more, too.
  const isOwn = state.personKeys[kept.userId]?.some((key) => key === stored?.chatAuthor) === true
  if (stored?.chatRoomId === room.id && isOwn) live.platform.files.remove(stored)
}

/** Tells those who may read it, or could until it was changed. */
export function tellMessage(
  room: LiveRoom,
  kept: KeptMessage,
  event: 'meeting-state:chat-message-broadcast' | 'meeting-state:message-updated',
  before = kept,
) {
  const isForAll = isForAudience(room, kept) || isForAudience(room, before)
  if (isForAll && isQuoteForAll(room, kept))
    return room.tell(event, { meetingId: room.key, message: shownMessage(kept) })
  // Who only watches is spoken to in a meeting, and hears nothing of how a show is prepared.
  const isForWatching = ({ person: { participantId } }: Place) =>
    isForAll ||
    room.state?.sessionType === 'meeting' ||
    isWrittenBy(room, kept, participantId) ||
    isWrittenTo(room, kept, participantId)
  room.countTold(kept)
  const watching = Array.from(room.audience.seats.values(), ({ place }) => place).filter(isForWatching)
  for (const place of [...room.places.values(), ...watching]) {
    const { participantId } = place.person
    if (isForAll || mayRead(room, kept, participantId))
      room.tellOne(place, event, { meetingId: room.key, message: messageFor(room, kept, participantId) })
  }
}

/** Makes room for a message that was written or changed. */
function dropTooMany(live: Live, room: LiveRoom, state: RoomState, written: KeptMessage) {
  const dropped = findOneTooMany(state.messages, state.featuredMessageId, written)
  if (!dropped) return
  state.messages = state.messages.filter((one) => one !== dropped)
  live.messageDropped.emit(room, dropped)
  dropTooMany(live, room, state, written)
}

/** Adds a message to the chat, and tells those who may read it. */
export function keepMessage(live: Live, room: LiveRoom, state: RoomState, written: KeptMessage) {
  const isOnAir = state.sessionType === 'livestream' && (state.isLiveStreaming || !!state.onAirSince)
  const kept: KeptMessage = { ...written, ...(isOnAir && { isOnAir }) }
  state.messages = [...state.messages, kept]
  state.messageCount += 1
  dropTooMany(live, room, state, kept)
  room.changed()
  tellMessage(room, kept, 'meeting-state:chat-message-broadcast')
}

/** Takes a new message into the room's chat. */
export function acceptMessage(seat: Seat, sent: ChatMessage): KeptMessage {
  const { live, state, room, id } = seat
  const kept = readMessage(sent, seat)
  room.acceptedMessages.set(`${id} ${kept.id}`, kept.serverTs)
  keepMessage(live, room, state, kept)
  live.messageAccepted.emit(seat, kept)
  noteEngagement(seat)
  return kept
}

function needMessage({ room, state, id }: Seat, messageId: unknown): KeptMessage {
  const message = state.messages.find((one) => one.id === messageId)
  if (!message || !mayRead(room, message, id)) throw notThere()
  return message
}

function changeMessage(
  { live, room, state }: Seat,
  before: KeptMessage,
  changes: Partial<KeptMessage>,
): ChatChangeAnswer {
  const message = { ...before, ...changes }
  state.messages = state.messages.map((one) => (one === before ? message : one))
  tellMessage(room, message, 'meeting-state:message-updated', before)
  if (changes.message !== undefined) {
    live.messageRewritten.emit(room, message)
    dropTooMany(live, room, state, message)
  }
  room.changed()
  return { ok: true, revision: message.revision, reactionRevision: message.reactionRevision }
}

/** The same for what people write: of somebody who was silenced, only they see that it has changed. */
function rewriteMessage(seat: Seat, before: KeptMessage, changes: Partial<KeptMessage>): ChatChangeAnswer {
  const { state, room, place, id } = seat
  if (before.isHidden || !state.shadowBannedParticipants.includes(id))
    return changeMessage(seat, before, changes)
  const message = shownMessage({ ...before, ...changes })
  room.tellOne(place, 'meeting-state:message-updated', { meetingId: room.key, message })
  return { ok: true, revision: message.revision, reactionRevision: message.reactionRevision }
}

/** A longer message counts as several: some scripts keep a browser busy for half a second with one of 10,000 characters. */
const USUAL_MESSAGE = 500
/** And so does a large picture, however small its file is: a page stands still for half a minute while it shows forty of them. */
const USUAL_DOTS = 4_000_000

/** Everybody gets each change. The page sends it again in a moment: nobody who is only fast loses anything. */
function keepPace({ place: { personKey } }: Seat, limit: TryLimit, messageId: string, words = '', dots = 0) {
  if (limit.waitSeconds(personKey) > 0) throw new Denied('throttled', '', { messageId, retryable: true })
  const weight = 1 + Math.floor(words.length / USUAL_MESSAGE) + Math.floor(dots / USUAL_DOTS)
  for (let counted = 0; counted < weight; counted += 1) limit.failed(personKey)
}

/** The room's own people also moderate while they only watch, unless a host has taken the controls from them. */
const moderatesFromViewer = ({ state, place: { standing, person } }: Seat): boolean =>
  standing === 'owner' || (standing !== null && !isAccountDemoted(state, person.accountUserId ?? ''))

const next = (revision: number | undefined) => (revision ?? 0) + 1

export const chatHandlers: Handlers = {
  'meeting-state:chat-message': ({ message, delivery }, seat) => {
    const { state, room, id } = seat
    const sent = recordOf(message) as ChatMessage
    const messageId = shortText(sent.id, 128)
    const known = state.messages.find((one) => one.id === messageId)
    // It arrived before, and only its answer was lost. Perhaps a host has cleared the chat since.
    const acceptedAt = known?.userId === id ? known.serverTs : room.acceptedMessages.get(`${id} ${messageId}`)
    if (acceptedAt) return { ok: true, serverTs: acceptedAt }
    const reason =
      delivery?.sessionId && delivery.sessionId !== state.sessionId
        ? 'session_changed'
        : chatRefusal(state, id)
    if (reason) throw new Denied(reason, '', { messageId })
    // Pages read ids without blanks around them, and would put this message in the place of another one.
    const isDisguised = messageId !== idText(messageId)
    if (known || !messageId || isDisguised) throw new Denied('invalid', '', { messageId })
    const words = shortText(sent.message, LONGEST_MESSAGE)
    keepPace(seat, room.chatLimit, messageId, words, findAttached(seat, sent)?.dots)
    return { ok: true, serverTs: acceptMessage(seat, sent).serverTs }
  },

  'meeting-state:message-edit': ({ messageId, message, mentions }, seat) => {
    const kept = needMessage(seat, messageId)
    const reason = isWrittenBy(seat.room, kept, seat.id) ? chatRefusal(seat.state, seat.id) : 'not_allowed'
    if (reason || kept.isDeleted) throw new Denied(reason ?? 'not_found')
    const words = shortText(message, LONGEST_MESSAGE)
    keepPace(seat, seat.room.chatLimit, kept.id, words)
    const answer = rewriteMessage(seat, kept, {
      message: words,
      mentions: Array.isArray(mentions) ? readMentions(mentions) : kept.mentions,
      edited: true,
      editedAt: seat.live.platform.clock.now(),
      revision: next(kept.revision),
    })
    const featured = seat.state.messages.find(({ id }) => id === seat.state.featuredMessageId)
    // On stage stands what a host has chosen, and nothing that a guest has made of it since.
    if (featured?.id === kept.id && featured !== kept)
      featureComment(seat, runsRoom(seat.state, seat.place) ? featured : null)
    return answer
  },

  'meeting-state:message-delete': ({ messageId }, seat) => {
    const kept = needMessage(seat, messageId)
    const moderates = isViewerId(seat.id) ? moderatesFromViewer(seat) : runsRoom(seat.state, seat.place)
    if (!moderates && !isWrittenBy(seat.room, kept, seat.id)) throw notAllowed()
    if (seat.state.featuredMessageId === kept.id) featureComment(seat, null)
    // Pages do the same with the answers that they show.
    seat.state.messages = seat.state.messages.map((one) =>
      one !== kept && one.replyTo?.id === kept.id
        ? { ...one, replyTo: { ...one.replyTo, message: '', isDeleted: true } }
        : one,
    )
    removeFileOf(seat, kept)
    return changeMessage(seat, kept, {
      message: '',
      image: undefined,
      file: undefined,
      oxa: undefined,
      isDeleted: true,
      isPinned: false,
      revision: next(kept.revision),
    })
  },

  'meeting-state:message-pin': ({ messageId, isPinned }, seat) => {
    needManager(seat)
    const kept = needMessage(seat, messageId)
    if (kept.isDeleted) throw notThere()
    return changeMessage(seat, kept, { isPinned: isPinned === true, revision: next(kept.revision) })
  },

  'meeting-state:message-reaction': ({ messageId, emoji, action }, seat) => {
    if (!mayAsGuest(seat.state, seat.id, 'allowGuestReactions')) throw new Denied('disabled_by_host')
    const kept = needMessage(seat, messageId)
    if (kept.isDeleted || !shortText(emoji, 32)) throw notThere()
    // Whoever may not write here writes no words this way either.
    if (action !== 'remove' && /\p{L}/u.test(shortText(emoji, 32))) throw new Denied('invalid')
    keepPace(seat, seat.room.reactionLimit, kept.id)
    const { message, changed } = toggleChatReaction(kept, shortText(emoji, 32), seat.id, action)
    if (!changed) return { ok: true, revision: kept.revision, reactionRevision: kept.reactionRevision }
    if ((message.reactions?.length ?? 0) > MOST_EMOJIS) throw new Denied('too_many')
    return rewriteMessage(seat, kept, {
      reactions: message.reactions,
      reactionRevision: next(kept.reactionRevision),
    })
  },

  'meeting-state:comment-feature': ({ messageId }, seat) => {
    needManager(seat)
    const kept = messageId === null ? null : needMessage(seat, messageId)
    if (kept && (kept.isDeleted || kept.recipientId || kept.isHidden)) throw notThere()
    featureComment(seat, kept)
    return { ok: true }
  },

  'meeting-state:chat-clear': (_, seat) => {
    needManager(seat)
    const { state, room, live } = seat
    const clearedAt = live.platform.clock.now()
    state.messages = []
    state.chatClearedAt = clearedAt
    featureComment(seat, null)
    const { featuredCommentUpdatedAt } = state
    room.tell('meeting-state:chat-cleared', { clearedAt, featuredCommentUpdatedAt })
    return { ok: true }
  },
}
