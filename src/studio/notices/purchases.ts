import type { PurchaseNotification } from '@/audience/money/PurchaseNotice'
import { createLive } from '@/lib/live/Live'
import { hearRoom } from '../state/hearRoom'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'

/** The purchases that the room has reported, until each is dismissed. */
export const purchasesOf = studioPart(() => createLive<readonly PurchaseNotification[]>([]))

/** Listens from the start: the cards are drawn only once the page rests, and the room reports a purchase once. */
export function followPurchases(studio: Studio, signal: AbortSignal): void {
  const purchases = purchasesOf(studio)
  const add = (notice: object) =>
    purchases.update((held) => [...held, { ...notice, id: crypto.randomUUID() }])
  hearRoom(studio, 'checkout:host-notice', add, signal)
}
