/*
 * Checks how the longest reconnection delay of real socket.io managers, which open no connection
 * here, follows the browser's online state.
 */
import { Manager } from 'socket.io-client'
import { expect, test, vi } from 'vitest'
import { watchSocketOnlineState } from './watchSocketOnlineState'

const socketWith = (reconnectionDelayMax: number) => ({
  io: new Manager('http://127.0.0.1:1', { autoConnect: false, reconnectionDelayMax }),
})

/**
 * The listeners read `navigator.onLine`, so it must change before the event is sent.
 */
function goOnline(isOnline: boolean): void {
  vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(isOnline)
  window.dispatchEvent(new Event(isOnline ? 'online' : 'offline'))
}

test('sockets try every second while the browser is offline, and as usual afterwards', () => {
  const [early, quick, late] = [socketWith(5_000), socketWith(400), socketWith(5_000)]
  const delays = () => [early, quick, late].map(({ io }) => io.reconnectionDelayMax())
  watchSocketOnlineState(early)
  watchSocketOnlineState(quick)
  goOnline(false)
  watchSocketOnlineState(late)
  // A move between servers may register a connection that is already known.
  watchSocketOnlineState(late)
  // Offline takes min(1,000, usual), so 400 stays. Were `late` registered twice, its second entry
  // would later restore 1,000 instead of 5,000.
  expect(delays()).toEqual([1_000, 400, 1_000])
  goOnline(true)
  expect(delays()).toEqual([5_000, 400, 5_000])
})
