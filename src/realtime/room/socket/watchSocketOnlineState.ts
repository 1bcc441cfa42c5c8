const OFFLINE_DELAY_MS = 1_000

/** The part of the socket client that decides how long it waits between attempts. */
interface Reconnector {
  reconnectionDelayMax(): number | undefined
  reconnectionDelayMax(ms: number): unknown
}

interface Watched {
  readonly manager: WeakRef<Reconnector>
  readonly usualMaxMs: number
}

const watched = new Set<Watched>()
let isListening = false

function applyTo(entry: Watched): void {
  const manager = entry.manager.deref()
  if (!manager) watched.delete(entry)
  else {
    const { usualMaxMs } = entry
    manager.reconnectionDelayMax(navigator.onLine ? usualMaxMs : Math.min(OFFLINE_DELAY_MS, usualMaxMs))
  }
}

const applyToAll = () => watched.forEach(applyTo)

/**
 * Lets a socket try more often while the browser is offline, so that it is back soon after the
 * network is. Closed sockets need not be unregistered.
 */
export function watchSocketOnlineState(socket: { readonly io: Reconnector }): void {
  if (typeof WeakRef === 'undefined' || typeof window === 'undefined') return
  const manager = socket.io
  const usualMaxMs = manager.reconnectionDelayMax()
  // A second registration while offline would take the shortened delay for the usual one.
  const isKnown = [...watched].some((entry) => entry.manager.deref() === manager)
  if (usualMaxMs === undefined || isKnown) return

  if (!isListening) {
    isListening = true
    window.addEventListener('offline', applyToAll)
    window.addEventListener('online', applyToAll)
  }
  const entry = { manager: new WeakRef(manager), usualMaxMs }
  watched.add(entry)
  applyTo(entry)
}
