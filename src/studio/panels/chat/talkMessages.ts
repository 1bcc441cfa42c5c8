import { useMemo } from 'react'
import { type ChatMessage, timeOfMessage } from '@/audience/chat/messages/chatMessage'
import { useLive } from '@/lib/live/useLive'
import type { Studio } from '../../state/Studio'
import { useStudio } from '../../state/useStudio'
import { chatOf } from './chatOf'

/**
 * The chat with the present guests, or with the last ones after they have gone. Hosts may hand on
 * what is made of it, and that must tell nothing of earlier guests.
 */
const ofTalk = (messages: readonly ChatMessage[], since: number) =>
  messages.filter((message) => timeOfMessage(message) >= since)

const sinceOf = ({ snapshot }: ReturnType<Studio['room']['get']>) => snapshot?.talkSince ?? 0

export const talkMessagesOf = (studio: Studio) =>
  ofTalk(chatOf(studio).messages.get(), sinceOf(studio.room.get()))

export function useTalkMessages() {
  const studio = useStudio()
  const messages = useLive(chatOf(studio).messages)
  const since = useLive(studio.room, sinceOf)
  return useMemo(() => ofTalk(messages, since), [messages, since])
}
