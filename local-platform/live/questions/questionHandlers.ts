import { idText } from '@protocol/fields'
import type { ChatRecord } from '@protocol/room/records'
import { isId } from '../../ground/storage/ids'
import { acceptMessage } from '../chat/chatHandlers'
import { hadCome } from '../people/stays'
import { isRehearsal } from '../session/kinds'
import { Denied } from '../socket/denied'
import { needManager, shortText, type Handlers, type RoomCaller } from '../socket/roomCaller'
import { QUESTIONS } from './questions'

/** A page tries an unconfirmed message again for this long. */
const RETRY_WINDOW_MS = 120_000

/** Finds the asker of a question by their participant id, because a name proves nothing. */
function needAsker({ live, room, state, id }: RoomCaller, questionId: string) {
  const question = isId(questionId)
    ? live.platform.records.of(QUESTIONS).find({ id: questionId, roomId: room.id })
    : null
  if (!question) throw new Denied('not_found')
  if (question.sessionStartedAt !== state.meetingStartedAt) throw new Denied('session_changed')
  const recipientId = question.askerParticipantId
  if (!recipientId) throw new Denied('recipient_unverified')
  if (recipientId === id) throw new Denied('cannot_message_self')
  // At one computer, the next guest may have the id of the one before.
  const isThere =
    room.anyParticipantOf(recipientId) && hadCome(room, recipientId, Date.parse(question.createdAt))
  if (isThere) return { recipientId, qaQuestion: question.question }
  throw new Denied(isRehearsal(state) ? 'webinar_not_started' : 'recipient_offline')
}

/** A host's private answer to a question travels as a message of the chat. */
export const questionHandlers: Handlers = {
  'meeting-state:qa-message': ({ questionId, message, clientMessageId, issuedAt, sessionId }, caller) => {
    needManager(caller)
    const { room, state, live } = caller
    const id = shortText(clientMessageId, 128)
    if (room.acceptedMessages.get(`${caller.id} ${id}`)) return { ok: true }
    if (sessionId && sessionId !== state.sessionId) throw new Denied('session_changed')
    if (live.platform.clock.now() - Number(shortText(issuedAt)) > RETRY_WINDOW_MS)
      throw new Denied('retry_expired')
    if (state.hostControls.chatDisabledForAll) throw new Denied('chat_disabled_for_all')
    // Pages read ids without blanks around them.
    const isTaken = id !== idText(id) || state.messages.some((one) => one.id === id)
    if (!id || !shortText(message).trim() || isTaken) throw new Denied('invalid')
    const sent: Partial<ChatRecord> = {
      id,
      message,
      ...needAsker(caller, shortText(questionId)),
    }
    acceptMessage(caller, sent as ChatRecord)
    return { ok: true }
  },
}
