import { hearRoom } from './hearRoom'
import type { Studio } from './Studio'

/** A change of many records is told many times, and the whole list is read again for it. */
const READ_AGAIN_AFTER_MS = 1_000

/** Has a list read again when somebody has changed it. Without a signal, this lasts as long as the page. */
export function readAgainOn(
  studio: Pick<Studio, 'room'>,
  notice: 'library:changed' | 'scenes:changed' | 'checkout:host-notice',
  reload: () => unknown,
  signal = new AbortController().signal,
): void {
  let isDue = false
  function readAgainSoon() {
    if (isDue) return
    isDue = true
    setTimeout(() => {
      isDue = false
      reload()
    }, READ_AGAIN_AFTER_MS)
  }
  hearRoom(studio, notice, readAgainSoon, signal)
}
