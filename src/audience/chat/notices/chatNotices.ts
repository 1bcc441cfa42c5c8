import { translate } from '@/lib/language/translate'
import { getNotificationSoundGate } from '@/lib/platform/notificationSoundGate'
import { playTone } from '@/lib/studio/playTone'
import { chatConversationKey, EVERYONE, type ChatMessage } from '../messages/chatMessage'
import { isOwnMessage, mentionsViewer, type ChatPeople } from '../store/chatPeople'
import { desktopNoticePermission, type ChatNotificationSettings } from './chatNotificationSettings'

export type ChatNoticeKind = 'dm' | 'mention' | 'message'

/** A lively chat chimes no more often than this. */
const CHIME_PAUSE_MS = 3_000
const CHIME_LENGTH_MS = 600

/** Which kind of notice a new message deserves; null for none. */
export function noticeKindOf(
  message: ChatMessage,
  people: ChatPeople,
  settings: ChatNotificationSettings,
): ChatNoticeKind | null {
  if (message.isDeleted || isOwnMessage(people, message)) return null
  const isPrivate = chatConversationKey(message, people.self.id) !== EVERYONE
  if (isPrivate && (settings.newMessages || settings.privateOnly)) return 'dm'
  if (settings.mentions && mentionsViewer(people, message)) return 'mention'
  return !isPrivate && settings.newMessages && !settings.privateOnly ? 'message' : null
}

function titleOf(kind: ChatNoticeKind, name: string): string {
  if (kind === 'dm') return translate('{name} messaged you privately', { name })
  if (kind === 'mention') return translate('{name} mentioned you', { name })
  return translate('{name} in {channel}', { name, channel: translate('Everyone') })
}

/**
 * Tells of a message through the operating system, while the page is hidden. Whoever shares their whole screen also
 * shows this notice, so it keeps the words of a private message to itself.
 */
export function showChatDesktopNotice(
  { id, user, message, recipientId }: ChatMessage,
  kind: ChatNoticeKind,
  onOpen: () => void,
): void {
  if (desktopNoticePermission() !== 'granted' || document.visibilityState === 'visible') return
  try {
    const words = message.trim() || translate('Sent an attachment')
    const body = recipientId ? '' : words
    const notice = new Notification(titleOf(kind, user || translate('Participant')), { body, tag: id })
    notice.addEventListener('click', () => {
      window.focus()
      notice.close()
      onOpen()
    })
  } catch {
    // Phones know notices only through a service worker.
  }
}

let chimedAt = -Infinity

/** One soft tone for a message, two rising ones for a message that is meant for the viewer. */
export function playChatChime(kind: ChatNoticeKind): void {
  if (
    getNotificationSoundGate() ||
    typeof AudioContext === 'undefined' ||
    performance.now() - chimedAt < CHIME_PAUSE_MS
  )
    return
  chimedAt = performance.now()
  const context = new AudioContext()
  playTone(context, { frequency: 660, startAt: 0, duration: 0.16, gain: 0.05 })
  if (kind !== 'message') playTone(context, { frequency: 880, startAt: 0.11, duration: 0.22 })
  setTimeout(() => void context.close(), CHIME_LENGTH_MS)
}
