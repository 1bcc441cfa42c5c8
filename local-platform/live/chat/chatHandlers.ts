import { idText, numberOrNull, recordOf, textOf } from '@protocol/fields'
import { canPresentRole } from '@protocol/roles'
import type { ChatChangeAnswer } from '@protocol/room/events'
import type { ChatRecord } from '@protocol/room/records'
import { isViewerId } from '@protocol/room/viewers'
import { toggleChatReaction } from '@/realtime/room/records/chat/chatReactions'
import type { RateLimit } from '../../ground/http/rateLimit'
import { removeUnlessShown } from '../../services/files/removeUnlessShown'
import { isBeforePatient, wasForFormerPatient } from '../clinic/currentVisit'
import type { LivePlatform } from '../live'
import { noteEngagement } from '../people/noteEngagement'
import type { LiveRoom } from '../rooms/liveRoom'
import type { Participant } from '../rooms/participant'
import { isAccountDemoted, mayAsGuest } from '../rooms/rights'
import { roleOf, runsRoom } from '../rooms/roles'
import type { KeptMessage, RoomState } from '../rooms/roomState'
import { Denied, notAllowed, notThere } from '../socket/denied'
import { shortText, type Handlers, needManager, type RoomCaller } from '../socket/roomCaller'
import { featureComment } from './featureComment'
import { findOneTooMany } from './findOneTooMany'
import {
  isForAudience,
  isQuoteForAll,
  isWrittenBy,
  isWrittenTo,
  mayRead,
  messageFor,
  shownMessage,
} from './readableMessages'
import { findAttached, LONGEST_MESSAGE, readMentions, readMessage } from './readMessage'

const MAX_EMOJIS = 50

/** Why somebody may not write now; null when they may. */
export function chatRefusal(state: RoomState, participantId: string): string | null {
  const role = roleOf(state, participantId)
  if (role === 'owner' || role === 'admin') return null
  if (state.hostControls.chatDisabledForAll) return 'chat_disabled_for_all'
  return canPresentRole(role) || state.hostControls.allowGuestChat ? null : 'disabled_by_host'
}

/** Deletes the file of a deleted message, unless another message or a record of the host shows it, too. */
function removeFileOf({ live, room, state }: RoomCaller, kept: KeptMessage) {
  const addressOf = ({ image, file }: KeptMessage) => textOf(image || recordOf(file).url)
  const address = addressOf(kept)
  const isElsewhere = state.messages.some((one) => one.id !== kept.id && addressOf(one) === address)
  const stored = address && !isElsewhere ? live.platform.files.findByUrl(address) : null
  // Somebody can send the address of another person's file. That file stays.
  const isOwn = state.personKeys[kept.userId]?.some((key) => key === stored?.chatAuthor) === true
  if (stored?.chatRoomId === room.id && isOwn) removeUnlessShown(live.platform, room.ownerId, [stored])
}

/** Tells people who may read the message, or could before this change. */
export function tellMessage(
  room: LiveRoom,
  kept: KeptMessage,
  event: 'meeting-state:chat-message-broadcast' | 'meeting-state:message-updated',
  before = kept,
) {
  const isForAll = isForAudience(room, kept) || isForAudience(room, before)
  if (isForAll && isQuoteForAll(room, kept))
    return room.tell(event, { meetingId: room.key, message: shownMessage(kept) })
  // In a meeting, attendees in the Viewer read the chat. While a show is prepared, they only read
  // messages from or to them.
  const isForWatching = ({ person: { participantId } }: Participant) =>
    isForAll ||
    room.state?.sessionType === 'meeting' ||
    isWrittenBy(room, kept, participantId) ||
    isWrittenTo(room, kept, participantId)
  room.countTold(kept)
  const watching = Array.from(room.audience.seats.values(), ({ participant }) => participant).filter(
    isForWatching,
  )
  for (const participant of [...room.participants.values(), ...watching]) {
    const { participantId } = participant.person
    if (isForAll || mayRead(room, kept, participantId))
      room.tellOne(participant, event, {
        meetingId: room.key,
        message: messageFor(room, kept, participantId),
      })
  }
}

/** Makes room for a message that was written or changed. */
function dropTooMany(live: LivePlatform, room: LiveRoom, state: RoomState, written: KeptMessage) {
  const dropped = findOneTooMany(state.messages, state.featuredMessageId, written)
  if (!dropped) return
  state.messages = state.messages.filter((one) => one !== dropped)
  live.messageDropped.emit(room, dropped)
  dropTooMany(live, room, state, written)
}

/** Adds a message to the chat, and tells those who may read it. */
export function keepMessage(live: LivePlatform, room: LiveRoom, state: RoomState, written: KeptMessage) {
  const isOnAir = state.sessionType === 'livestream' && (state.isLiveStreaming || !!state.onAirSince)
  const kept: KeptMessage = { ...written, ...(isOnAir && { isOnAir }) }
  state.messages = [...state.messages, kept]
  state.messageCount += 1
  dropTooMany(live, room, state, kept)
  room.changed()
  tellMessage(room, kept, 'meeting-state:chat-message-broadcast')
}

/** Takes a new message into the room's chat. */
export function acceptMessage(caller: RoomCaller, sent: ChatRecord): KeptMessage {
  const { live, state, room, id } = caller
  const kept = readMessage(sent, caller)
  room.acceptedMessages.set(`${id} ${kept.id}`, kept.serverTs)
  keepMessage(live, room, state, kept)
  live.messageAccepted.emit(caller, kept)
  noteEngagement(caller)
  return kept
}

function needMessage({ room, state, id }: RoomCaller, messageId: unknown): KeptMessage {
  const message = state.messages.find((one) => one.id === messageId)
  if (!message || !mayRead(room, message, id)) throw notThere()
  return message
}

function changeMessage(
  { live, room, state }: RoomCaller,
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

/** Like `changeMessage`. If the person who makes the change is shadow-banned, only they see it. */
function rewriteMessage(
  caller: RoomCaller,
  before: KeptMessage,
  changes: Partial<KeptMessage>,
): ChatChangeAnswer {
  const { state, room, participant, id } = caller
  if (before.isHidden || !state.shadowBannedParticipants.includes(id))
    return changeMessage(caller, before, changes)
  const message = shownMessage({ ...before, ...changes })
  room.tellOne(participant, 'meeting-state:message-updated', { meetingId: room.key, message })
  return { ok: true, revision: message.revision, reactionRevision: message.reactionRevision }
}

/**
 * A longer message counts as several. In some writing systems, one of 10,000 characters keeps a
 * browser busy for half a second.
 */
const USUAL_MESSAGE = 500
/**
 * So does a larger picture, however small its file is: forty of them freeze a page for half a
 * minute.
 */
const USUAL_DOTS = 4_000_000

/**
 * Everybody gets each change, so nobody may send them too fast. The page sends a refused one again
 * in a moment.
 */
function keepPace(
  { participant: { personKey } }: RoomCaller,
  limit: RateLimit,
  messageId: string,
  words = '',
  dots = 0,
) {
  const weight = 1 + Math.floor(words.length / USUAL_MESSAGE) + Math.floor(dots / USUAL_DOTS)
  if (!limit.allow(personKey, weight)) throw new Denied('throttled', '', { messageId, retryable: true })
}

/**
 * The owner and admins may also moderate from the Viewer, unless a host has taken the controls from
 * them.
 */
const moderatesFromViewer = ({ state, participant: { standing, person } }: RoomCaller): boolean =>
  standing === 'owner' || (standing !== null && !isAccountDemoted(state, person.accountUserId ?? ''))

const next = (revision: number | undefined) => (revision ?? 0) + 1

export const chatHandlers: Handlers = {
  'meeting-state:chat-message': ({ message, delivery }, caller) => {
    const { state, room, id } = caller
    const sent = recordOf(message) as ChatRecord
    const messageId = shortText(sent.id, 128)
    const known = state.messages.find((one) => one.id === messageId)
    // The message has arrived before, and only its answer was lost. A host may have cleared the
    // chat since.
    const acceptedAt = known?.userId === id ? known.serverTs : room.acceptedMessages.get(`${id} ${messageId}`)
    if (acceptedAt) return { ok: true, serverTs: acceptedAt }
    const isForOthers =
      (delivery?.sessionId && delivery.sessionId !== state.sessionId) ||
      (!sent.recipientId && wasForFormerPatient(caller, numberOrNull(sent.timestamp)))
    const reason = isForOthers ? 'session_changed' : chatRefusal(state, id)
    if (reason) throw new Denied(reason, '', { messageId })
    // Pages ignore blanks around an id, and would replace another message by this one.
    const isDisguised = messageId !== idText(messageId)
    if (known || !messageId || isDisguised) throw new Denied('invalid', '', { messageId })
    const words = shortText(sent.message, LONGEST_MESSAGE)
    keepPace(caller, room.chatLimit, messageId, words, findAttached(caller, sent)?.dots)
    return { ok: true, serverTs: acceptMessage(caller, sent).serverTs }
  },

  'meeting-state:message-edit': ({ messageId, message, mentions }, caller) => {
    const kept = needMessage(caller, messageId)
    const reason = isWrittenBy(caller.room, kept, caller.id)
      ? chatRefusal(caller.state, caller.id)
      : 'not_allowed'
    if (reason || kept.isDeleted) throw new Denied(reason ?? 'not_found')
    const words = shortText(message, LONGEST_MESSAGE)
    keepPace(caller, caller.room.chatLimit, kept.id, words)
    const answer = rewriteMessage(caller, kept, {
      message: words,
      mentions: Array.isArray(mentions) ? readMentions(mentions) : kept.mentions,
      edited: true,
      editedAt: caller.live.platform.clock.now(),
      revision: next(kept.revision),
    })
    const featured = caller.state.messages.find(({ id }) => id === caller.state.featuredMessageId)
    // When a host edits the message on stage, the new words appear there. A guest's edit takes it
    // off.
    if (featured?.id === kept.id && featured !== kept)
      featureComment(caller, runsRoom(caller.state, caller.participant) ? featured : null)
    return answer
  },

  'meeting-state:message-delete': ({ messageId }, caller) => {
    const kept = needMessage(caller, messageId)
    const moderates = isViewerId(caller.id)
      ? moderatesFromViewer(caller)
      : runsRoom(caller.state, caller.participant)
    if (!moderates && !isWrittenBy(caller.room, kept, caller.id)) throw notAllowed()
    if (caller.state.featuredMessageId === kept.id) featureComment(caller, null)
    // Pages do the same with the quotes of this message that they show.
    caller.state.messages = caller.state.messages.map((one) =>
      one !== kept && one.replyTo?.id === kept.id
        ? { ...one, replyTo: { ...one.replyTo, message: '', isDeleted: true } }
        : one,
    )
    removeFileOf(caller, kept)
    return changeMessage(caller, kept, {
      message: '',
      image: undefined,
      file: undefined,
      oxa: undefined,
      isDeleted: true,
      isPinned: false,
      revision: next(kept.revision),
    })
  },

  'meeting-state:message-pin': ({ messageId, isPinned }, caller) => {
    needManager(caller)
    const kept = needMessage(caller, messageId)
    if (kept.isDeleted) throw notThere()
    return changeMessage(caller, kept, { isPinned: isPinned === true, revision: next(kept.revision) })
  },

  'meeting-state:message-reaction': ({ messageId, emoji, action }, caller) => {
    if (!mayAsGuest(caller.state, caller.id, 'allowGuestReactions')) throw new Denied('disabled_by_host')
    const kept = needMessage(caller, messageId)
    if (kept.isDeleted || !shortText(emoji, 32)) throw notThere()
    // Letters would let somebody write here who may not write in the chat.
    if (action !== 'remove' && /\p{L}/u.test(shortText(emoji, 32))) throw new Denied('invalid')
    keepPace(caller, caller.room.reactionLimit, kept.id)
    const { message, changed } = toggleChatReaction(kept, shortText(emoji, 32), caller.id, action)
    if (!changed) return { ok: true, revision: kept.revision, reactionRevision: kept.reactionRevision }
    if ((message.reactions?.length ?? 0) > MAX_EMOJIS) throw new Denied('too_many')
    return rewriteMessage(caller, kept, {
      reactions: message.reactions,
      reactionRevision: next(kept.reactionRevision),
    })
  },

  'meeting-state:comment-feature': ({ messageId }, caller) => {
    needManager(caller)
    const kept = messageId === null ? null : needMessage(caller, messageId)
    if (kept && (kept.isDeleted || kept.recipientId || kept.isHidden)) throw notThere()
    if (kept && isBeforePatient(caller.room, kept.serverTs)) throw notThere()
    featureComment(caller, kept)
    return { ok: true }
  },

  'meeting-state:chat-clear': (_, caller) => {
    needManager(caller)
    const { state, room, live } = caller
    const clearedAt = live.platform.clock.now()
    const sent = state.messages.flatMap((message) => findAttached(caller, message) ?? [])
    removeUnlessShown(live.platform, room.ownerId, sent)
    state.messages = []
    state.chatClearedAt = clearedAt
    featureComment(caller, null)
    const { featuredCommentUpdatedAt } = state
    room.tell('meeting-state:chat-cleared', { clearedAt, featuredCommentUpdatedAt })
    return { ok: true }
  },
}
