import { useEffect } from 'react'
import { textOf } from '@protocol/fields'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { RoomChatMessage } from '@/realtime/room/records/chat/chatMessages'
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
