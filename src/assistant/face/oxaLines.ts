import { isRecord, recordOf, textOf } from '@protocol/fields'
import type { OxaLine, OxaMessagePart, OxaVars } from '@protocol/oxa/records'
import type { Translate } from '@/lib/language/translate'

/** A line of the assistant in the page's language. Its value `action` is itself a phrase to translate. */
export function translateOxaLine(line: OxaLine | null | undefined, t: Translate): string {
  if (!line) return ''
  if (typeof line === 'string') return t(line)
  const { text, vars } = line
  if (!vars) return t(text)
  return t(text, vars.action ? { ...vars, action: t(String(vars.action), vars) } : vars)
}

/** The sentence about what she is doing; empty when there is none. */
export const translateOxaCaption = (
  item: { caption?: string | null; captionVars?: OxaVars | null } | null | undefined,
  t: Translate,
): string => (item?.caption ? translateOxaLine({ text: item.caption, vars: item.captionVars }, t) : '')

/** Whether a chat message is the assistant's. */
export const isOxaChatMessage = <Message>(message: Message): message is Message & { oxa: OxaMessagePart } =>
  isRecord(recordOf(message).oxa)

/** What one of her chat messages says, in the page's language. */
export const oxaChatMessageText = (message: { message?: unknown; oxa?: unknown }, t: Translate): string =>
  (isOxaChatMessage(message) && translateOxaLine(message.oxa.line, t)) || textOf(message.message)

/** The go-ahead cards of a message's assistant part. */
export const confirmCardsOf = (oxa: OxaMessagePart | null | undefined) =>
  oxa?.cards instanceof Array ? oxa.cards.filter((card) => card.type === 'confirm') : []
