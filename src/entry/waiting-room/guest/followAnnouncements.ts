/*
 * Turns the host's broadcasts into toasts while the guest is waiting. Blank messages and those for
 * a narrower target are dropped, and a bounded set of ids keeps a repeated broadcast from showing
 * twice.
 */
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { GuestConnection } from './GuestConnection'

const REMEMBERED = 100
const SHOWN_MS = 10_000

/** Shows what the host says to everybody, once each. */
export function followAnnouncements({ socket, isWaiting }: GuestConnection): void {
  const shown = new Set<string>()

  socket.on('meeting-state:broadcast-message', ({ message, target, messageId, sentAt, senderName }) => {
    const isForAll = !target || target === 'everyone'
    if (!isWaiting() || !isForAll || typeof message !== 'string' || !message.trim()) return
    const id = messageId || `${sentAt}:${message}`
    if (shown.has(id)) return
    shown.add(id)
    // A Set iterates in insertion order, so its first entry is the oldest: the 101st id pushes out
    // the first.
    const [oldest] = shown
    if (shown.size > REMEMBERED && oldest !== undefined) shown.delete(oldest)
    toast.message(senderName || translate('Host announcement'), {
      id: `broadcast:${id}`,
      description: message,
      duration: SHOWN_MS,
    })
  })
}
