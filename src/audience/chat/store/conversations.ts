import { translate } from '@/lib/language/translate'
import { chatConversationKey, EVERYONE, partnerOf, type ChatMessage } from '../messages/chatMessage'
import { isOwnMessage, mainChannel, nameOfId, type ChatPeople } from './chatPeople'

/** The id of the last message that was read, by conversation. */
export type ReadMarks = Readonly<Record<string, string>>

/** The messages of each conversation, by its main key. */
export type Conversations = ReadonlyMap<string, readonly ChatMessage[]>

/** Sorts the ordered list into conversations: "Everyone" first, then the private ones, the latest first. */
export function groupByConversation(messages: readonly ChatMessage[], people: ChatPeople): Conversations {
  const groups = new Map<string, ChatMessage[]>([[EVERYONE, []]])
  for (const message of messages.toReversed()) {
    const key = chatConversationKey(message, people.self.id)
    if (!key) continue
    const channel = mainChannel(people, key)
    if (!groups.get(channel)?.push(message)) groups.set(channel, [message])
  }
  return new Map([...groups].map(([channel, group]) => [channel, group.toReversed()]))
}

/** How many messages of others have come since a conversation was last read, under whichever id of its person. */
export function unreadCountFor(
  channel: string,
  messages: readonly ChatMessage[],
  marks: ReadMarks,
  people: ChatPeople,
): number {
  const readIds = Object.entries(marks).flatMap(([key, id]) =>
    mainChannel(people, key) === channel ? [id] : [],
  )
  const lastRead = messages.findLastIndex(({ id }) => readIds.includes(id))
  if (readIds.length > 0 && lastRead === -1) return 0
  return messages
    .slice(lastRead + 1)
    .filter((message) => !message.isDeleted && !isOwnMessage(people, message)).length
}

/** What a conversation is called: "Everyone", or the best known name of the other person. */
export function conversationLabel(
  channel: string,
  people: ChatPeople,
  messages: readonly ChatMessage[] = [],
  recipientName = '',
): string {
  const id = partnerOf(channel)
  if (!id) return channel === EVERYONE ? translate('Everyone') : channel
  const addressed = messages.find((message) => message.recipientId === id && message.recipientName)
  return (
    nameOfId(people, id) ||
    recipientName ||
    addressed?.recipientName ||
    translate('Participant {id}', { id: id.slice(0, 6) })
  )
}
