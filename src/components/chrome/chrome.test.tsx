/*
 * Tests the frame and the Back bar around pages, the text of the not-found page, and the
 * recognition of browsers that behave like Safari. The layout is rendered in a memory router with
 * the phone app check mocked, so each case can choose its runtime before it renders.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter, useLocation } from 'react-router'
import { afterEach, describe, expect, it, vi } from 'vitest'
import { isSafariLike } from '@/lib/platform/isSafariLike'
import { PageLayout } from './PageLayout'
import { PageNotFound } from './PageNotFound'

const phone = vi.hoisted(() => ({ isApp: false }))
vi.mock('./isPhoneAppRuntime', () => ({ isPhoneAppRuntime: () => phone.isApp }))

afterEach(() => {
  cleanup()
  phone.isApp = false
  // The window's history state outlives the rendered tree, so an idx written by one test would
  // reach the next.
  window.history.replaceState(null, '')
})

describe('PageLayout', () => {
  const Address = () => <p data-testid="address">{useLocation().pathname}</p>
  // A memory router starts at its last entry, so the page opens on /Replay with /Home one step
  // behind it.
  const open = (page: string) =>
    render(
      <MemoryRouter initialEntries={['/Home', '/Replay']}>
        <PageLayout currentPageName={page}>
          <Address />
        </PageLayout>
      </MemoryRouter>,
    )
  const address = () => screen.getByTestId('address').textContent

  // Replay gets its frame and bar only in the phone app, Members has a frame without a bar in the
  // browser, and Studio has neither even in the app.
  it.each([
    { page: 'Studio', isApp: true, isFramed: false, hasBar: false },
    { page: 'Replay', isApp: false, isFramed: false, hasBar: false },
    { page: 'WebinarLanding', isApp: false, isFramed: false, hasBar: false },
    { page: 'Checkout', isApp: false, isFramed: false, hasBar: false },
    { page: 'Replay', isApp: true, isFramed: true, hasBar: true },
    { page: 'Members', isApp: false, isFramed: true, hasBar: false },
  ])('$page, phone app $isApp', ({ page, isApp, isFramed, hasBar }) => {
    phone.isApp = isApp
    const { container } = open(page)
    const frame = container.querySelector<HTMLElement>('.native-safe-page')
    expect(frame !== null).toBe(isFramed)
    // The height variable and the bar must come together: 3rem is set just where the Back
    // navigation is rendered.
    expect(frame?.style.getPropertyValue('--hv-native-app-bar') ?? '').toBe(hasBar ? '3rem' : '')
    expect(screen.queryByRole('navigation', { name: 'Back' }) !== null).toBe(hasBar)
  })

  it('goes back one page, or to the dashboard when the page was opened directly', () => {
    phone.isApp = true
    open('Replay')
    // A memory router doesn't touch window.history, so the test writes the idx that React Router's
    // browser history keeps there; 1 means that a page lies behind this one.
    window.history.replaceState({ idx: 1 }, '')
    fireEvent.click(screen.getByRole('button', { name: 'Back' }))
    expect(address()).toBe('/Home')

    // Now neither source speaks of an earlier page: canGoBack is false and the state holds no idx,
    // so the click leads to the dashboard.
    vi.stubGlobal('navigation', { canGoBack: false })
    window.history.replaceState(null, '')
    fireEvent.click(screen.getByRole('button', { name: 'Back' }))
    expect(address()).toBe('/Dashboard')
  })
})

it('PageNotFound names the address', () => {
  render(
    <MemoryRouter initialEntries={['/old/page']}>
      <PageNotFound />
    </MemoryRouter>,
  )
  // The path is shown without its first slash: /old/page becomes old/page.
  expect(screen.getByText('The page "old/page" could not be found in this application.')).toBeTruthy()
})

describe('isSafariLike', () => {
  const webKit = 'AppleWebKit/605.1.15 (KHTML, like Gecko)'
  // The word Safari in a user agent decides nothing, as Chrome on a Mac carries it too. The iPad
  // and Mac rows differ only in their touch points and both expect true, and another browser on an
  // iPhone counts as well.
  it.each([
    [
      'iPhone with another browser',
      `(iPhone; CPU iPhone OS 18_0) ${webKit} CriOS/130 Safari/604.1`,
      'iPhone',
      5,
      true,
    ],
    ['iPad as a Mac', `(Macintosh) ${webKit} Version/18.0 Safari/605.1.15`, 'MacIntel', 5, true],
    ['Safari on a Mac', `(Macintosh) ${webKit} Version/18.0 Safari/605.1.15`, 'MacIntel', 0, true],
    ['Chrome on a Mac', `(Macintosh) ${webKit} Chrome/130.0 Safari/537.36`, 'MacIntel', 0, false],
    ['Firefox', '(X11; Linux x86_64; rv:130.0) Gecko/20100101 Firefox/130.0', 'Linux', 0, false],
  ])('%s', (_name, userAgent, platform, maxTouchPoints, expected) => {
    expect(isSafariLike({ userAgent, platform, maxTouchPoints })).toBe(expected)
  })
})
