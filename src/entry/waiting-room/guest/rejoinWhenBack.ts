/*
 * Checks the connection when the device comes online, the app becomes active or the page becomes
 * visible. It borrows the host status request as a probe: an answer within five seconds proves the
 * connection alive, and a join then confirms the place.
 */
import { HOST_STATUS_TIMEOUT_MS } from './followHostPresence'
import type { GuestConnection } from './GuestConnection'

/**
 * After sleep or a time offline, the connection may be dead without having noticed. This tests it,
 * and confirms the guest's place.
 */
export function rejoinWhenBack(connection: GuestConnection): void {
  const { socket, life, isWaiting } = connection
  const { meetingId } = connection.target
  let isChecking = false

  const check = () => {
    if (!isWaiting() || isChecking) return
    if (!socket.connected) {
      socket.connect()
      return
    }
    // Several of these events often come together on waking; one probe serves them all.
    isChecking = true
    socket.timeout(HOST_STATUS_TIMEOUT_MS).emit('get-waiting-room-host-status', { meetingId }, (error) => {
      isChecking = false
      if (!isWaiting()) return
      if (!error) {
        connection.join()
        return
      }
      // No answer in time means a dead connection that still calls itself connected. Closing it
      // forces a new one, whose connect event sends the join.
      socket.disconnect()
      socket.connect()
    })
  }

  const options = { signal: life }
  window.addEventListener('online', check, options)
  window.addEventListener(
    'halvo:app-state',
    (event) => {
      if ((event as CustomEvent<{ isActive?: boolean } | null>).detail?.isActive) check()
    },
    options,
  )
  if (typeof document === 'undefined') return
  const onVisibility = () => {
    if (document.visibilityState === 'visible') check()
  }
  document.addEventListener('visibilitychange', onVisibility, options)
}
