import { useEffect } from 'react'
import { textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { RoomChatMessage } from '@/realtime/room/records/chat/chatMessages'
import type { OpenViewerSession } from '../../join/OpenViewerSession'
import type { Addressee } from '../../room/ViewerChat'
import type { ViewerSocket } from '../../room/ViewerSocket'

const NOTICE_MS = 12_000

export const isPrivateMessage = ({ isPrivate, recipientId, channel }: RoomChatMessage): boolean =>
  isPrivate === true || (!!recipientId && channel !== 'Everyone')

/** Hosts answer a question by a private message, while whoever has asked it looks at the questions. */
export function usePrivateNotices(
  socket: Pick<ViewerSocket, 'on' | 'off'>,
  isChatOpen: boolean,
  onOpen: () => void,
): void {
  useEffect(() => {
    if (isChatOpen) return undefined
    const tell = ({ message }: { message: RoomChatMessage }) => {
      if (!isPrivateMessage(message)) return
      toast(
        translate('{name} messaged you privately', {
          name: textOf(message.user) || translate('Host'),
        }),
        {
          description: message.message,
          duration: NOTICE_MS,
          action: { label: translate('Show'), onClick: onOpen },
        },
      )
    }
    socket.on('meeting-state:chat-message-broadcast', tell)
    return () => void socket.off('meeting-state:chat-message-broadcast', tell)
  }, [socket, isChatOpen, onOpen])
}

/**
 * After a private message, the one line of the chat writes to its sender: an answer must not go to the whole audience.
 * What somebody was already writing still goes where it was meant to.
 */
export function usePrivateAnswers({ room, typed: { message: draft } }: OpenViewerSession): void {
  useEffect(() => {
    const { socket, chat, joinState } = room
    let sender: Addressee | null = null
    const turnToSender = () => {
      if (!sender || draft.get().trim()) return
      chat.addressee.set(sender)
      sender = null
    }
    const take = ({ message }: { message: RoomChatMessage }) => {
      const id = textOf(message.userId)
      const isOwn = id === joinState.get().ack?.participantId
      if (!id || isOwn || message.isOxa || !isPrivateMessage(message)) return
      sender = { id, name: textOf(message.user) || translate('Host') }
      turnToSender()
    }
    socket.on('meeting-state:chat-message-broadcast', take)
    const unfollow = draft.subscribe(turnToSender)
    return () => {
      socket.off('meeting-state:chat-message-broadcast', take)
      unfollow()
    }
  }, [room, draft])
}
