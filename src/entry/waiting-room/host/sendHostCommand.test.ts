/*
 * Checks how a host's command waits, repeats and ends, on a fake socket and with fake timers.
 * `link` builds the socket and records what is sent, `admit` stands for one press, and the tests
 * then move the clock forward. The server's clock runs a minute ahead, so a stamp taken from the
 * local clock would be noticed.
 */
import { beforeEach, expect, it, vi } from 'vitest'
import { recordServerClockSample } from '@/realtime/room/socket/serverClock'
import type { WaitingRoomSocket } from '../socket/createWaitingRoomSocket'
import { readCommandAnswer, sendHostCommand } from './sendHostCommand'

const AHEAD_MS = 60_000

/**
 * A socket whose state the test sets. The server gives these answers in turn; null means no answer.
 */
function link(state: Partial<WaitingRoomSocket>, ...answers: unknown[]) {
  const sent: { at: number; issuedAt: number }[] = []
  const emit = (
    _: string,
    command: { issuedAt: number },
    reply: (error: unknown, answer?: unknown) => void,
  ) => {
    sent.push({ at: Date.now(), issuedAt: command.issuedAt })
    // The last answer stays and is given again, so a single one serves any number of sendings.
    const answer = answers.length > 1 ? answers.shift() : answers[0]
    if (answer !== null) reply(null, answer)
  }
  const socket = {
    connected: true,
    hostChecked: true,
    // Plays the round trip of a clock ping: the sample is recorded at once, without a real pong.
    emit: () => recordServerClockSample(Date.now() + AHEAD_MS, Date.now()),
    timeout: (ms: number) => ({
      emit: (
        name: string,
        command: { issuedAt: number },
        reply: (error: unknown, answer?: unknown) => void,
      ) => {
        // Like Socket.IO's `timeout`: without an acknowledgement in `ms`, the callback gets an
        // error.
        const timer = setTimeout(() => reply(new Error('operation has timed out')), ms)
        emit(name, command, (error, answer) => {
          clearTimeout(timer)
          reply(error, answer)
        })
      },
    }),
    ...state,
  } as unknown as WaitingRoomSocket
  return { socket, sent }
}

const admit = (socket: WaitingRoomSocket) =>
  sendHostCommand(socket, 'admit-participant', { meetingId: 'lobby', hostId: 'hana', odId: 'gus' })

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.useFakeTimers()
  // Vitest runs the returned function as the cleanup after each test.
  return () => void vi.useRealTimers()
})

it.each([
  { answer: undefined, result: { ok: true } },
  { answer: null, result: { ok: true } },
  { answer: true, result: { ok: true } },
  { answer: { ok: true, count: 2 }, result: { ok: true, count: 2 } },
  { answer: false, result: { ok: false } },
  { answer: 0, result: { ok: false } },
  { answer: ['gus'], result: { ok: false } },
  { answer: 'This guest has left.', result: { ok: false, message: 'This guest has left.' } },
])('takes the acknowledgement $answer for $result', ({ answer, result }) => {
  expect(readCommandAnswer(answer)).toMatchObject(result)
})

it('waits for the connection, and sends the server’s time of the press, not of the sending', async () => {
  const pressedAt = Date.now()
  const { socket, sent } = link({ connected: false }, true)
  const result = admit(socket)
  await vi.advanceTimersByTimeAsync(5_000)
  Object.assign(socket, { connected: true })
  // Readiness is checked every 100 ms, so this leaves time for a clock ping and the sending after
  // it.
  await vi.advanceTimersByTimeAsync(300)
  expect(await result).toEqual({ ok: true })
  expect(sent).toHaveLength(1)
  // A precision of -2 allows a difference below 50 ms. A stamp taken at the sending would be about
  // 5,000 ms off.
  expect(sent[0]?.issuedAt).toBeCloseTo(pressedAt + AHEAD_MS, -2)
})

it.each([
  {
    what: 'no connection in time',
    state: { connected: false },
    answers: [true],
    code: 'not_in_time',
    sends: 0,
  },
  {
    what: 'a paused service',
    state: { roomServicePaused: true },
    answers: [true],
    code: 'not_in_time',
    sends: 0,
  },
  {
    what: 'refused for good',
    state: { hostRefused: true },
    answers: [true],
    code: 'manager_denied',
    sends: 0,
  },
  { what: 'no answer', state: {}, answers: [null], code: 'unconfirmed', sends: 1 },
  {
    what: 'turned away twice, then taken',
    state: {},
    answers: [
      { ok: false, code: 'waiting_room_offline' },
      { ok: false, code: 'room_unavailable' },
      { code: 'done' },
    ],
    code: 'done',
    sends: 3,
  },
  {
    what: 'turned away until the end',
    state: {},
    answers: [{ ok: false, code: 'manager_unverified' }],
    code: 'not_in_time',
    sends: 18,
  },
])('ends with "$code" after $what', async ({ state, answers, code, sends }) => {
  const { socket, sent } = link(state, ...answers)
  const result = admit(socket)
  // Past the 12 s deadline and the 2 s of grace for an answer, so even the unanswered command has
  // ended.
  await vi.advanceTimersByTimeAsync(14_500)
  expect(await result).toMatchObject({ code })
  // A command that is turned away goes out every 700 ms. If the first leaves at once, the last
  // follows at 11,900 ms, which makes 18; another pause would pass the 12,000 ms.
  expect(sent).toHaveLength(sends)
  // Repeats carry the time of the one press. The set is empty where nothing was sent, hence at
  // most one.
  expect(new Set(sent.map(({ issuedAt }) => issuedAt)).size).toBeLessThanOrEqual(1)
})
