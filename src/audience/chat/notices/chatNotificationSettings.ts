import { createLive, type Live } from '@/lib/live/Live'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'

const DEFAULTS = {
  newMessages: true,
  privateOnly: false,
  mentions: true,
  urgentQueries: true,
  sound: true,
  desktop: false,
}

/** What in the chat should catch a person's attention, and how. */
export type ChatNotificationSettings = typeof DEFAULTS

/** The settings of one person on this device. */
export interface ChatNotificationPreferences extends Live<ChatNotificationSettings> {
  /** Asks for the browser's permission when desktop notices are wanted; without it they are stored as off. */
  save: (settings: ChatNotificationSettings) => Promise<void>
}

/** How the browser stands to desktop notices. */
export const desktopNoticePermission = (): NotificationPermission | 'unavailable' =>
  typeof Notification === 'undefined' ? 'unavailable' : Notification.permission

/** The stored settings of an account, or of this device's guests. */
export function createChatNotificationPreferences(accountUserId: string | null): ChatNotificationPreferences {
  const key = `halvo.chatNotifications:${accountUserId ?? 'guest'}`
  const stored = Object.entries(readStoredRecord('localStorage', key)).filter(
    ([name, value]) => name in DEFAULTS && typeof value === 'boolean',
  )
  const { get, subscribe, set } = createLive<ChatNotificationSettings>({
    ...DEFAULTS,
    ...Object.fromEntries(stored),
  })
  async function save(wanted: ChatNotificationSettings) {
    if (wanted.desktop && desktopNoticePermission() === 'default')
      await Notification.requestPermission().catch(() => null)
    set({ ...wanted, desktop: wanted.desktop && desktopNoticePermission() === 'granted' })
    writeStorageItem('localStorage', key, JSON.stringify(get()))
  }
  return { get, subscribe, save }
}
