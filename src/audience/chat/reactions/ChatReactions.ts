import { translate } from '@/lib/language/translate'
import { createLive, type Live } from '@/lib/live/Live'
import { toast } from '@/lib/toasts/toast'
import { toggleChatReaction, type ReactionAction } from '@/realtime/room/records/chat/chatReactions'
import type { ChatMessage } from '../messages/chatMessage'
import type { Chat } from '../store/Chat'
import { isOwnMessage } from '../store/chatPeople'
import { canActInChat } from '../store/ChatSources'

/** A press on an emoji that the room's copy of the message may not show yet. */
export interface ReactionToggle {
  messageId: string
  emoji: string
  action: ReactionAction
  actorId: string
  actorIds: readonly string[]
  /** The revision that holds it, once the room has answered. */
  revision?: number
}

/** Earlier results: an unchanged copy keeps a card from being drawn again. */
const toggled = new WeakMap<ChatMessage, { toggles: ReactionToggle[]; shown: ChatMessage }>()

const isAhead = ({ revision = Infinity }: ReactionToggle, message?: ChatMessage) =>
  !!message && revision > (message.reactionRevision ?? 0)

/** The room's copy of a message with the viewer's open toggles laid over it, so that what others add never vanishes. */
export function withToggles(message: ChatMessage, all: readonly ReactionToggle[]): ChatMessage {
  const toggles = all.filter((toggle) => toggle.messageId === message.id && isAhead(toggle, message))
  if (toggles.length === 0) return message
  const known = toggled.get(message)
  if (known?.toggles.length === toggles.length && known.toggles.every((one, index) => one === toggles[index]))
    return known.shown
  const shown = toggles.reduce(
    (copy, { emoji, actorId, action, actorIds }) =>
      toggleChatReaction(copy, emoji, actorId, action, actorIds).message as ChatMessage,
    message,
  )
  toggled.set(message, { toggles, shown })
  return shown
}

/** The viewer's reactions: shown at once, and taken back when the room refuses. */
export class ChatReactions {
  readonly #chat: Chat
  readonly #toggles = createLive<readonly ReactionToggle[]>([])
  readonly toggles: Live<readonly ReactionToggle[]> = this.#toggles

  constructor(chat: Chat) {
    this.#chat = chat
  }

  toggle(messageId: string, emoji: string): void {
    const { room, viewer, people, activity, findMessage } = this.#chat
    const message = findMessage(messageId)
    if (!message || message.isDeleted || !canActInChat(viewer.get())) return
    const { self, ownIds } = people.get()
    const { action, changed } = toggleChatReaction(message, emoji, self.id, null, ownIds)
    if (!action) return
    const toggle = { messageId, emoji, action, actorId: self.id, actorIds: ownIds }
    const stays = (one: ReactionToggle) =>
      (one.messageId !== messageId || one.emoji !== emoji) && isAhead(one, findMessage(one.messageId))
    this.#toggles.set([...this.#toggles.get().filter(stays), toggle])
    if (action === 'add' && changed) {
      activity.emit('reaction-given')
      if (isOwnMessage(people.get(), message)) activity.emit('reaction-received')
    }
    room
      .get()
      .emitMessageReaction(messageId, emoji, self.id, action, (answer) => this.#settle(toggle, answer))
  }

  #settle(
    toggle: ReactionToggle,
    answer?: { ok: boolean; reactionRevision?: number; reason?: string },
  ): void {
    const toggles = this.#toggles.get()
    // A later press of the same emoji has taken its place.
    if (!toggles.includes(toggle)) return
    if (answer?.ok) {
      this.#toggles.set(
        toggles.map((one) => (one === toggle ? { ...one, revision: answer.reactionRevision ?? 0 } : one)),
      )
      return
    }
    this.#toggles.set(
      toggles.filter((one) => one.messageId !== toggle.messageId || one.revision !== undefined),
    )
    toast.error(
      answer?.reason === 'disabled_by_host'
        ? translate('Reactions are disabled by the host.')
        : translate('Couldn’t confirm your reaction. Please try again.'),
    )
  }
}
