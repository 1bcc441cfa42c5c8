/*
 * Covers the debug switch, what the bridge records and sends, and the blanking of secrets. The
 * bridge is kept at module level, so `opensWith` loads a fresh module for each page visit it
 * plays, and the hook after each test undoes fake timers, spies and stubbed globals.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { isRealtimeDebugEnabled } from './isRealtimeDebugEnabled'
import { serializeDebugValue } from './serializeDebugValue'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

async function opensWith(query: string, endpoint?: string) {
  // The fake clock must be in place before the bridge is set up, because its flush interval starts
  // during that call.
  vi.useFakeTimers()
  vi.resetModules()
  history.replaceState(null, '', `/demo${query}`)
  return (await import('./RealtimeDebugBridge')).initRealtimeDebugBridge({ endpoint })
}

it('stays switched on for later visits, until it is switched off', () => {
  // Storage carries over between the visits: the third has no query and still answers true, and
  // the fifth answers false because `?debug=0` removed the switch.
  const answers = ['', '?debug=1', '', '?debug=0', ''].map((query) => {
    history.replaceState(null, '', `/demo${query}`)
    return isRealtimeDebugEnabled()
  })
  expect(answers).toEqual([false, true, true, false, false])
})

it('records nothing without a collector', async () => {
  const before = { ...console }
  expect(await opensWith('?debug=1')).toBeNull()
  expect({ ...console }).toEqual(before)
})

it('sends what the console printed, once and without credentials', async () => {
  const sent: RequestInit[] = []
  vi.stubGlobal('fetch', async (_address: string, request: RequestInit) => sent.push(request))
  // The spy goes in before the bridge, which binds whatever `console.warn` is at set-up.
  const print = vi.spyOn(console, 'warn').mockImplementation(() => {})
  await opensWith('?debug=1&token=hush', 'https://logs.example.com')
  // oxlint-disable-next-line no-console -- the console is what is recorded
  console.warn('Join failed', { uid: 7, token: 'hush' })
  // Ten seconds span three flush periods; the first sends the entries and the others find none,
  // hence exactly one request.
  vi.advanceTimersByTime(10_000)
  expect(print).toHaveBeenCalledWith('Join failed', { uid: 7, token: 'hush' })
  expect(sent).toMatchObject([{ credentials: 'omit', body: expect.not.stringContaining('hush') }])
  expect(JSON.parse(sent[0]?.body as string).entries.at(-1)).toMatchObject({
    message: 'Join failed',
    data: ['Join failed', { uid: 7 }],
  })
})

it.each([
  { headers: { Authorization: 'hush' } },
  { admissionGrant: { id: 'hush' } },
  'GET /join?room=demo&registrationToken=hush failed',
  'Authorization: Bearer hush',
  '{"rtcToken":"hush and more hush"}',
  new Error('Refused grant=hush'),
  [`eyJ${'a'.repeat(40)}.hush.hush`],
])('blanks the secret in %o', (value) => {
  expect(JSON.stringify(serializeDebugValue(value))).not.toContain('hush')
})
