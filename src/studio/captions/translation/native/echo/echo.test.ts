/*
 * Tests the echo search from the signal analysis up to the report sent to the room. Sounds come
 * from seeded noise and time from a mocked clock, so each run sees the same input. The detector
 * gets the real analysis without a worker, and the worker's failure is tested apart.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { createLiveRecord } from '@/lib/live/Live'
import { createTestLink, SPANISH_LISTENER } from '../../testing/createTestLink'
import { type NativeFacts, NO_FACTS } from '../nativeFacts'
import { createRoomEchoComparer } from './createRoomEchoComparer'
import { analyzeEcho } from './echoAnalysis'
import { type EchoStream, RoomEchoDetector } from './RoomEchoDetector'
import { RoomEchoReports } from './RoomEchoReports'

/**
 * Twice the analysis rate, so two samples make one value in the ring. A frame of 1_000 lasts 125
 * ms.
 */
const RATE = 8_000
const FRAME = 1_000

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * The same seed gives the same noise, within ±0.2. A seed of 0 would give a constant -0.2.
 */
function noise(seed: number, length: number) {
  let state = seed ** 7 * 7_919
  return Float32Array.from(
    { length },
    () => ((state = (state * 48_271) % 2_147_483_647) / 2_147_483_647 - 0.5) * 0.4,
  )
}

it('finds a quiet echo under other speech, with its delay', () => {
  const [played, other] = [noise(1, 16_000), noise(2, 8_000)]
  const echoed = analyzeEcho(
    played,
    other.map((sample, index) => sample + 0.4 * played[index + 7_000]!),
  )
  // Without delay, `heard[index]` would match `played[index + 8_000]`. The echo is taken from
  // 7_000, hence 1_000 samples or a quarter of a second.
  expect(echoed.delay).toBe(1_000)
  expect(echoed.score).toBeGreaterThan(14)
  expect(analyzeEcho(played, other).score).toBeLessThan(8)
})

const voice = noise(3, 12 * RATE)
const echoAfter = (seconds: (at: number) => number) => (index: number) =>
  0.3 * (voice[index - Math.round(seconds(index / RATE) * RATE)] ?? 0)
const speech = noise(4, 12 * RATE)

// Three matches in a row are needed. The changing delay moves by 400 analysis samples a second,
// far over the tolerance of 40. Each break starts new rings, and a comparison needs four seconds
// of the voice, so five seconds allow only two.
it.each([
  ['a steady echo', { heard: echoAfter(() => 0.3) }, 1],
  ['other speech', { heard: (index: number) => speech[index] ?? 0 }, 0],
  ['a delay that keeps changing', { heard: echoAfter((at) => 0.1 * Math.floor(at)) }, 0],
  ["another speaker's microphone", { heard: echoAfter(() => 0.3), source: 'gus' }, 0],
  ['sound that breaks every five seconds', { heard: echoAfter(() => 0.3), gapMs: 1_000 }, 0],
])('%s is reported so many times: %#', async (_, given, reports) => {
  const { heard, source, gapMs } = { source: 'hana', gapMs: 0, ...given }
  const onEcho = vi.fn<(near: string, far: string) => void>()
  const detector = new RoomEchoDetector(onEcho, async (...windows) => analyzeEcho(...windows))
  const takers: ((frame: AudioBuffer) => void)[] = []
  const track: EchoStream['track'] = { setAudioFrameCallback: (take) => take && takers.push(take) }
  detector.watch(
    new Map<string, EchoStream>([
      ['voice', { kind: 'far', track, source: 'hana' }],
      ['mic', { kind: 'near', track, source }],
    ]),
  )
  const clock = vi.spyOn(performance, 'now')
  for (let at = 0; at < voice.length; at += FRAME) {
    // The clock shows when the frame's last sample arrived, since the ring subtracts the frame's
    // length to find its start.
    clock.mockReturnValue(((at + FRAME) * 1_000) / RATE + gapMs * Math.floor(at / RATE / 5))
    const frames = [
      voice.slice(at, at + FRAME),
      Float32Array.from({ length: FRAME }, (__, index) => heard(at + index)),
    ]
    // The voice goes first, so its ring has reached the same end when the microphone's frame
    // starts a check.
    for (const [index, samples] of frames.entries())
      takers[index]?.({
        sampleRate: RATE,
        length: FRAME,
        numberOfChannels: 1,
        getChannelData: () => samples,
      } as never)
    // Lets the comparison's answer arrive. Otherwise `isComparing` would stay set and block the
    // later checks.
    await Promise.resolve()
  }
  expect(onEcho.mock.calls).toEqual(reports ? [['mic', 'voice']] : [])
})

it('starts no second worker after the first has failed', async () => {
  const Worker = vi.fn(function () {
    throw new Error('blocked')
  })
  vi.stubGlobal('Worker', Worker)
  const { compare, failed } = createRoomEchoComparer()
  const ask = () => compare(new Float32Array(1), new Float32Array(1))
  // The items are evaluated in order, so both requests are answered before `failed` and the number
  // of calls are read.
  expect([await ask(), await ask(), failed(), Worker.mock.calls.length]).toEqual([null, null, true, 1])
})

it.each([
  [{ ok: true, sole: true }, true, true, null],
  [{ ok: true, sole: false }, false, false, 60_000],
  [{ ok: false, reason: 'too_soon' }, false, undefined, 5_000],
])('the answer %o pauses: %s', async (answer, pauses, notice, watchesAgainMs) => {
  // The clock starts at 0, so `watchedAt` equals the length of the rest.
  vi.useFakeTimers({ now: 0 })
  const { link, answers } = createTestLink()
  answers['translation:room-echo'] = answer
  const facts = createLiveRecord<NativeFacts>({ ...NO_FACTS, settings: SPANISH_LISTENER.settings })
  let watchedAt: number | null = null
  const reports = new RoomEchoReports(link, facts, () => (watchedAt = Date.now()))
  const row = {
    uid: 1,
    sourceUid: 2,
    participantId: 'hana',
    language: 'es',
    spokenLanguage: 'en',
    ready: true,
  }
  const stopsAll = await reports.report({ row, isHeld: () => true })
  // `report` does not wait for the rest it starts, so the timers have to be run here.
  await vi.runAllTimersAsync()
  expect([stopsAll, facts.get().roomEcho?.paused, watchedAt]).toEqual([pauses, notice, watchesAgainMs])
})
