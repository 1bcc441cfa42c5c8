/*
 * Runs the browser guards against a simulated page, each in the situation it exists for: nodes
 * moved behind React's back, statistics requests, missing promise methods, a crypto object without
 * `randomUUID`, and work during which the page is closed. Several guards replace methods on shared
 * prototypes, so the order of stubbing and installing matters. The DOM and request guards stay
 * installed for the rest of the run, while the promise methods are put back.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Breadcrumb } from '../logging/diagnostics'
import { digestSha256 } from '../safety/sha256'
import { askBeforeClosing } from './askBeforeClosing'
import { isMediaStatsRequestUrl, silenceMediaStatistics } from './mediaStatistics'
import { addPromiseFinally, addPromiseWithResolvers } from './promiseMethods'
import { addRandomUuid } from './randomUuid'
import { installSafeDomMutations } from './safeDomMutations'

describe('the document under a page translator', () => {
  // Runs while the tests are being collected, so the patched `Node.prototype` is in place before
  // the first test.
  installSafeDomMutations()

  afterEach(() => {
    delete window.halvoCrashReporter
    document.body.replaceChildren()
  })

  test('a moved node is left where it is, and ordinary changes work', () => {
    document.body.innerHTML = '<p id="a"><b>x</b></p><p id="b"></p>'
    const [first, second] = document.body.children as unknown as [HTMLElement, HTMLElement]
    const moved = first.firstChild as Node
    // Plays the translator: the node now has another parent than the one the next calls name. The
    // native `removeChild` and `insertBefore` would throw here.
    second.append(moved)
    expect(first.removeChild(moved)).toBe(moved)
    expect(second.contains(moved)).toBe(true)
    const added = document.createElement('i')
    expect(first.insertBefore(added, moved)).toBe(added)
    // A refused insertion returns the new node as usual but leaves it outside the document.
    expect(added.isConnected).toBe(false)
    second.insertBefore(added, moved)
    expect(second.innerHTML).toBe('<i></i><b>x</b>')
    second.removeChild(moved)
    expect(second.innerHTML).toBe('<i></i>')
  })

  test('thousands of refused insertions make ten breadcrumbs at most', () => {
    const trail: Breadcrumb[] = []
    window.halvoCrashReporter = { addBreadcrumb: (breadcrumb) => trail.push(breadcrumb) }
    const parent = document.createElement('div')
    parent.id = 'stage'
    parent.className = ' tile  big '
    // The reference node has no parent, so each of the 30 insertions is refused.
    for (let turn = 0; turn < 30; turn += 1) parent.insertBefore(new Text('x'), new Text('y'))
    expect(trail.length).toBeGreaterThan(5)
    // The counter lives in the guard's module and also counts refusals without a reporter. The
    // test above has used up one, so nine of the ten remain here, while this test run alone gets
    // all ten; hence a range.
    expect(trail.length).toBeLessThanOrEqual(10)
    expect(trail[0]?.data).toMatchObject({ parent: 'div#stage.tile.big', newNode: '#text' })
  })
})

describe('media statistics', () => {
  // The `h` parameter counts only under the path "/rs/", which is why "/api/stats" with the same
  // `h` is false. The host has to end in a media domain, so
  // "statscollector-1.agora.io.example.com" is false too.
  test.each([
    ['https://statscollector-1.agora.io/events/messages', true],
    ['https://statscollector-2-north-america.agora.io/events/messages', true],
    ['https://web-2.statscollector.sd-rtn.com/events/messages', true],
    ['https://data-reporting.agora.io/event', true],
    ['https://webrtc-cloud-proxy.agora.io/rs/?h=statscollector-1.agora.io&p=443&d=/events/messages', true],
    ['https://webrtc2-ap-web-1.agora.io/api/v2/transpond/webrtc?v=2', false],
    ['https://statscollector-1.agora.io.example.com/events/messages', false],
    ['/api/stats?h=statscollector-1.agora.io', false],
    ['/api/rooms', false],
  ])('%s', (address, isStatistics) => {
    expect(isMediaStatsRequestUrl(address)).toBe(isStatistics)
  })

  test('stay here, and their sender believes that they were taken', async () => {
    const fetchBefore = vi.fn(async () => new Response('{}', { status: 200 }))
    vi.stubGlobal('fetch', fetchBefore)
    // Both stubs must stand before the guard is installed, since it captures the `fetch` and
    // `send` it finds at that moment and passes other requests on to them.
    const sendBefore = vi.spyOn(XMLHttpRequest.prototype, 'send').mockImplementation(() => {})
    silenceMediaStatistics()
    // The second call returns at the flag on `window` and wraps nothing twice.
    silenceMediaStatistics()

    const answer = await fetch('https://statscollector-1.agora.io/events/messages', { method: 'POST' })
    expect([answer.status, fetchBefore.mock.calls.length]).toEqual([204, 0])
    expect((await fetch('/api/rooms', { method: 'POST' })).status).toBe(200)
    expect(fetchBefore).toHaveBeenCalledExactlyOnceWith('/api/rooms', { method: 'POST' })

    const request = new XMLHttpRequest()
    const events: string[] = []
    request.addEventListener('load', () => events.push(`load ${request.status}`))
    request.onload = () => events.push(`onload ${request.readyState}`)
    request.open('POST', 'https://statscollector-1.agora.io/events/messages')
    request.send('{}')
    // The answer comes from a timer, so `send` returns before any event fires, as with a real
    // request.
    expect(events).toEqual([])
    // One dispatched event reaches both the listener and the `onload` property, in the order in
    // which they were set.
    await vi.waitFor(() => expect(events).toEqual(['load 204', 'onload 4']))
    expect(sendBefore).not.toHaveBeenCalled()
    // The same request object is used again: `open` decides anew whether to silence it, so this
    // `send` goes through.
    request.open('POST', 'https://app.halvo.example/api/rooms')
    request.send('{}')
    expect(sendBefore).toHaveBeenCalledOnce()
  })
})

describe('promises of older web views', () => {
  // The whole descriptor is kept, so that restoring it also restores that the method is not
  // enumerable.
  const original = Object.getOwnPropertyDescriptor(Promise.prototype, 'finally') as PropertyDescriptor

  beforeEach(() => {
    // Without this, `addPromiseFinally` would find the native method, return false and leave
    // nothing of its own to test.
    Reflect.deleteProperty(Promise.prototype, 'finally')
    expect(addPromiseFinally()).toBe(true)
  })
  afterEach(() => void Object.defineProperty(Promise.prototype, 'finally', original))

  test('finally passes the outcome on, unless the callback fails', async () => {
    const log: string[] = []
    const slowly = () => Promise.resolve().then(() => log.push('cleaned'))
    await expect(Promise.resolve(1).finally(slowly)).resolves.toBe(1)
    await expect(Promise.reject(new Error('a')).finally(slowly)).rejects.toThrow('a')
    await expect(Promise.resolve(1).finally(() => Promise.reject(new Error('b')))).rejects.toThrow('b')
    await expect(Promise.resolve(2).finally(null)).resolves.toBe(2)
    // Only the first two calls use `slowly`. Its entry is written a step later, so the log also
    // shows that the callback ran for a fulfilled and a rejected promise alike.
    expect(log).toEqual(['cleaned', 'cleaned'])
    expect(Object.keys(Promise.prototype)).toEqual([])
    expect(() => Reflect.apply(Promise.prototype.finally, undefined, [])).toThrow(TypeError)
  })

  test('finally keeps the type of the promise', () => {
    class Tracked<Value> extends Promise<Value> {}
    expect(Tracked.resolve(1).finally(() => {})).toBeInstanceOf(Tracked)
  })

  test('withResolvers', async () => {
    // Undefined where the engine has no such method; the last line then leaves the added one in
    // place.
    const maker = Object.getOwnPropertyDescriptor(Promise, 'withResolvers')
    Reflect.deleteProperty(Promise, 'withResolvers')
    expect([addPromiseWithResolvers(), addPromiseWithResolvers()]).toEqual([true, false])
    const made = (
      Promise as unknown as {
        withResolvers: () => { promise: Promise<unknown>; resolve: (value: unknown) => void }
      }
    ).withResolvers()
    made.resolve('done')
    await expect(made.promise).resolves.toBe('done')
    if (maker) Object.defineProperty(Promise, 'withResolvers', maker)
  })
})

test('a page on a plain address gets random ids and digests all the same', async () => {
  // Bound, because the native method throws when it is called on an object that is not a real
  // `Crypto`.
  const plain = { getRandomValues: crypto.getRandomValues.bind(crypto) } as Crypto
  addRandomUuid(plain)
  const ids = new Set(Array.from({ length: 50 }, () => plain.randomUUID()))
  expect(ids.size).toBe(50)
  // The fixed 4 and the [89ab] come from masking two bytes: 0xe7 becomes 0x47 at index 6 and 0xa7
  // at index 8.
  for (const id of ids) expect(id).toMatch(/^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/)

  const bytes = new TextEncoder().encode('a contract')
  const digest = await digestSha256(bytes)
  // From here on the global has no `subtle`, so the second digest has to be made without it and
  // still equal the first.
  vi.stubGlobal('crypto', plain)
  expect(await digestSha256(bytes)).toBe(digest)
  vi.unstubAllGlobals()
})

test('the browser asks before a page is closed on which work runs, and no longer', async () => {
  // `dispatchEvent` returns false once a listener has prevented a cancelable event, so false means
  // that the browser would ask.
  const closes = () => window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const { promise, reject } = Promise.withResolvers<void>()
  const sending = askBeforeClosing(() => promise)
  expect(closes()).toBe(false)
  reject(new Error('Mail is down.'))
  await expect(sending).rejects.toThrow('Mail is down.')
  // The listener is gone although the work failed, and the error still reached the caller.
  expect(closes()).toBe(true)
})
