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
 * After a private message, the one line of the chat writes to that person: an answer must not go to the whole audience.
 * What somebody was already writing still goes where it was meant to. The message may have come while the page was away.
 */
export function usePrivateAnswers({ room: { chat }, typed: { message: draft } }: OpenViewerSession): void {
  useEffect(() => {
    let partner: Addressee | null = null
    let lastId: string | undefined
    const turnToPartner = () => {
      if (!partner || draft.get().trim()) return
      chat.addressee.set(partner)
      partner = null
    }
    const follow = () => {
      const last = chat.messages.get().findLast((one) => one._own || (isPrivateMessage(one) && !one.isOxa))
      if (!last || last.id === lastId) return
      lastId = last.id
      if (!isPrivateMessage(last)) return
      const [id, name] = last._own ? [last.recipientId, last.recipientName] : [last.userId, last.user]
      partner = { id: textOf(id), name: textOf(name) || translate('Host') }
      turnToPartner()
    }
    follow()
    const endings = [chat.messages.subscribe(follow), draft.subscribe(turnToPartner)]
    return () => endings.forEach((end) => end())
  }, [chat, draft])
}
