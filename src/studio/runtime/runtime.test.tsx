import { act, renderHook } from '@testing-library/react'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { addDiagnosticBreadcrumb } from '@/lib/logging/diagnostics'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { createTestStudio } from '../testing/createTestStudio'
import { keepTabAlive } from './keepTabAlive'
import { describeMediaSource, logMediaPlays } from './mediaPlays'
import { reportAudioEngine } from './reportAudioEngine'
import { useSettledValue } from './useSettledValue'

vi.mock('@/lib/logging/diagnostics')
beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function life() {
  const controller = new AbortController()
  onTestFinished(() => controller.abort())
  return controller
}

test('the audio engine is reported while the page is inside, and at once when it changes', async () => {
  const emit = vi.fn<(event: string, report: object) => void>()
  const socket = { emit } as unknown as RoomSocket
  const { studio, media } = createTestStudio({ room: { socket, meetingId: 'demo' } })
  reportAudioEngine(studio, life().signal)
  await vi.advanceTimersByTimeAsync(15_000)
  media.patch({ nativeVoiceMode: true })
  await vi.advanceTimersByTimeAsync(0)
  media.patch({ joined: false })
  await vi.advanceTimersByTimeAsync(60_000)
  expect(emit.mock.calls.map(([, report]) => report)).toMatchObject([
    { meetingId: 'demo', mode: 'web', fallbackReason: null },
    { mode: 'web' },
    { mode: 'native-starting' },
  ])
})

test('the keep-alive spares phones, and closes its audio at the end', () => {
  const close = vi.fn<() => Promise<void>>(async () => {})
  vi.stubGlobal(
    'AudioContext',
    class {
      close = close
    },
  )
  vi.stubGlobal('navigator', { userAgent: 'iPhone Mobile' })
  const page = life()
  keepTabAlive(page.signal)
  keepTabAlive(page.signal, { allowOnMobile: true })
  expect(close).not.toHaveBeenCalled()
  page.abort()
  expect(close).toHaveBeenCalledOnce()
})

test('a media source is named without its query, and a foreign one without its name', () => {
  expect(describeMediaSource('/sounds/bell.mp3?token=secret')).toEqual({ label: 'bell.mp3', key: 'bell.mp3' })
  expect(describeMediaSource('https://elsewhere.example/private.mp4').key).toMatch(/^other-\w+$/)
  expect(describeMediaSource('blob:a#one')).toEqual(describeMediaSource('blob:a?two'))
  expect(describeMediaSource('blob:a')).not.toEqual(describeMediaSource('blob:b'))
})

test('untagged plays cannot use up the budget of tagged ones', () => {
  logMediaPlays(life().signal)
  const player = document.body.appendChild(document.createElement('audio'))
  for (let plays = 0; plays < 500; plays++) player.dispatchEvent(new Event('play'))
  player.dataset.diag = 'sound-effect'
  player.dispatchEvent(new Event('play'))
  expect(vi.mocked(addDiagnosticBreadcrumb).mock.lastCall?.[0].data).toMatchObject({
    n: 41,
    role: 'sound-effect',
  })
})

test('a value settles only after its own delay, counted anew when the network returns', () => {
  const { result, rerender } = renderHook((value) => useSettledValue(value, 2_000), { initialProps: 'one' })
  const isSettledAfter = (ms: number) => {
    act(() => void vi.advanceTimersByTime(ms))
    return result.current
  }
  expect(isSettledAfter(1_500)).toBe(false)
  rerender('two')
  expect([isSettledAfter(1_500), isSettledAfter(500)]).toEqual([false, true])
  act(() => void window.dispatchEvent(new Event('online')))
  expect([isSettledAfter(1_500), isSettledAfter(500)]).toEqual([false, true])
})
