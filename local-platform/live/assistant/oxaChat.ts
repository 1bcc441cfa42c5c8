import { cutText } from '@protocol/fields'
import { OXA_LONGEST_REQUEST, OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import type { OxaCard, OxaLine, OxaMessagePart } from '@protocol/oxa/records'
import { fillBraceTemplate, type OxaValues } from '@protocol/oxa/tools'
import { keepMessage, tellMessage } from '../chat/chatHandlers'
import { liveOf } from '../live'
import type { KeptMessage } from '../rooms/roomState'
import type { Presence } from './Presence'

/** A chat message that begins so is for her. */
export const OXA_MENTION = /^\s*(?:@oxa\b|(?:hey )?oxa(?=[,:]))[\s,:]*/i

/** What a chat message asks of her. */
export const requestIn = ({ message }: Pick<KeptMessage, 'message'>): string =>
  cutText(message.replace(OXA_MENTION, '').trim(), OXA_LONGEST_REQUEST)

/** A line in plain English, for readers who do not translate. */
export const englishOf = (line: OxaLine): string =>
  typeof line === 'string' ? line : fillBraceTemplate(line.text, (line.vars ?? {}) as OxaValues)

/** Says something in the room's chat, or privately to one person. Returns the message's id. */
export function postOxaMessage(
  { platform, room }: Presence,
  oxa: OxaMessagePart & { line: OxaLine },
  recipientId: string | null,
): string {
  const id = `oxa-${platform.records.nextId()}`
  const { state } = room
  if (!state) return id
  keepMessage(liveOf(platform), room, state, {
    id,
    userId: OXA_PARTICIPANT_ID,
    user: 'Oxa',
    userName: 'Oxa',
    isOxa: true,
    message: englishOf(oxa.line),
    oxa,
    recipientId,
    recipientName: room.anyParticipantOf(recipientId ?? '')?.person.name,
    channel: recipientId ? `dm:${recipientId}` : 'Everyone',
    revision: 0,
    serverTs: Math.max(platform.clock.now(), (state.messages.at(-1)?.serverTs ?? 0) + 1),
  })
  return id
}

function changeMessage({ room }: Presence, before: KeptMessage, changes: Partial<KeptMessage>) {
  const { state } = room
  if (!state || before.isDeleted) return
  const message = { ...before, ...changes, revision: (before.revision ?? 0) + 1 }
  state.messages = state.messages.map((one) => (one === before ? message : one))
  tellMessage(room, message, 'meeting-state:message-updated')
  room.changed()
}

/** Replaces the card on one of her messages, unless that message was deleted. */
export function updateOxaCard(presence: Presence, messageId: string, card: OxaCard): void {
  const before = presence.room.state?.messages.find(({ id }) => id === messageId)
  if (before) changeMessage(presence, before, { oxa: { ...before.oxa, cards: [card] } })
}

/**
 * Her answers and her log quote a request as it reads now. An answer with a card repeats its words,
 * so it is deleted with it.
 */
export function rewriteRequest(presence: Presence, asked: KeptMessage): void {
  const { room, visit } = presence
  const { id, userId, isDeleted } = asked
  const text = requestIn(asked)
  for (const answer of room.state?.messages ?? []) {
    const { request, cards = [] } = answer.oxa ?? {}
    if (request?.messageId !== id) continue
    if (isDeleted && cards.length > 0)
      changeMessage(presence, answer, { message: '', oxa: undefined, isDeleted: true, isPinned: false })
    else changeMessage(presence, answer, { oxa: { ...answer.oxa, request: { ...request, text } } })
  }
  // After a host has cleared the chat, somebody else's message may have the same id.
  const commands = visit?.commands.map((one) =>
    one.messageId === id && one.askerId === userId ? { ...one, text } : one,
  )
  if (commands?.some((one, index) => one !== visit?.commands[index])) presence.change({ commands })
}
