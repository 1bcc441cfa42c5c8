import { createContext, use } from 'react'
import type { Chat } from '../store/Chat'

export const ChatContext = createContext<Chat | null>(null)

/** The chat of the panel around this component. It never changes; show a part of it with `useLive`. */
export function useChat(): Chat {
  const chat = use(ChatContext)
  if (!chat) throw new Error('useChat must be used within ChatPanel')
  return chat
}
