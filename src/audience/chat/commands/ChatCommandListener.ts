/*
 * Passes chat commands to onCommand while it is mounted and enabled: each message event on the
 * window is parsed, and a message whose first word is no known command has no effect.
 */
import { useEffect } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { CHAT_MESSAGE_EVENT, parseChatCommand, type ChatCommand } from './chatCommands'

interface ChatCommandListenerProps {
  onCommand: (command: ChatCommand) => void
  enabled?: boolean
}

/** Hands on the commands among the page's chat messages. It draws nothing. */
export function ChatCommandListener({ onCommand, enabled = true }: ChatCommandListenerProps): null {
  useEffect(() => {
    if (!enabled) return undefined
    const listen = (event: Event) => {
      const { message } = recordOf((event as CustomEvent).detail)
      const command = parseChatCommand(textOf(recordOf(message).text))
      if (command) onCommand(command)
    }
    window.addEventListener(CHAT_MESSAGE_EVENT, listen)
    // Removal works only with the same function object that was added.
    return () => window.removeEventListener(CHAT_MESSAGE_EVENT, listen)
  }, [onCommand, enabled])
  return null
}
