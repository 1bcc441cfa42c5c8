/*
 * Runs the tile layer against a fake phone and fake timers, through one life of two tiles: first
 * send, refused send, small window and release. The steps build on each other, since the count of
 * sends carries on.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import type { NativeTileGeometry } from './tileGeometry'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('sends tiles only when they change or a send failed, and fills the small window with the speaker', async () => {
  const sent: NativeTileGeometry[][] = []
  let isRefusing = false
  const setTiles = ({ tiles }: { tiles: NativeTileGeometry[] }) => {
    // Noted before the refusal, so refused sends count too.
    sent.push(tiles)
    if (isRefusing) throw new Error('Refused')
  }
  const phone = enterPhoneApp('ios', { NativeMeeting: { setTiles, setPictureInPicture: () => {} } })
  // The tile layer keeps its state in module variables; a fresh import starts without any.
  vi.resetModules()
  const layer = await import('./nativeTiles')
  vi.useFakeTimers()
  const stage = document.body.appendChild(document.createElement('div'))
  let left = 0
  const tiles = [5, 7].map((uid) => {
    const element = stage.appendChild(document.createElement('div'))
    element.getBoundingClientRect = () => new DOMRect(left, uid * 10, 100, 50)
    return layer.registerNativeTile(element, uid, { fit: 'cover', mirror: false })
  })
  layer.setNativeTilesLive(true)
  await vi.advanceTimersByTimeAsync(500)
  expect(sent).toHaveLength(1)
  expect(phone.argsOf('NativeMeeting.setPictureInPicture')).toEqual({ armed: true, width: 3, height: 4 })
  expect(
    document.querySelectorAll('[data-native-clip] [data-native-clip] > [data-native-paint]'),
  ).toHaveLength(1)

  isRefusing = true
  left = 10
  // The move is sent and refused in the first frames, and the retry waits 1000 ms. So 900 ms show
  // one more send, and the next 300 ms bring the retry.
  await vi.advanceTimersByTimeAsync(900)
  expect(sent).toHaveLength(2)
  isRefusing = false
  await vi.advanceTimersByTimeAsync(300)
  expect(sent).toHaveLength(3)

  layer.setPictureInPictureSpeaker(7)
  layer.setPictureInPictureActive(true)
  expect(sent.at(-1)).toMatchObject([{ visible: false }, { visible: true, x: 0, w: window.innerWidth }])

  for (const tile of tiles) tile.release()
  await vi.advanceTimersByTimeAsync(100)
  expect([sent.at(-1), vi.getTimerCount(), stage.hasAttribute('data-native-clear')]).toEqual([[], 0, false])
})
