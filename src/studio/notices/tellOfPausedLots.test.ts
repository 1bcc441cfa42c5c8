/*
 * Gives the test room two fake sockets in turn and checks which pauses become toasts. Vase and
 * Print come from the socket that is current at that time; Lamp comes from the replaced one and
 * Chair after the abort, so neither may show up.
 */
import { expect, it } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { createTestStudio } from '../testing/createTestStudio'
import { tellOfPausedLots } from './tellOfPausedLots'

it('tells the host of a lot that left the stage unsold, also on a later connection', () => {
  const toasts = collectToasts()
  const connect = () => {
    const target = new EventTarget()
    // Listeners expect the bare notice, not an event, so each gets a wrapper that unwraps the
    // detail. The map keeps the wrapper because removal works only with the same function that was
    // added.
    const listeners = new Map<object, EventListener>()
    const socket = {
      on: (name: string, listener: (notice: unknown) => void) => {
        listeners.set(listener, (event) => listener((event as CustomEvent).detail))
        target.addEventListener(name, listeners.get(listener)!)
      },
      off: (name: string, listener: object) => target.removeEventListener(name, listeners.get(listener)!),
    } as unknown as RoomSocket
    const pause = (item: string) =>
      target.dispatchEvent(new CustomEvent('auction:lot-paused', { detail: { item } }))
    return { socket, pause }
  }
  const [first, second] = [connect(), connect()]
  const { studio, room } = createTestStudio({ room: { socket: first.socket } })
  const stay = new AbortController()
  tellOfPausedLots(studio, stay.signal)
  first.pause('Vase')
  room.patch({ socket: second.socket })
  first.pause('Lamp')
  second.pause('Print')
  stay.abort()
  second.pause('Chair')
  expect(toasts.titles()).toEqual([
    expect.stringContaining('Vase is paused and not sold'),
    expect.stringContaining('Print is paused and not sold'),
  ])
})
