import type { RoomCore } from '../RoomCore'

/** Sleeping pages lose their timers, so this reconnects once the page or the network is back. */
export function reconnectWhenBack(room: RoomCore): void {
  const { socket, stay } = room
  const connect = () => {
    const isHidden = typeof document !== 'undefined' && document.visibilityState === 'hidden'
    if (room.isLive() && !socket.connected && !isHidden) socket.connect()
  }
  const onAppState = (event: Event) => {
    if ((event as CustomEvent<{ isActive?: boolean } | null>).detail?.isActive) connect()
  }
  const options = { signal: stay }
  window.addEventListener('online', connect, options)
  window.addEventListener('pageshow', connect, options)
  window.addEventListener('halvo:app-state', onAppState, options)
  if (typeof document !== 'undefined') document.addEventListener('visibilitychange', connect, options)
}
