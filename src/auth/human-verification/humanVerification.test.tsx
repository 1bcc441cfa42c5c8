/*
 * Tests the human check from the door's side: a small form uses the real hook and widget, while
 * the platform's API and the outside service are faked. `openDoor` sets the answers, renders the
 * form and returns `send` and `tokens`; a test then plays the service by calling the callbacks in
 * the options of the latest rendering. `tokens` shows which token went with each request to the
 * door. `renderings` and `door` are shared by the whole module, and `renderings` starts empty for
 * each test.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { useEffect } from 'react'
import { afterEach, beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { loadSanitizer } from '@/lib/safety/trustedTypes'
import { fakeApi, refusal, type SentRequest } from '@/lib/testing/fakeApi'
import { loadHumanVerificationConfig } from './humanVerificationConfig'
import { HumanVerificationWidget } from './HumanVerificationWidget'
import { useHumanVerification, type HumanVerification } from './useHumanVerification'
import type { CheckOptions } from './verificationService'

/** The outside service's page object; the test plays the service through the options of the latest rendering. */
let renderings: CheckOptions[] = []
const latest = () => renderings.at(-1)!
const door: { check: HumanVerification | null } = { check: null }

// The service's script waits for the sanitizer, which may take longer than these tests.
beforeAll(loadSanitizer)
// The service module keeps the first service object that it finds, so `render` has to write to the
// shared variable and not to a list of its own. `push` returns the new length, which makes the
// first widget id '1'.
beforeEach(() => {
  renderings = []
  vi.stubGlobal('turnstile', {
    render: (_: HTMLElement, options: CheckOptions) => String(renderings.push(options)),
    remove: () => {},
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

function Door() {
  const check = useHumanVerification('login')
  // Without a dependency list this runs after each render, so `door.check` is the hook's latest
  // result.
  useEffect(() => {
    door.check = check
  })
  return (
    <form>
      <HumanVerificationWidget turnstile={check} />
      <button type="submit">Send</button>
    </form>
  )
}

async function openDoor(answerDoor: (request: SentRequest) => object, siteKey: string | null = 'key') {
  const sent = fakeApi({
    'GET /auth/turnstile': () => ({ success: true, siteKey }),
    'POST /door': answerDoor,
  })
  // The site key is cached for the whole page; without `fresh` a test could get the key of the one
  // before.
  await loadHumanVerificationConfig({ fresh: true })
  render(<Door />)
  // Lets pending promises settle, so that the check can render before a test goes on.
  await act(async () => {})
  const tokens = () =>
    sent.filter(({ path }) => path === '/door').map(({ headers }) => headers.get('X-Turnstile-Token'))
  const send = (init: RequestInit = {}) => door.check!.fetch('/api/door', { method: 'POST', ...init })
  return { tokens, send }
}
const solve = (token: string) => act(async () => latest().callback(token))

it('stays out of the way where verification is off', async () => {
  const { tokens, send } = await openDoor(() => ({}), null)
  await act(() => send())
  expect(tokens()).toEqual([null])
  expect(renderings).toEqual([])
})

it('spends one token on one request', async () => {
  const { tokens, send } = await openDoor(() => ({}))
  await solve('first')
  await act(() => send())
  // Left unawaited on purpose: the first token is spent, so this request waits until the check
  // gives another.
  const second = send()
  await act(async () => {})
  expect(tokens()).toEqual(['first'])
  await solve('second')
  await act(() => second)
  expect(tokens()).toEqual(['first', 'second'])
})

it('tries once more with a fresh token, then points at Retry instead of asking for ever', async () => {
  const { tokens, send } = await openDoor(() => refusal(403, { code: 'turnstile_expired' }))
  await solve('stale')
  // The catch is attached at once, so the later rejection becomes a value to compare and doesn't
  // count as unhandled.
  const result = send().catch((error: unknown) => error)
  await act(async () => {})
  // The door refuses this token too, and after two attempts the request fails.
  await solve('fresh')
  expect(await act(() => result)).toMatchObject({ turnstile: true })
  expect(tokens()).toEqual(['stale', 'fresh'])
  expect(screen.getByRole('alert').textContent).toContain("didn't load")
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Retry' }))
  await act(async () => screen.getByRole('button', { name: 'Retry' }).click())
  expect(screen.queryByRole('alert')).toBeNull()
  // Nothing had the focus before the nudge and the door names no target, so it lands on the submit
  // button.
  expect(document.activeElement).toBe(screen.getByRole('button', { name: 'Send' }))
})

it('leaves other refusals to the door', async () => {
  const { send } = await openDoor(() => refusal(403, { code: 'SIGN_UP_CLOSED' }))
  await solve('token')
  // The status is 403 here as well, but the code isn't the check's: the response comes back with
  // its body still unread.
  const response = await act(() => send())
  expect(await response.json()).toEqual({ code: 'SIGN_UP_CLOSED' })
})

it('says when the platform cannot reach the service', async () => {
  const { send } = await openDoor(() => refusal(503, { code: 'turnstile_unavailable' }))
  await solve('token')
  await act(() => send().catch(() => {}))
  expect(screen.getByRole('alert').textContent).toContain('could not confirm')
})

it('waits for somebody who is being asked, but not for a service that keeps silent', async () => {
  const { send } = await openDoor(() => ({}))
  // Faked after `openDoor`, so its set-up runs on real timers and the wait of `send` on fake ones.
  vi.useFakeTimers()
  const result = send().catch((error: unknown) => error)
  await act(async () => latest()['before-interactive-callback']())
  // A minute passes while somebody is being asked, and the request still waits. Once the asking is
  // over, 20 seconds of silence are enough to fail it.
  await act(() => vi.advanceTimersByTimeAsync(60_000))
  expect(screen.getByText(/tap the box/)).toBeTruthy()
  await act(async () => latest()['after-interactive-callback']())
  await act(() => vi.advanceTimersByTimeAsync(20_000))
  expect(await result).toMatchObject({ turnstile: true })
})

it('lets one request go without disturbing the next in line', async () => {
  const { tokens, send } = await openDoor(() => ({}))
  const life = new AbortController()
  const first = send({ signal: life.signal }).catch((error: unknown) => error)
  const second = send()
  // The first request rejects with the abort's own reason and takes no token, so the next token
  // goes to the second.
  await act(async () => life.abort('left'))
  expect(await first).toBe('left')
  await solve('token')
  await act(() => second)
  expect(tokens()).toEqual(['token'])
})

it('solves the check in the desktop shell’s own window', async () => {
  // The token is there from the start, so this test needs no `solve`; the shell's promise takes
  // the place of the service's callback.
  const solveInShell = vi.fn(() => ({ token: Promise.resolve('from the shell'), cancel: () => {} }))
  vi.stubGlobal('halvoDesktop', { securityCheck: { solve: solveInShell } })
  const { tokens, send } = await openDoor(() => ({}))
  await act(() => send())
  expect(tokens()).toEqual(['from the shell'])
  expect(solveInShell).toHaveBeenCalledWith(
    { siteKey: 'key', action: 'login', theme: 'light' },
    expect.any(Function),
  )
})
