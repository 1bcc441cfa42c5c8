/*
 * Plays a scripted network and a fake clock against the room door, and checks when it asks again,
 * what it hands back and how its caller can end the asking. `play` takes one step for each
 * expected attempt and returns a list of times that fills while the test moves the clock, so a
 * request is started first and awaited after the timers ran. With `Math.random` fixed at 0.5, the
 * pause between attempts is 1,000 + 500 = 1,500 ms, plus what the failure itself asks for.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { countedDoorFetch, fetchThroughRoomDoor, isRoomDoorFinishing } from './roomDoor'

const URL = 'http://localhost:3000/api/agora/rtc-token'
/**
 * The door takes an answer for its own refusal only if both the status 503 and this code are
 * there. It does not use these 30 seconds: the next attempt comes after the plain 1,500 ms.
 */
const closedDoor = (reason?: string) =>
  Response.json({ code: 'ROOM_DOOR_UNAVAILABLE', reason }, { status: 503, headers: { 'Retry-After': '30' } })

type Step = (signal: AbortSignal) => Response | Promise<Response>

const never: Step = (signal) =>
  new Promise((_resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason))
  })
/** Its headers arrive, its body never does. */
const cutOff =
  (status: number): Step =>
  (signal) => {
    const body = new ReadableStream({
      start: (stream) => signal.addEventListener('abort', () => stream.error(signal.reason)),
    })
    return new Response(body, { status, headers: { 'Retry-After': '90' } })
  }
const offline: Step = () => Promise.reject(new TypeError('Failed to fetch'))

/** Plays the network, one step for each attempt. Returns when the attempts were made. */
function play(...steps: Step[]): number[] {
  const startedAt = Date.now()
  const triedAt: number[] = []
  vi.stubGlobal('fetch', async (_url: string, { signal }: { signal: AbortSignal }) => {
    triedAt.push(Date.now() - startedAt)
    // With a step too few this throws a `TypeError`, which the door retries like a lost network.
    return steps.shift()!(signal)
  })
  return triedAt
}

beforeEach(() => {
  vi.useFakeTimers()
  vi.spyOn(Math, 'random').mockReturnValue(0.5)
})
afterEach(() => void vi.useRealTimers())

test('waits at a closed door, and tells why while it does', async () => {
  const finishing: boolean[] = []
  const answering = (answer: Response) => () => {
    finishing.push(isRoomDoorFinishing('demo'))
    return answer
  }
  const triedAt = play(
    answering(closedDoor('room_finishing')),
    answering(closedDoor()),
    answering(closedDoor('room_finishing')),
    answering(Response.json({ token: 'media' })),
  )
  const answer = countedDoorFetch(URL, { method: 'POST' }, 'demo')
  await vi.runAllTimersAsync()
  expect(await (await answer).json()).toEqual({ token: 'media' })
  expect(triedAt).toEqual([0, 1_500, 3_000, 4_500])
  // The last value is false because the finished request was the only one counted, and at zero the
  // channel's entry is deleted.
  expect([...finishing, isRoomDoorFinishing('demo')]).toEqual([false, true, false, true, false])
})

// The time limit comes before the pause: 130,000 + 1,500 outside a call, 15,000 + 1,500 inside.
// Half an answer also adds its `Retry-After`, where 90 seconds are cut to 60: 130,000 + 60,000 +
// 1,500 = 191,500.
test.each<[string, boolean, Step, number]>([
  ['a lost network', false, offline, 1_500],
  ['no answer outside a call', false, never, 131_500],
  ['no answer inside a call', true, never, 16_500],
  ['half an answer outside a call, which may ask for a minute', false, cutOff(502), 191_500],
])('tries again after %s', async (_what, inCall, failure, secondTryAt) => {
  const triedAt = play(failure, () => new Response('fine'))
  const answer = fetchThroughRoomDoor(URL, {}, 'demo', inCall)
  await vi.runAllTimersAsync()
  expect(await (await answer).text()).toBe('fine')
  expect(triedAt).toEqual([0, secondTryAt])
})

test.each<[string, Step, number]>([
  ['half an answer inside a call', cutOff(502), 502],
  ['another 503', () => Response.json({ code: 'BUSY' }, { status: 503 }), 503],
  ['an answer without a body', () => new Response(null, { status: 204 }), 204],
])('gives back %s as it is', async (_what, step, status) => {
  const triedAt = play(step)
  const answer = fetchThroughRoomDoor(URL, {}, 'demo', true)
  await vi.runAllTimersAsync()
  expect((await answer).status).toBe(status)
  expect(triedAt).toHaveLength(1)
})

test.each<[string, Step]>([
  ['during an attempt', never],
  ['between two attempts', () => closedDoor()],
])('the caller can end it %s', async (_when, step) => {
  const triedAt = play(step)
  const caller = new AbortController()
  const answer = countedDoorFetch(URL, { signal: caller.signal }, 'demo')
  // Attached before the abort, so that the rejection already has a handler when it comes.
  const outcome = expect(answer).rejects.toThrow('Superseded')
  await vi.advanceTimersByTimeAsync(500)
  caller.abort(new Error('Superseded'))
  await outcome
  await vi.runAllTimersAsync()
  expect(triedAt).toHaveLength(1)
})
