/*
 * Runs the page's one stage audio module against a fake media engine and a fake clock. The
 * module's state outlives each test, so `bindSdk` binds a new engine and the clean-up resets the
 * rest.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { REMOTE_AUDIO_REPLAY_EVENT } from './audioEvents'
import * as audio from './stageAudio'

function bindSdk() {
  let tell = (_state: string, _previous: string | undefined) => {}
  const resumeAudioContext = vi.fn()
  const sdk: audio.MediaSdkAudio = { resumeAudioContext, on: (_, listener) => (tell = listener) }
  audio.bindMediaSdkAudio(sdk)
  // `tell` is read after binding, when `on` has already replaced the empty function with the
  // module's listener.
  return { sdk, resumeAudioContext, tell }
}

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  // A gate that says no resets the stage audio at once; the second call takes the gate away again.
  // The fake clock must still be in place, since the timers to clear belong to it.
  audio.registerStageAudioGate(() => false)()
  vi.useRealTimers()
})

it('resumes at most every two seconds, retries twice, and not at all during a call', () => {
  const { resumeAudioContext } = bindSdk()
  audio.resumeStageAudio({ retry: true })
  audio.resumeStageAudio({ retry: true })
  vi.advanceTimersByTime(10_000)
  // One call at once, then retries after 2 and 6 seconds. The second request is throttled, and its
  // retries replace the first ones.
  expect(resumeAudioContext).toHaveBeenCalledTimes(3)
  audio.resumeStageAudio({ retry: true })
  audio.setExternalAudioInterruption(true)
  vi.advanceTimersByTime(10_000)
  audio.setExternalAudioInterruption(false)
  // The fourth call is the immediate one, 4 seconds after the last retry; the interruption cancels
  // the two retries that would have followed.
  expect(resumeAudioContext).toHaveBeenCalledTimes(4)
})

it('ends an interruption by itself when the browser never says that it is over', async () => {
  const { resumeAudioContext, tell } = bindSdk()
  const told: string[] = []
  const stop = audio.watchAudioSessionInterruptions({
    onInterruptionStart: () => told.push('start'),
    onInterruptionEnd: () => told.push('end'),
  })
  // The first poll, after one second, fails and leaves the interruption standing. The second
  // succeeds, which counts as 'running', tells the end and stops the poll, so there are just two
  // calls.
  resumeAudioContext.mockRejectedValueOnce(new Error('still in the call')).mockResolvedValue(undefined)
  tell('interrupted', 'running')
  await vi.advanceTimersByTimeAsync(1000)
  expect(told).toEqual(['start'])
  await vi.advanceTimersByTimeAsync(5000)
  expect(told).toEqual(['start', 'end'])
  expect(resumeAudioContext).toHaveBeenCalledTimes(2)
  stop()
})

it("believes the browser's audio session over the media engine", () => {
  const { tell } = bindSdk()
  const onInterruptionStart = vi.fn()
  const stop = audio.watchAudioSessionInterruptions({
    onInterruptionStart,
    audioSession: { state: 'active' },
  })
  // The session's 'active' makes the verdict "not interrupted", whatever the engine reports.
  tell('interrupted', 'running')
  expect(onInterruptionStart).not.toHaveBeenCalled()
  stop()
})

it.each([
  ['the button', () => document.querySelector('button')?.click()],
  ['anything else', () => document.body.click()],
])('offers one button when sound is blocked; a press on %s starts all sound', (_, press) => {
  const { sdk, resumeAudioContext } = bindSdk()
  const replay = vi.fn()
  window.addEventListener(REMOTE_AUDIO_REPLAY_EVENT, replay, { once: true })
  sdk.onAutoplayFailed?.()
  sdk.onAutoplayFailed?.()
  expect(document.querySelectorAll('button')).toHaveLength(1)
  press()
  expect(replay).toHaveBeenCalledOnce()
  // Blocked sound alone only replays the media elements; it is the press that asks the engine to
  // resume.
  expect(resumeAudioContext).toHaveBeenCalledOnce()
  expect(document.querySelector('button')).toBeNull()
})
