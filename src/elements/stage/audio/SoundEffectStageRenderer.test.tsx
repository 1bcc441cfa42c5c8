/*
 * Checks the sound effect player and the stage renderer around it, with playback in the media
 * element replaced by mocks. The tests fire the media events by hand and count the reports that
 * come out, so no sound has to load. The mute gate is shared by the whole module, so it is put
 * back after each test.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { logger } from '@/lib/logging/logger'
import { setNotificationSoundGate } from '@/lib/platform/notificationSoundGate'
import type { ElementRendererProps } from '../../layer/ElementStage'
import SoundEffectRenderer, { SoundEffectStageRenderer } from './SoundEffectStageRenderer'

afterEach(() => {
  cleanup()
  setNotificationSoundGate(false)
})

// The first play call fails, but the second sound has replaced the first by the time that failure
// arrives, so it counts as no end. A volume of 150 is held to 100 percent, which the element knows
// as 1.
it('reports one end for the newest sound, whatever happens to the one before, and follows the mute flag', async () => {
  vi.spyOn(logger, 'warn').mockReturnValue()
  vi.spyOn(HTMLMediaElement.prototype, 'play')
    .mockRejectedValueOnce(new Error('Interrupted'))
    .mockResolvedValue()
  const onSoundEnd = vi.fn<() => void>()
  const effect = (name: string) => (
    <SoundEffectStageRenderer
      sound={{ url: `https://example.com/${name}.wav`, volume: 150 }}
      onSoundEnd={onSoundEnd}
    />
  )
  const { container, rerender } = render(effect('first'))
  rerender(effect('second'))
  await act(async () => setNotificationSoundGate(true))
  const player = container.querySelector('audio') as HTMLAudioElement
  expect([onSoundEnd.mock.calls.length, player.volume, player.muted]).toEqual([0, 1, true])
  fireEvent.ended(player)
  fireEvent.error(player)
  expect(onSoundEnd).toHaveBeenCalledOnce()
})

it('ends at once without an address', () => {
  const onSoundEnd = vi.fn<() => void>()
  render(<SoundEffectStageRenderer sound={{}} onSoundEnd={onSoundEnd} />)
  expect(onSoundEnd).toHaveBeenCalledOnce()
})

// The timers are faked before the end is fired, so the wait of 800 ms runs on the fake clock:
// nothing at 400, one removal by 1000.
it('stays on the stage for a moment, so that pages which began later hear its end', () => {
  vi.useFakeTimers()
  vi.spyOn(HTMLMediaElement.prototype, 'play').mockResolvedValue()
  const takeOff = vi.fn<() => void>()
  const shown = {
    element: { id: 'gong', name: 'Gong', data: { url: 'https://example.com/gong.wav' } },
    isStaged: false,
    stage: { view: 'studio', isPlaybackAuthority: true, actions: { takeOff } },
  } as unknown as ElementRendererProps
  const { container } = render(<SoundEffectRenderer {...shown} />)
  fireEvent.ended(container.querySelector('audio')!)
  vi.advanceTimersByTime(400)
  expect(takeOff).not.toHaveBeenCalled()
  vi.advanceTimersByTime(600)
  expect(takeOff).toHaveBeenCalledOnce()
  vi.useRealTimers()
})
