/*
 * Opens the route table at an address and checks which page answers and what the address has
 * become after any redirect. Session, branding, layout and page registry are mocked, so a page is
 * no more than a heading with its own name. The mocks read one shared object, `page`, which the
 * tests change and which is reset before each of them. The last test builds a router of its own,
 * because it has to navigate from outside the components.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import { createMemoryRouter, MemoryRouter, RouterProvider, useLocation } from 'react-router'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { RouteTable } from './RouteTable'

/**
 * Hoisted, because `vi.mock` calls are lifted above the imports and their factories need this
 * object to exist by then.
 */
const page = vi.hoisted(() => ({ isAuthenticated: false, branding: null as { accountId?: string } | null }))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => page }))
vi.mock('@/lib/branding/WhiteLabelBrandingProvider', () => ({ useWhiteLabelBranding: () => page.branding }))
vi.mock('@/components/chrome/PageLayout', () => ({
  PageLayout: ({ currentPageName, children }: { currentPageName: string; children: React.ReactNode }) => (
    <div data-testid="layout" data-name={currentPageName}>
      {children}
    </div>
  ),
}))
// The page keys are the real ones, so a key that is added there gets its heading here too. The
// proxy answers to whatever name the route table asks of `OTHER_PAGES`.
vi.mock('@/pages.config', async () => {
  const { PAGE_KEYS, MAIN_PAGE } = await import('@protocol/addressBook')
  const named = (name: string) => () => <h1>{name}</h1>
  return {
    PAGES: Object.fromEntries(PAGE_KEYS.map((key) => [key, named(key)])),
    PAGE_REGISTRY: { mainPage: MAIN_PAGE },
    OTHER_PAGES: new Proxy({}, { get: (_, name) => named(String(name)) }),
    NotFoundPage: named('not found'),
    DEV_PAGES: [],
  }
})

const Address = () => {
  const { pathname, search } = useLocation()
  return <output>{pathname + search}</output>
}

/**
 * Reads right after the render, when redirects have already settled. `getByRole` throws if it
 * finds two headings, so a test that opens a second address must call `cleanup` first. An `output`
 * element has the role `status`.
 */
function open(address: string): { shown: string; address: string } {
  render(
    <MemoryRouter initialEntries={[address]}>
      <RouteTable />
      <Address />
    </MemoryRouter>,
  )
  return {
    shown: screen.getByRole('heading').textContent,
    address: screen.getByRole('status').textContent,
  }
}

// Changes the object in place: the mocks hold a reference to it, and a new object would not reach
// them.
beforeEach(() => Object.assign(page, { isAuthenticated: false, branding: null }))
afterEach(cleanup)

// Paths match in any case, so `/landing` finds `/Landing`. `/my-room/extra` has two segments and
// therefore can't be a room.
it.each([
  ['/', 'Dashboard', '/Dashboard'],
  ['/landing', 'Dashboard', '/Dashboard'],
  ['/admin/recordings/5?t=9', 'AdminRecording', '/Dashboard/recordings/5?t=9'],
  ['/recording-preview/abc', 'Replay', '/recording/abc'],
  ['/viewer', 'Viewer', '/viewer'],
  ['/agency', 'Agency', '/agency'],
  ['/text-updates', 'TextUpdatesSignup', '/text-updates'],
  ['/r/friend/whitelabel', 'WhitelabelReferralRedirect', '/r/friend/whitelabel'],
  ['/shared/clip/abc', 'SharedClip', '/shared/clip/abc'],
  ['/my-room', 'Studio', '/my-room'],
  ['/oauth', 'not found', '/oauth'],
  ['/__kit', 'not found', '/__kit'],
  ['/my-room/extra', 'not found', '/my-room/extra'],
])('%s shows %s at %s', (path, shown, address) => {
  expect(open(path)).toEqual({ shown, address })
})

it('shows an agency’s offers at the root of its own site, to visitors only', () => {
  page.branding = { accountId: 'a1' }
  expect(open('/').shown).toBe('AgencySalesPage')
  cleanup()
  page.isAuthenticated = true
  expect(open('/').shown).toBe('Dashboard')
})

it('opens pages at their top, and leaves the place to the browser when people go back', async () => {
  const scrollTo = vi.spyOn(window, 'scrollTo').mockImplementation(() => {})
  const router = createMemoryRouter([{ path: '*', element: <RouteTable /> }], {
    initialEntries: ['/UserEvents'],
  })
  render(<RouterProvider router={router} />)
  const scrollsFor = async (go: () => Promise<void>) => {
    scrollTo.mockClear()
    await act(go)
    return scrollTo.mock.calls.length
  }
  // Counted in turn: a new pathname scrolls once, a change of the query alone does not, and going
  // back two entries does not either, although the pathname changes.
  expect(await scrollsFor(() => router.navigate('/NewEvent?edit=e'))).toBe(1)
  expect(await scrollsFor(() => router.navigate('/NewEvent?edit=f'))).toBe(0)
  expect(await scrollsFor(() => router.navigate(-2))).toBe(0)
  expect(screen.getByRole('heading').textContent).toBe('UserEvents')
  scrollTo.mockRestore()
})
