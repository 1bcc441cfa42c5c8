import { chatConversationKey, type ChatMessage } from '../messages/chatMessage'
import type { Chat } from './Chat'

const isRefused = ({ _delivery, _retryable }: ChatMessage) => _delivery === 'failed' && !_retryable

/**
 * Calls back once for each message that the room accepts from now on, the viewer's own too, but not for history.
 * The words of a message that the room refuses go back into their draft.
 */
export function followMessages(
  chat: Chat,
  onMessage: (message: ChatMessage) => void,
  signal: AbortSignal,
): void {
  const readSettled = () => chat.messages.get().filter((message) => message.serverTs || isRefused(message))
  let messages = chat.messages.get()
  let known = new Set(readSettled().map(({ id }) => id))
  const unsubscribe = chat.messages.subscribe(() => {
    if (messages === chat.messages.get()) return
    messages = chat.messages.get()
    const settled = readSettled()
    const fresh = settled.filter(({ id, _historyReplay }) => !known.has(id) && !_historyReplay)
    known = new Set(settled.map(({ id }) => id))
    for (const message of fresh) {
      const channel = chatConversationKey(message, chat.viewer.get().id)
      if (!isRefused(message)) onMessage(message)
      else if (channel) chat.composer.takeBack(channel, message)
    }
  })
  signal.addEventListener('abort', unsubscribe, { once: true })
}
