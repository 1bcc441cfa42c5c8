import { act, cleanup, render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { announceAccountDeletionStatus } from '@/lib/session/accountDeletion'
import type { AuthSessionState } from '@/lib/session/AuthProvider'
import { RouteGate } from './RouteGate'

const auth = vi.hoisted(() => ({ state: {} as Partial<AuthSessionState> }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => auth.state }))
vi.mock('@/components/session/AccountDeletionScreen', () => ({
  AccountDeletionScreen: () => 'deleting the account',
}))
vi.mock('./PageBanners', () => ({ default: () => <aside>banners</aside> }))
vi.mock('../RouteTable', () => ({ RouteTable: () => 'the page' }))

const visited: string[] = []
function Visits() {
  const { pathname, search, hash } = useLocation()
  const address = pathname + search + hash
  if (visited.at(-1) !== address) visited.push(address)
  return null
}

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
  expect(visited).toEqual(['/Dashboard?tab=elements#x', '/Login?returnTo=%2FDashboard%3Ftab%3Delements%23x'])
  expect(screen.getByText('the page')).toBeTruthy()
})

it('forgets what it heard about the account of the user before', async () => {
  const signedIn = { isAuthenticated: true, isLoadingAuth: false, authError: null }
  auth.state = { ...signedIn, user: { id: 'first' } }
  const { rerender } = render(gateAt('/Dashboard'))
  act(() => announceAccountDeletionStatus({ pending: true }))
  expect(await screen.findByText('deleting the account')).toBeTruthy()

  auth.state = { ...signedIn, user: { id: 'second' } }
  rerender(gateAt('/Dashboard'))
  expect(await screen.findByText('the page')).toBeTruthy()
})

it('shows no button of this user on a stage, where something could lie over it', async () => {
  const user = { id: 'first' }
  auth.state = { user, isAuthenticated: false, isLoadingAuth: false, authError: { type: 'session_ended' } }
  vi.spyOn(window, 'parent', 'get').mockReturnValue({} as Window)
  const { container } = render(gateAt('/Dashboard'))
  await act(() => vi.dynamicImportSettled())
  expect(container.textContent).toBe('the page')
  vi.restoreAllMocks()
})
