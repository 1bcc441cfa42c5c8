import type { PurchaseNotification } from '@/audience/money/PurchaseNotice'
import { createLive } from '@/lib/live/Live'
import type { Studio } from '../state/Studio'
import { studioPart } from '../state/studioPart'
import { watch } from '../state/watch'

/** The purchases that the room has reported, until each is dismissed. */
export const purchasesOf = studioPart(() => createLive<readonly PurchaseNotification[]>([]))

/** Listens from the start: the cards are drawn only once the page rests, and the room reports a purchase once. */
export function followPurchases(studio: Studio, signal: AbortSignal): void {
  const purchases = purchasesOf(studio)
  const add = (notice: object) =>
    purchases.update((held) => [...held, { ...notice, id: crypto.randomUUID() }])
  let heard = studio.room.get().socket
  const stop = () => heard?.off('checkout:host-notice', add)
  const listen = (socket: typeof heard) => {
    stop()
    heard = socket
    socket?.on('checkout:host-notice', add)
  }
  watch(studio.room, ({ socket }) => socket, listen, signal)
  signal.addEventListener('abort', stop)
}
