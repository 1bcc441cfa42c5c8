import { computeLive } from '@/lib/live/computeLive'
import { createLive, createLiveRecord, createSignal, type Live } from '@/lib/live/Live'
import { ChatComposer } from '../composer/ChatComposer'
import { orderChatMessages, type ChatMessage } from '../messages/chatMessage'
import { ChatReactions, withToggles } from '../reactions/ChatReactions'
import { createChatPeople, type ChatPeople } from './chatPeople'
import type { ChatActivity, ChatSources } from './ChatSources'
import { groupByConversation, unreadCountFor, type Conversations, type ReadMarks } from './conversations'

/**
 * The chat of one room, outside React: it lives while its panel comes and goes. The room's client keeps the messages;
 * this adds their order, conversations, read marks, drafts and the viewer's open reactions.
 */
export class Chat {
  readonly room: ChatSources['room']
  readonly media: ChatSources['media']
  readonly viewer: ChatSources['viewer']
  readonly people: Live<ChatPeople>
  readonly messages: Live<readonly ChatMessage[]>
  readonly conversations: Live<Conversations>
  /** By conversation. */
  readonly unread: Live<ReadonlyMap<string, number>>
  readonly composer = new ChatComposer(this)
  readonly reactions = new ChatReactions(this)
  /** The id of the message that is being edited. */
  readonly editing = createLive<string | null>(null)
  readonly activity = createSignal<[ChatActivity]>()
  readonly readMarks = createLiveRecord<ReadMarks>({})

  constructor(sources: ChatSources) {
    const { room } = sources
    const { toggles } = this.reactions
    this.room = room
    this.media = sources.media
    this.viewer = sources.viewer
    this.people = createChatPeople(sources)
    this.messages = computeLive(
      [room, toggles],
      () => [room.get().chatHistory, toggles.get()],
      ([history, open]) =>
        orderChatMessages(history as ChatMessage[]).map((message) => withToggles(message, open)),
    )
    this.conversations = computeLive(
      [this.messages, this.people],
      () => [this.messages.get(), this.people.get()],
      ([messages, people]) => groupByConversation(messages, people),
    )
    this.unread = computeLive(
      [this.conversations, this.readMarks],
      () => [this.conversations.get(), this.readMarks.get(), this.people.get()],
      ([conversations, marks, people]) =>
        new Map(
          [...conversations].map(([channel, messages]) => [
            channel,
            unreadCountFor(channel, messages, marks, people),
          ]),
        ),
    )
  }

  readonly findMessage = (id: string | null | undefined): ChatMessage | undefined =>
    id ? this.messages.get().findLast((message) => message.id === id) : undefined

  /**
   * Marks all messages of a conversation as read. The mark is the last confirmed one, because an
   * unconfirmed message may still move.
   */
  markRead(channel: string): void {
    const last = this.conversations
      .get()
      .get(channel)
      ?.findLast(({ serverTs }) => serverTs)
    if (last) this.readMarks.patch({ [channel]: last.id })
  }
}
