import { firstField, recordOf, textOf, trimmedTextOf } from '@protocol/fields'
import { createLive, type Live } from '@/lib/live/Live'
import { studioPart } from '../state/studioPart'

/** What a host has announced to the room. */
export interface SessionBroadcast {
  messageId: string
  text: string
  senderRole: string
  timestamp: number
}

const REMEMBERED_IDS = 200
/** More would cover the page's controls. */
const MOST_SHOWN = 3

/** The latest announcements that this page has received and not yet dismissed, oldest first. */
class Announcements implements Live<readonly SessionBroadcast[]> {
  readonly #shown = createLive<readonly SessionBroadcast[]>([])
  /** A host who tries again sends the same id, perhaps after the first card was dismissed. */
  #seenIds: string[] = []

  readonly get = this.#shown.get
  readonly subscribe = this.#shown.subscribe

  readonly receive = (notice: unknown): void => {
    const fields = recordOf(notice)
    const text = trimmedTextOf(fields.message) || trimmedTextOf(fields.text)
    const sentAt = firstField(fields, 'sentAt', 'timestamp')
    const timestamp = new Date(typeof sentAt === 'number' ? sentAt : textOf(sentAt)).getTime() || Date.now()
    const messageId = textOf(fields.messageId) || `${timestamp}|${text}`
    if (!text || this.#seenIds.includes(messageId)) return
    this.#seenIds = [...this.#seenIds, messageId].slice(-REMEMBERED_IDS)
    const senderRole = textOf(fields.senderRole) || 'host'
    const broadcast = { messageId, text, senderRole, timestamp }
    this.#shown.update((shown) => [...shown, broadcast].slice(-MOST_SHOWN))
  }

  readonly dismiss = (messageId: string): void =>
    this.#shown.update((shown) => shown.filter((one) => one.messageId !== messageId))
}

export const announcementsOf = studioPart(() => new Announcements())
