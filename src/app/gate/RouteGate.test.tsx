/*
 * Tests what the gate lets through, with the session, the pages and the banners replaced by short
 * texts. Each test sets `auth.state` and renders the gate in a memory router. `Visits` notes the
 * addresses passed on the way, so a redirect can be checked as well as the screen it ends on.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { announceAccountDeletionStatus } from '@/lib/session/accountDeletion'
import type { AuthSessionState } from '@/lib/session/AuthProvider'
import { RouteGate } from './RouteGate'

/**
 * Tests replace `state` as a whole; the mock reads it at each call, so a rerender picks up the new
 * session.
 */
const auth = vi.hoisted(() => ({ state: {} as Partial<AuthSessionState> }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => auth.state }))
vi.mock('@/components/session/AccountDeletionScreen', () => ({
  AccountDeletionScreen: () => 'deleting the account',
}))
vi.mock('./PageBanners', () => ({ default: () => <aside>banners</aside> }))
vi.mock('../RouteTable', () => ({ RouteTable: () => 'the page' }))
vi.mock('@/pages.config', () => ({ FramedPage: () => 'in a tab of its own' }))

const visited: string[] = []
function Visits() {
  const { pathname, search, hash } = useLocation()
  const address = pathname + search + hash
  // Skips an address equal to the last one, so mere rerenders add nothing to the list.
  if (visited.at(-1) !== address) visited.push(address)
  return null
}

/**
 * The router reads `initialEntries` on its first mount only. A rerender with the same address
 * therefore keeps the history, and the gate stays where a redirect has led it.
 */
const gateAt = (address: string) => (
  <MemoryRouter initialEntries={[address]}>
    <Visits />
    <RouteGate />
  </MemoryRouter>
)

afterEach(() => {
  cleanup()
  visited.length = 0
})

it('leads a signed-out visitor to the sign-in once, with the whole address to come back to', () => {
  auth.state = { user: null, isAuthenticated: false, isLoadingAuth: false, authError: null }
  const { rerender } = render(gateAt('/Dashboard?tab=elements#x'))
  rerender(gateAt('/Dashboard?tab=elements#x'))
  // Exactly two entries: a second redirect, with the sign-in page as the place to return to, would
  // add a third. The `?` and `#` of the old address are encoded, so they stay inside `returnTo`.
  expect(visited).toEqual(['/Dashboard?tab=elements#x', '/Login?returnTo=%2FDashboard%3Ftab%3Delements%23x'])
  expect(screen.getByText('the page')).toBeTruthy()
})

it('forgets what it heard about the account of the user before', async () => {
  const signedIn = { isAuthenticated: true, isLoadingAuth: false, authError: null }
  auth.state = { ...signedIn, user: { id: 'first' } }
  const { rerender } = render(gateAt('/Dashboard'))
  act(() => announceAccountDeletionStatus({ pending: true }))
  expect(await screen.findByText('deleting the account')).toBeTruthy()

  // The gate stays mounted and just the user's id changes, so the notice is still in its state and
  // has to be ignored.
  auth.state = { ...signedIn, user: { id: 'second' } }
  rerender(gateAt('/Dashboard'))
  expect(await screen.findByText('the page')).toBeTruthy()
})

// Doubled slashes and an encoded letter, as in `/%44ashboard`, must not lead past the rule for the
// plain spelling.
it.each([
  ['/my-room', 'in a tab of its own'],
  ['/viewer?room=my-room', 'in a tab of its own'],
  ['/waitingroom', 'in a tab of its own'],
  ['/dashboard?tab=team', 'in a tab of its own'],
  ['/', 'in a tab of its own'],
  ['/invite/abc', 'in a tab of its own'],
  ['/oauth/authorize', 'in a tab of its own'],
  ['/contracts/sign/abc', 'in a tab of its own'],
  ['/dashboard//', 'in a tab of its own'],
  ['/%44ashboard', 'in a tab of its own'],
  ['//dashboard', 'in a tab of its own'],
  ['/handoff/claim/abc', 'in a tab of its own'],
  ['/register', 'the page'],
  ['/shared/clip/abc', 'the page'],
])('%s, put on a stage, shows no button of this user that something could lie over', async (path, shown) => {
  const user = { id: 'first' }
  // An ended session would bring up a screen with a button, so these cases show that the frame is
  // checked before the session.
  const authError = path.includes('dashboard') ? { type: 'session_ended' } : null
  auth.state = { user, isAuthenticated: false, isLoadingAuth: false, authError } as Partial<AuthSessionState>
  // Inside a frame, `window.parent` is not the window itself; this imitates that.
  vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  const { container } = render(gateAt(path))
  // Waits for the lazy parts. The exact text below then also proves that no banners came with the
  // public pages.
  await act(() => vi.dynamicImportSettled())
  expect(container.textContent).toBe(shown)
  vi.restoreAllMocks()
})
