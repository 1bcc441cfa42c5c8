/*
 * Tests the parts of the caption service that depend on time and order: health reports, the
 * retried request for an agent, and speech recognition in the browser. Time is moved by hand, and
 * hand-made sockets, answers and recognizers let each test decide when an event arrives. The
 * recognizer tests collect the started instances and call their handlers directly.
 */
import { EventEmitter } from 'node:events'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { RecognizedWords } from '@protocol/room/captions'
import { createDictationController } from '@/elements/wendro/dictation/createDictationController'
import type { SpeechRecognizer } from '@/lib/platform/speechRecognition'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import type { RoomSocket } from '@/realtime/room/client/RoomCore'
import { CaptionHealth } from './CaptionHealth'
import { recognizeOwnSpeech } from './recognizeOwnSpeech'
import { ensureSilentTranscriptionWithRetry } from './transcriptionAgent'

// The fake timers also replace `Date`, from which the age of the last caption is measured.
beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

it('believes the newest report of its own session, and its own captions before a report of silence', () => {
  const socket = new EventEmitter()
  const acknowledgements: ((record: object) => void)[] = []
  // Keeps the answers instead of giving them, so the test can let one arrive late.
  socket.on('caption-health:subscribe', (_, answer: (record: object) => void) =>
    acknowledgements.push(answer),
  )
  const health = new CaptionHealth('demo', 's1')
  health.follow(socket as unknown as RoomSocket, true, new AbortController().signal)
  const record = (status: string, sessionId = 's1') => ({
    channelName: 'demo',
    sessionId,
    status,
    agentId: 'a',
  })
  const report = (status: string, sessionId?: string) => {
    socket.emit('caption-health:status', record(status, sessionId))
    return health.get().status
  }
  // The report from "s0" belongs to another session, so the status stays at its initial "waiting".
  expect([report('unavailable', 's0'), report('checking')]).toEqual(['waiting', 'checking'])
  // This answers the first subscription, but "checking" has come since its request, so it is
  // ignored.
  acknowledgements[0]?.(record('waiting'))
  expect(health.get().status).toBe('checking')

  // A caption outweighs "waiting" for 3,000 ms. The report after 2,000 ms leaves the status at
  // "live"; the one after 4,000 ms is believed.
  health.noteCaption()
  vi.advanceTimersByTime(2_000)
  expect(report('waiting')).toBe('live')
  vi.advanceTimersByTime(2_000)
  expect(report('waiting')).toBe('waiting')

  // A handoff subscribes again. Nothing comes between this request and its answer, so the answer
  // counts.
  socket.emit('handoff:promoted')
  acknowledgements[1]?.(record('recovering'))
  expect(health.get().status).toBe('recovering')
})

it('asks for the agent again after the pause that the server names, but not after a refusal', async () => {
  const answers = [
    refusal(429, {}, { 'Retry-After': '7' }),
    refusal(403, { error: 'Off.', code: 'TRANSCRIPTION_OFF' }),
  ]
  // Once both refusals are used up, any further request would succeed, so a retry after the 403
  // would show in the outcome.
  const sent = fakeApi({ 'POST /agora/stt/ensure-auto': () => answers.shift() ?? { agentId: 'a' } })
  // The rejection is caught at once, because it happens while the timers advance, before anything
  // awaits the outcome.
  const outcome = ensureSilentTranscriptionWithRetry(' demo ', { agoraUid: 7 }).catch(
    (error: unknown) => error,
  )
  // The server asks for 7 seconds, so after 6.9 there is still only the first request.
  await vi.advanceTimersByTimeAsync(6_900)
  expect(sent.map(({ body }) => body)).toEqual([{ channelName: 'demo', agoraUid: '7' }])
  await vi.advanceTimersByTimeAsync(60_000)
  expect(await outcome).toMatchObject({ message: 'Off.', status: 403, code: 'TRANSCRIPTION_OFF' })
})

it("hands on the browser's words sentence by sentence, listens again after silence and a lost connection, and not after a refusal", () => {
  const started: SpeechRecognizer[] = []
  class Recognizer {
    stop = vi.fn()
    start(this: SpeechRecognizer) {
      started.push(this)
    }
  }
  vi.stubGlobal('SpeechRecognition', Recognizer)
  const heard: RecognizedWords[] = []
  const microphone = new AbortController()
  recognizeOwnSpeech('es', (words) => heard.push(words), microphone.signal)
  // Imitates a browser result: a list of alternatives that also carries `isFinal`.
  const result = (transcript: string, isFinal = false) => Object.assign([{ transcript }], { isFinal })
  // Both pieces are unfinished, so they are joined into one text under the id of the first.
  started[0]?.onresult?.({ results: [result('hola'), result('a to')] })
  started[0]?.onresult?.({ results: [result('hola a todos', true), result('gracias')] })
  // The id ends in the result's index, after a random part that differs for each recognizer.
  expect(heard.map(({ sentence, text, isFinal }) => [sentence.at(-1), text, isFinal])).toEqual([
    ['0', 'hola a to', false],
    ['0', 'hola a todos', true],
    ['1', 'gracias', false],
  ])
  const failWith = (error: string) => {
    started.at(-1)?.onerror?.({ error })
    started.at(-1)?.onend?.()
    vi.runAllTimers()
    return started.length
  }
  // Silence and passing errors each add a recognizer, from 1 up to 5, because the first one has
  // delivered words and each restart inherits that. "not-allowed" has no retry time, so the count
  // stays at 5.
  expect(['no-speech', 'network', 'network', 'aborted', 'not-allowed'].map(failWith)).toEqual([2, 3, 4, 5, 5])
  expect(started.at(-1)?.lang).toBe('es-ES')

  // A browser without a recognition service says so at once, each time.
  recognizeOwnSpeech('es', (words) => heard.push(words), microphone.signal)
  // The sixth recognizer has never delivered a result, so even a network error doesn't start
  // another.
  expect(failWith('network')).toBe(6)

  recognizeOwnSpeech('es', (words) => heard.push(words), microphone.signal)
  // Aborting stops the recognizer, but a final result still gets through. The restart timer then
  // finds the signal aborted and starts nothing, which leaves 7.
  microphone.abort()
  started.at(-1)?.onresult?.({ results: [result('adiós', true)] })
  expect(heard.at(-1)?.text).toBe('adiós')
  started.at(-1)?.onend?.()
  vi.runAllTimers()
  expect(started).toHaveLength(7)
})

it('listens again as soon as a dictation has ended, and never ends one', () => {
  const started: SpeechRecognizer[] = []
  class Recognizer {
    stop = vi.fn()
    abort = vi.fn()
    start(this: SpeechRecognizer) {
      // Starting one recognizer ends the others, as when a page's recognitions compete. `splice`
      // empties the list first, so it then holds just the newest.
      for (const other of started.splice(0)) {
        other.onerror?.({ error: 'aborted' })
        other.onend?.()
      }
      started.push(this)
    }
  }
  vi.stubGlobal('SpeechRecognition', Recognizer)
  recognizeOwnSpeech('es', () => {}, new AbortController().signal)
  const [captions] = started
  const dictation = createDictationController({ SpeechRecognition: Recognizer as never })
  dictation?.start()
  const [dictated] = started
  // Five minutes exceed every retry time, so captions that restarted by timer would have ended the
  // dictation by now.
  vi.advanceTimersByTime(300_000)
  expect(started).toEqual([dictated])
  dictation?.cancel()
  // The end of the dictation starts the 300 ms pause, which fits into this second.
  vi.advanceTimersByTime(1_000)
  expect(started).toHaveLength(1)
  expect([captions, dictated]).not.toContain(started[0])
})
