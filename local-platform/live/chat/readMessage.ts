import { numberOrNull, recordOf } from '@protocol/fields'
import { OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import { chatFileTypeOf, isChatImage } from '@protocol/room/chatFiles'
import type { ChatRecord } from '@protocol/room/records'
import { isViewerId } from '@protocol/room/viewers'
import { attendanceOf } from '../people/recognise'
import type { LiveRoom } from '../rooms/liveRoom'
import { roleOf, runsRoom } from '../rooms/roles'
import type { KeptMessage } from '../rooms/roomState'
import { Denied, notAllowed } from '../socket/denied'
import { shortText, type RoomCaller } from '../socket/roomCaller'
import { mayRead, wasOnAir } from './readableMessages'

export const LONGEST_MESSAGE = 10_000
const MAX_MENTIONS = 100

export const readMentions = (mentions: unknown) =>
  (Array.isArray(mentions) ? mentions : []).slice(0, MAX_MENTIONS).map((mention) => {
    const { id, name, start, end } = recordOf(mention)
    return {
      id: shortText(id, 128),
      name: shortText(name, 100),
      start: numberOrNull(start),
      end: numberOrNull(end),
    }
  })

const attachedUrl = ({ image, file }: ChatRecord) => shortText(image || recordOf(file).url, 2000)

export const findAttached = ({ live }: RoomCaller, sent: ChatRecord) =>
  live.platform.files.findByUrl(attachedUrl(sent))

/**
 * Pages load an attachment without being asked. So it must be a file that was uploaded for this
 * room's chat.
 */
function readAttachment(caller: RoomCaller, sent: ChatRecord): Pick<KeptMessage, 'image' | 'file'> {
  const url = attachedUrl(sent)
  if (!url) return { image: null, file: null }
  const uploaded = findAttached(caller, sent)
  if (uploaded?.chatRoomId !== caller.room.id) throw new Denied('invalid')
  const { name, size } = uploaded
  if (isChatImage(name)) return { image: url, file: null }
  return { image: null, file: { url, name, size, type: chatFileTypeOf(name) } }
}

/**
 * Quotes the room's own copy of a message. Nobody can be quoted with words that they have not
 * written, or in front of people who may not read them.
 */
function readQuote(
  { room, state, id }: RoomCaller,
  sent: unknown,
  recipientId: string | null,
): Pick<KeptMessage, 'replyTo' | 'quotedAt'> {
  const quoted = state.messages.find((one) => one.id === shortText(recordOf(sent).id, 128))
  if (!quoted || !mayRead(room, quoted, id)) return { replyTo: null }
  if (quoted.recipientId && !mayRead(room, quoted, recipientId)) return { replyTo: null }
  const { user, message, isDeleted, isOxa, serverTs } = quoted
  const replyTo = { id: quoted.id, user, message, isDeleted, ...(isOxa === true && { isOxa }) }
  return { replyTo, quotedAt: wasOnAir(room, quoted) ? undefined : serverTs }
}

/** How somebody is called in the room, or was when they left. */
const nameIn = (room: LiveRoom, participantId: string): string | undefined =>
  room.anyParticipantOf(participantId)?.person.name ??
  (room.state && attendanceOf(room.state, participantId))?.names.at(-1)

/**
 * The room's record of a new message. The page only says what was written; who wrote it, and when,
 * the room knows itself.
 */
export function readMessage(sent: ChatRecord, caller: RoomCaller): KeptMessage {
  const { state, participant, id, live, room } = caller
  const { avatar, name, accountUserId } = participant.person
  const recipientId = shortText(sent.recipientId, 128) || null
  const isToAssistant = recipientId === OXA_PARTICIPANT_ID && !!state.assistant
  if (recipientId && !isToAssistant && !Object.hasOwn(state.identities, recipientId))
    throw new Denied('recipient_gone')
  const isFromHost = runsRoom(state, participant)
  // The Viewer shows every private message as a host's answer, so nobody else may send one there.
  if (recipientId && isViewerId(recipientId) && !isFromHost) throw notAllowed()
  const last = state.messages.at(-1)?.serverTs ?? 0
  return {
    id: shortText(sent.id, 128),
    // Attendees' pages take messages with the same `clientMsgId` for one. With a free choice, a
    // guest could replace the host's words.
    clientMsgId: shortText(sent.id, 128),
    userId: id,
    accountUserId,
    user: name,
    userName: name,
    senderRole: isFromHost ? roleOf(state, id) : undefined,
    initials: shortText(sent.initials, 8),
    color: shortText(sent.color, 40),
    avatar,
    message: shortText(sent.message, LONGEST_MESSAGE),
    mentions: readMentions(sent.mentions),
    ...readAttachment(caller, sent),
    ...readQuote(caller, sent.replyTo, recipientId),
    qaQuestion: (isFromHost && shortText(sent.qaQuestion, 2000)) || undefined,
    recipientId,
    recipientName: recipientId && (nameIn(room, recipientId) ?? shortText(sent.recipientName, 100)),
    channel: recipientId ? `dm:${recipientId}` : 'Everyone',
    timestamp: numberOrNull(sent.timestamp),
    reactions: [],
    reactionRevision: 0,
    revision: 0,
    isPinned: false,
    isDeleted: false,
    // Messages of one millisecond still have an order.
    serverTs: Math.max(live.platform.clock.now(), last + 1),
    ...(state.shadowBannedParticipants.includes(id) && { isHidden: true as const }),
  }
}
