/*
 * Runs the meeting's wake lock against a fake browser lock and a fake phone app, with fake timers
 * in place of real waiting. Before each test the counters, the browser lock and the listener
 * record are set up anew; `openPage` then loads a fresh copy of the module, with a phone only if
 * it is given an answer. The tests hold and release the lock, move time on with `pass`, and
 * compare what the phone was asked with what the browser was asked.
 */
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'

interface Request {
  enabled: boolean
  token: string
  seq: number
}

/**
 * A promise that stays pending, so that only the reply timeout can settle the request.
 */
const silent = () => new Promise(() => {})
const obedient = ({ enabled }: Request) => ({ enabled })

let pageListeners: Parameters<typeof window.removeEventListener>[]
let isScreenHeld: boolean
let webRequests: number
let warn: ReturnType<typeof vi.spyOn>

/** A fresh page in a phone app that answers keep-awake requests in this way. */
async function openPage(answer?: (request: Request) => unknown) {
  // The module keeps one wake lock for the whole page, with its token, retries and state. Without
  // a reset, the import below would hand a test the lock of the one before.
  vi.resetModules()
  const requests: Request[] = []
  if (answer) {
    enterPhoneApp('ios', {
      KeepAwake: {
        setKeepAwake: (request: Request) => {
          requests.push(request)
          return answer(request)
        },
      },
    })
  }
  const wakeLock = await import('@/lib/platform/wakeLock')
  return { ...wakeLock, requests }
}

/**
 * The async form also lets pending promises go on, so `pass(0)` is enough for an answer to arrive
 * without any timer moving.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

function turnPage(type: 'pagehide' | 'pageshow', persisted: boolean): void {
  window.dispatchEvent(Object.assign(new Event(type), { persisted }))
}

beforeEach(() => {
  vi.useFakeTimers()
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {})
  isScreenHeld = false
  webRequests = 0
  pageListeners = []
  // Bound before the spy replaces the method; called later through `window`, it would run the mock
  // again without end.
  const listen = window.addEventListener.bind(window)
  vi.spyOn(window, 'addEventListener').mockImplementation((...listening) => {
    pageListeners.push(listening)
    listen(...listening)
  })
  Object.defineProperty(navigator, 'wakeLock', {
    configurable: true,
    value: {
      async request() {
        webRequests += 1
        isScreenHeld = true
        // This lock ignores listeners, so no "release" event reaches the code under test.
        return { addEventListener: () => {}, release: async () => void (isScreenHeld = false) }
      },
    },
  })
})

afterEach(() => {
  // The page of this test is over and must not hear what the next one does.
  for (const listening of pageListeners) window.removeEventListener(...listening)
  vi.useRealTimers()
})

describe('in a browser', () => {
  it('holds the screen while the meeting wants it', async () => {
    const page = await openPage()
    page.holdMeetingWakeLock()
    await pass(0)
    expect(isScreenHeld).toBe(true)
    page.releaseMeetingWakeLock()
    await pass(0)
    expect(isScreenHeld).toBe(false)
  })

  it('asks again at the next touch when the browser refuses', async () => {
    const held = navigator.wakeLock.request.bind(navigator.wakeLock)
    const request = vi.spyOn(navigator.wakeLock, 'request').mockRejectedValueOnce(new Error('no touch yet'))
    const page = await openPage()
    page.holdMeetingWakeLock()
    await pass(0)
    expect(isScreenHeld).toBe(false)
    request.mockImplementation(held)
    // No time has passed since the refusal, so it is the click that brings the new request and not
    // the retry after 5 seconds.
    window.dispatchEvent(new Event('click'))
    await pass(0)
    expect(isScreenHeld).toBe(true)
    page.releaseMeetingWakeLock()
  })

  it('does not ask for ever', async () => {
    const request = vi.spyOn(navigator.wakeLock, 'request').mockRejectedValue(new Error('battery saver'))
    const page = await openPage()
    page.holdMeetingWakeLock()
    await pass(60_000)
    // The first request plus three timed retries, at 5, 10 and 15 seconds. Without a touch nothing
    // else asks.
    expect(request).toHaveBeenCalledTimes(4)
    page.releaseMeetingWakeLock()
  })
})

describe('in the phone app', () => {
  it('leaves the screen to the phone once the phone has confirmed', async () => {
    const page = await openPage(obedient)
    page.holdMeetingWakeLock()
    await pass(0)
    // An app that becomes active resumes the lock, but a confirmed phone is not asked again.
    window.dispatchEvent(new CustomEvent('halvo:app-state', { detail: { isActive: true } }))
    await pass(60_000)
    expect(page.requests.map(({ enabled }) => enabled)).toEqual([true])
    expect(webRequests).toBe(0)
    page.releaseMeetingWakeLock()
    await pass(60_000)
    expect(page.requests.map(({ enabled }) => enabled)).toEqual([true, false])
  })

  it('falls back on the browser while the phone is silent, and asks three times more', async () => {
    const page = await openPage(silent)
    page.holdMeetingWakeLock()
    // The phone has 3000 ms to reply: at 2999 the browser has not been asked, and one millisecond
    // later it has.
    await pass(2999)
    expect(isScreenHeld).toBe(false)
    await pass(1)
    expect(isScreenHeld).toBe(true)
    expect(warn).toHaveBeenCalledWith(
      '[WARN]',
      '[MeetingWakeLock] Native keep-awake timed out; falling back to web wake lock',
    )
    await pass(120_000)
    // Each retry waits for the timeout before it and then for its own delay: requests leave at 0,
    // 4, 10 and 21 seconds (3 + 1, 7 + 3, 13 + 8).
    expect(page.requests).toHaveLength(4)
    page.releaseMeetingWakeLock()
  })

  it('leaves a phone alone that never learned it', async () => {
    const page = await openPage(() =>
      Promise.reject(Object.assign(new Error('?'), { code: 'unimplemented' })),
    )
    page.holdMeetingWakeLock()
    await pass(60_000)
    page.releaseMeetingWakeLock()
    await pass(60_000)
    expect(page.requests).toHaveLength(1)
    expect(webRequests).toBe(1)
    expect(warn).not.toHaveBeenCalled()
  })

  it('repeats the end when the phone stays awake', async () => {
    const page = await openPage(() => ({ enabled: true }))
    page.holdMeetingWakeLock()
    await pass(0)
    page.releaseMeetingWakeLock()
    await pass(60_000)
    // The answer "on" contradicts each request to stop, so the first one is followed by retries
    // after 500, 1500 and 3000 ms, and then no more.
    expect(page.requests.map(({ enabled }) => enabled)).toEqual([true, false, false, false, false])
  })

  it('asks anew as another document when the browser brings the page back', async () => {
    const page = await openPage(obedient)
    page.holdMeetingWakeLock()
    await pass(0)
    // A stored page lets the screen go but still wants it, so its return sends a new request
    // without another hold.
    turnPage('pagehide', true)
    await pass(0)
    turnPage('pageshow', true)
    await pass(0)
    const [first, end, again] = page.requests
    expect([first?.enabled, end?.enabled, again?.enabled]).toEqual([true, false, true])
    expect(again?.token).not.toBe(first?.token)
    expect(window.__halvoKeepAwakeToken).toBe(again?.token)
    page.releaseMeetingWakeLock()
  })

  it('talks over the message port where there is one', async () => {
    let answer = (_event: MessageEvent) => {}
    const messages: string[] = []
    vi.stubGlobal('halvoKeepAwake', {
      postMessage: (message: string) => messages.push(message),
      // Keeps the channel's own listener, so that the test can reply as the phone would.
      addEventListener: (_type: string, listener: typeof answer) => void (answer = listener),
    })
    const page = await openPage(silent)
    page.holdMeetingWakeLock()
    // Nothing is awaited before this: the request is posted while `holdMeetingWakeLock` still
    // runs.
    const { id, ...request } = JSON.parse(messages[0] ?? '{}') as Request & { id: string }
    expect(id).toBe(`${request.token}:${request.seq}`)
    answer(new MessageEvent('message', { data: JSON.stringify({ id, enabled: true }) }))
    await pass(60_000)
    // The port is preferred to the plugin, which gets no request. An unmatched answer would show
    // here as well: after 3 seconds the browser would be asked, and more messages would follow.
    expect([messages.length, webRequests, page.requests.length]).toEqual([1, 0, 0])
    page.releaseMeetingWakeLock()
  })
})
