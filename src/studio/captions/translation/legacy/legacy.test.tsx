/*
 * Tests the playing and the sending side of the legacy transport against a fake audio context and
 * fake timers. Translated chunks go through the real queue, and the fake source nodes write their
 * marks into `scheduled`, which the tests compare. In the other direction `hearMicrophone` feeds
 * samples into the script processor, and the test reads the frames that reach the socket. Both
 * variables are shared by the tests: `scheduled` is emptied before each one, and `hearMicrophone`
 * works only after a tap has created its processor.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { createTestLink, SPANISH_LISTENER } from '../testing/createTestLink'
import { LegacySpeechTranslation } from './LegacySpeechTranslation'
import { createTranslatedAudioQueue } from './TranslatedAudioQueue'

/** The chunks that were scheduled to play, by their first sample, which marks them. */
let scheduled: number[] = []
let hearMicrophone: (samples: Float32Array) => void

/** An audio context without worklets, whose time stands still. */
class FakeContext {
  /**
   * Since `currentTime` stays 0, the queue's playhead is simply the sum of the scheduled
   * durations. One chunk of seven seconds puts it above the limit of six, so the next chunk is
   * refused.
   */
  state = 'running'
  currentTime = 0
  close = async () => {}
  createGain = () => ({ gain: {}, connect: (next: object) => next })
  createMediaStreamSource = () => ({ connect() {}, disconnect() {} })

  createBuffer(_: number, length: number, rate: number) {
    const buffer = {
      mark: 0,
      duration: length / rate,
      // Undoes the scaling of 16-bit samples to fractions, so a chunk filled with 10 gets the mark
      // 10 again.
      copyToChannel: ([first = 0]) => (buffer.mark = first * 32_768),
    }
    return buffer
  }

  createBufferSource() {
    const source = {
      ...this.createGain(),
      buffer: { mark: 0 },
      // The `ended` event does not fire here, so the queue keeps a source until it stops it.
      addEventListener() {},
      start: () => scheduled.push(source.buffer.mark),
      // A stopped source takes its mark out of the list, so `scheduled` shows what was not
      // silenced.
      stop: () => (scheduled = scheduled.filter((mark) => mark !== source.buffer.mark)),
    }
    return source
  }

  createScriptProcessor() {
    const node = { ...this.createGain(), onaudioprocess: vi.fn<(event: object) => void>() }
    // The handler is looked up at each call, because the tap assigns `onaudioprocess` only after
    // the node is created.
    hearMicrophone = (samples) => node.onaudioprocess({ inputBuffer: { getChannelData: () => samples } })
    return node
  }
}

beforeEach(() => {
  scheduled = []
  vi.useFakeTimers()
  // The fake has no `audioWorklet`, so the worklet path rejects and the tap falls back to the
  // script processor.
  vi.stubGlobal('AudioContext', FakeContext)
  vi.stubGlobal('MediaStream', Object)
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

const pcmOf = (mark: number, seconds = 0.1) => new Int16Array(16_000 * seconds).fill(mark).buffer

describe('the queue', () => {
  /**
   * "21" is chunk 1 of segment 2. "." ends its segment, "x" cancels it, "+" makes it seven seconds
   * long. Numbers are pauses in ms.
   */
  it.each<[string, (string | number)[], number[]]>([
    ['sorts segments', ['10.', '00.'], [0, 10]],
    ['waits a moment for a missing one', ['00.', '20.', 399], [0]],
    ['goes on without it, and drops it when it comes', ['00.', '20.', 400, '10.'], [0, 20]],
    ['finishes a segment before the next', ['00', '10.', '01', 5_000, '02.'], [0, 1, 2, 10]],
    ['closes a segment whose end never comes', ['00', '10.', 9_500, '01'], [0, 10]],
    ['silences a segment that is taken back', ['00', '10.', '01x'], [10]],
    ['goes on with a late one when the playing one is taken back', ['00.', '20', 400, '10.', '21x'], [0, 10]],
    ['drops the rest of a segment when too much is waiting', ['00+', '01', '02.'], [0]],
    ['holds a few segments only, the newest', ['00', '10.', '20.', '30.', '40.', '01.'], [0, 1, 20, 30, 40]],
  ])('%s', (_, steps, expected) => {
    // With a limit of three, segments 1 to 4 waiting behind the open segment 0 are one too many,
    // and segment 1 is dropped. The other limits keep their defaults: 400 ms for a missing segment
    // and 9,500 ms for an idle one.
    const queue = createTranslatedAudioQueue({ maxPendingPerSpeaker: 3 })
    for (const step of steps) {
      if (typeof step === 'number') vi.advanceTimersByTime(step)
      else {
        const [sequence, chunkIndex] = [Number(step[0]), Number(step[1])]
        // `end` must be false, not undefined, for an unfinished chunk.
        const flags = { end: /[.x]/.test(step), aborted: step.endsWith('x') }
        // `parseInt` stops at the suffix: "21x" gives 21, and "01" gives 1.
        const pcm = pcmOf(parseInt(step), step.endsWith('+') ? 7 : 0.1)
        queue?.play(pcm, { speakerId: 'hana', sequence, chunkIndex, ...flags })
      }
    }
    expect(scheduled).toEqual(expected)
  })
})

describe('the client', () => {
  async function start() {
    const test = createTestLink({ ...SPANISH_LISTENER, transport: 'legacy-socket' })
    const microphone = {}
    Object.assign(test.audio, {
      localMuted: false,
      localAudioTrack: { getMediaStreamTrack: () => microphone },
    })
    const client = new LegacySpeechTranslation(test.link, test.inputs)
    // Lets the pending promises of the start settle without moving the clock.
    await vi.advanceTimersByTimeAsync(0)
    const speak = (sequence: number, targetLang = 'es') =>
      test.tell('translation:audio', { speakerId: 'hana', targetLang, sequence, pcm: pcmOf(sequence) })
    return { ...test, client, speak }
  }

  it('lowers a speaker only while their translation plays, and hears them after a restart of the session', async () => {
    const { client, speak, tell } = await start()
    for (const sequence of [0, 1, 2]) speak(sequence)
    speak(3, 'fr')
    expect([scheduled, client.get().duckedSpeakerIds]).toEqual([[0, 1, 2], ['hana']])
    await vi.advanceTimersByTimeAsync(5_000)
    expect(client.get().duckedSpeakerIds).toEqual([])
    // Segment 0 would be late after segment 2, so it plays only if the restart clears the order.
    // The old marks vanish because their sources are stopped.
    tell('meeting-state:started-at')
    speak(0)
    expect(scheduled).toEqual([0])
  })

  it('takes the former language again when the new one is not confirmed', async () => {
    const { client, speak } = await start()
    void client.get().setListening({ targetLang: 'fr', audio: true, captions: true })
    speak(0)
    expect(scheduled).toEqual([])
    await vi.advanceTimersByTimeAsync(8_000)
    speak(0)
    expect([scheduled, client.get().error]).toEqual([[0], expect.stringMatching(/^The room did not respond/)])
  })

  it('sends whole frames, nothing from a mute, and nothing once consent is withdrawn', async () => {
    const { client, inputs, sentOf } = await start()
    // These 1,000 samples don't fill a frame of 1,600. If they survived the mute, the frame below
    // would start near 16,384 instead of 32,767.
    hearMicrophone(new Float32Array(1_000).fill(0.5))
    inputs.patch({ isMuted: true })
    hearMicrophone(new Float32Array(4_096))
    inputs.patch({ isMuted: false })
    // Of 2,000 samples, 1,600 make the one expected frame and 400 stay behind. Values beyond 1 and
    // -1 must be clamped, not wrapped around.
    hearMicrophone(Float32Array.from({ length: 2_000 }, (_, index) => [1.5, 1, 0, -1, -2][index] ?? 0))
    void client.get().setMyChoice({ language: null, voice: 'female' })
    hearMicrophone(new Float32Array(4_096))
    const frames = sentOf('translation:audio').map(({ pcm }) => new Int16Array(pcm as ArrayBuffer))
    expect(frames.map((frame) => [frame.length, ...frame.slice(0, 5)])).toEqual([
      [1_600, 32_767, 32_767, 0, -32_768, -32_768],
    ])
  })
})
