import { OXA_PARTICIPANT_ID } from '@protocol/oxa/live'
import type { OxaCard, OxaLine, OxaMessagePart } from '@protocol/oxa/records'
import { fillBraceTemplate, type OxaValues } from '@protocol/oxa/tools'
import { keepMessage, tellMessage } from '../chat/chatHandlers'
import { liveOf } from '../live'
import type { Presence } from './Presence'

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

/** Replaces the card on one of her messages, unless a host has deleted that message. */
export function updateOxaCard({ room }: Presence, messageId: string, card: OxaCard): void {
  const { state } = room
  const before = state?.messages.find(({ id }) => id === messageId)
  if (!state || !before || before.isDeleted) return
  const message = { ...before, oxa: { ...before.oxa, cards: [card] }, revision: (before.revision ?? 0) + 1 }
  state.messages = state.messages.map((one) => (one === before ? message : one))
  tellMessage(room, message, 'meeting-state:message-updated')
  room.changed()
}
