import { translate } from '@/lib/language/translate'
import { logger } from '@/lib/logging/logger'
import type { RoomChatMessage } from '../../records/chat/chatMessages'

/** Tells of a message outside the page, while nobody looks at it and the person has allowed notices. */
export function showChatNotification({ id, userName, message }: RoomChatMessage): void {
  const isPossible = typeof Notification !== 'undefined' && Notification.permission === 'granted'
  if (!isPossible || document.visibilityState === 'visible') return
  try {
    const notice = new Notification(userName || translate('New message'), { body: message, tag: id })
    notice.addEventListener('click', () => {
      window.focus()
      notice.close()
    })
  } catch (error) {
    // Phones know notifications only through a service worker.
    logger.debug('[MeetingState] No desktop notification:', error)
  }
}
