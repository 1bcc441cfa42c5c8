import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { normalizePrompterSettings } from '../../records/prompter'
import { Prompting } from './Prompting'
import type { Recognizer } from './VoicePacer'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function listen(settings = {}) {
  const recognizer = { start: vi.fn<() => void>(), stop: vi.fn<() => void>() }
  const heard = recognizer as unknown as Recognizer
  vi.stubGlobal('SpeechRecognition', function create() {
    return recognizer
  })
  const prompting = new Prompting(normalizePrompterSettings(settings))
  prompting.toggleVoice()
  return {
    prompting,
    recognizer,
    voice: prompting.voice.state.get,
    say(afterMs: number, words: number) {
      vi.advanceTimersByTime(afterMs)
      heard.onresult?.({ results: [[{ transcript: 'word '.repeat(words) }]] })
    },
    end(error?: string) {
      if (error) heard.onerror?.({ error })
      heard.onend?.()
    },
  }
}

it.each([
  [600, 3, 150],
  [3000, 1, 70],
  [600, 30, 260],
])('after %d ms, %d words are a rate of %d', (afterMs, words, wpm) => {
  const { say, voice } = listen()
  say(afterMs, words)
  expect(voice()).toEqual({ status: 'tracking', wpm })
})

it('starts with the first word and follows the smoothed rate; a shorter revision changes nothing', () => {
  const { say, voice, prompting } = listen({ scrollSpeed: '30', voiceFollowSensitivity: 'high' })
  expect(prompting.state.get().run.at).toBe('armed')
  say(3000, 10)
  expect(prompting.state.get()).toMatchObject({ run: { at: 'scrolling' }, speed: 45 })
  say(1000, 8)
  say(2000, 15)
  expect([voice().wpm, prompting.state.get().speed]).toEqual([168, 48])
})

it('hears the first words of a run that began anew', () => {
  const { say, end, voice } = listen()
  say(60_000, 200)
  end()
  say(3000, 5)
  expect(voice().wpm).toBe(168)
})

it('waits longer after each failure, and gives up after the fifth without a word', () => {
  const { end, recognizer, voice } = listen()
  for (const [failures, pauseMs] of [600, 2000, 5000, 10_000].entries()) {
    end('network')
    vi.advanceTimersByTime(pauseMs - 1)
    expect(recognizer.start).toHaveBeenCalledTimes(failures + 1)
    vi.advanceTimersByTime(1)
  }
  end('network')
  vi.advanceTimersByTime(600_000)
  expect([recognizer.start.mock.calls.length, voice().status]).toEqual([5, 'error'])
})

it('goes on listening however long the speaker is silent', () => {
  const { end, say, voice, prompting } = listen()
  for (let pause = 0; pause < 20; pause++) {
    vi.advanceTimersByTime(8000)
    end('no-speech')
    vi.advanceTimersByTime(600)
    expect(voice().status).toBe('listening')
  }
  say(600, 3)
  expect([voice().status, prompting.state.get().run.at]).toEqual(['tracking', 'scrolling'])
})

it('does not listen again after a refusal, nor after a pause', () => {
  const refused = listen()
  refused.end('not-allowed')
  const paused = listen()
  paused.end()
  paused.prompting.pause()
  vi.advanceTimersByTime(60_000)
  expect(
    [refused, paused].map(({ voice, recognizer }) => [voice().status, recognizer.start.mock.calls.length]),
  ).toEqual([
    ['blocked', 1],
    ['idle', 1],
  ])
})

it('counts down and scrolls in a browser without speech recognition', () => {
  const prompting = new Prompting(normalizePrompterSettings({ countdownSeconds: 2 }))
  prompting.toggleVoice()
  prompting.play()
  vi.advanceTimersByTime(1000)
  expect(prompting.state.get().run).toEqual({ at: 'counting', seconds: 1 })
  vi.advanceTimersByTime(1000)
  expect([prompting.state.get().run.at, prompting.voice.state.get().status]).toEqual([
    'scrolling',
    'unsupported',
  ])
})
