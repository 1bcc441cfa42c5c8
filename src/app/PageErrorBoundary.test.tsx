/*
 * Renders the boundary around pages that throw or whose scripts fail to load, then checks what the
 * person sees, what reaches the crash reporter and when the page reloads. The reload functions are
 * mostly mocked, because a real reload would end the test. One test lets a reload begin with a
 * location that goes nowhere.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { Suspense } from 'react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { importSpare, LOAD_FAILURE_EVENT } from '@/lib/lazy/loadFailure'
import * as reloadPage from '@/lib/lazy/reloadPage'
import { logger } from '@/lib/logging/logger'
import { PageErrorBoundary } from './PageErrorBoundary'
import { installStaleBuildGuard } from './stale-build/staleBuildGuard'

const SNAG = 'This page hit a snag and could not load.'
const captureException = vi.fn()

// React also writes caught errors to the console, which would clutter the output. The reporter on
// `window` is where the reports are counted.
beforeEach(() => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  vi.spyOn(logger, 'error').mockImplementation(() => {})
  window.halvoCrashReporter = { captureException }
})
afterEach(() => {
  cleanup()
  captureException.mockClear()
  delete window.halvoCrashReporter
})

const Broken = ({ isBroken }: { isBroken: boolean }) => {
  if (isBroken) throw new Error('broken')
  return 'all well'
}

const pageAt = (address: string, isBroken: boolean) => (
  <PageErrorBoundary resetKey={address}>
    <Broken isBroken={isBroken} />
  </PageErrorBoundary>
)

// Retry throws the same error again at `/a`, so the count stays at one. The same error at `/b` is
// a new failure and makes two.
it('gives the next address a fresh try, and reports the same failure at one address once', async () => {
  const { rerender } = render(pageAt('/a', true))
  expect(screen.getByText(SNAG)).toBeTruthy()
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }))
  expect(captureException).toHaveBeenCalledTimes(1)
  rerender(pageAt('/b', true))
  expect(captureException).toHaveBeenCalledTimes(2)
  rerender(pageAt('/c', false))
  expect(screen.getByText('all well')).toBeTruthy()
})

// The first import fails and the second succeeds, so the page can only appear if Retry leads to
// another import instead of reusing the failed one.
it('asks for a page’s script again when the person retries', async () => {
  const importPage = vi
    .fn<() => Promise<{ default: () => string }>>()
    .mockRejectedValueOnce(new Error('offline'))
    .mockResolvedValue({ default: () => 'here it is' })
  const Page = lazyPage(importPage)
  await act(async () =>
    render(
      <PageErrorBoundary resetKey="/a">
        <Suspense>
          <Page />
        </Suspense>
      </PageErrorBoundary>,
    ),
  )
  expect(screen.getByText(SNAG)).toBeTruthy()
  await userEvent.click(screen.getByRole('button', { name: 'Retry' }))
  expect(await screen.findByText('here it is')).toBeTruthy()
  expect(importPage).toHaveBeenCalledTimes(2)
})

it('loads a page anew whose script arrived cut off, also while other scripts are on their way', async () => {
  const reload = vi.spyOn(reloadPage, 'reloadWithCacheBust').mockImplementation(() => {})
  vi.spyOn(reloadPage, 'waitForServer').mockResolvedValue(true)
  installStaleBuildGuard()
  const Page = lazyPage(
    async () => {
      const payload = new SyntaxError('Unexpected end of script')
      // As the module loader does, which knows no pages.
      window.dispatchEvent(Object.assign(new Event(LOAD_FAILURE_EVENT, { cancelable: true }), { payload }))
      throw payload
    },
    { pageEntry: true },
  )
  const showPage = () =>
    act(async () =>
      render(
        <PageErrorBoundary resetKey="/a">
          <Suspense>
            <Page />
          </Suspense>
        </PageErrorBoundary>,
      ),
    )
  // The page is rendered from within importSpare, so that its failure has to be told apart from
  // that of a script loaded ahead.
  await importSpare(showPage)
  expect(reload).toHaveBeenCalledTimes(1)
})

it('offers ways on to somebody who has called off the reload to keep their work', () => {
  vi.useFakeTimers()
  // This `replace` does nothing, so the reload counts as begun while the page stays where it is.
  reloadPage.reloadWithCacheBust({
    location: { href: 'https://app.example.com/', replace: () => {} },
  } as never)
  render(pageAt('/a', true))
  expect(screen.getByText('Updating Halvo Studio')).toBeTruthy()
  act(() => {
    // By now the reload no longer counts as under way. The updating screen hears of it and lets
    // the boundary render again, which brings up the failure screen.
    vi.advanceTimersByTime(10_000)
  })
  expect(screen.getByText(SNAG)).toBeTruthy()
  vi.useRealTimers()
})

it('comes back with the connection, without which the page could not be loaded', async () => {
  const reload = vi.spyOn(reloadPage, 'reloadWithCacheBust').mockImplementation(() => {})
  vi.spyOn(reloadPage, 'waitForServer').mockResolvedValue(true)
  // Must be set before the render, because the failure screen looks at the connection only once,
  // when it appears.
  const onLine = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  const { unmount } = render(pageAt('/a', true))
  window.dispatchEvent(new Event('online'))
  await vi.waitFor(() => expect(reload).toHaveBeenCalledTimes(1))
  unmount()
  // With the screen gone, its listener must be gone too, so the count stays at one.
  window.dispatchEvent(new Event('online'))
  await Promise.resolve()
  expect(reload).toHaveBeenCalledTimes(1)
  onLine.mockRestore()
})
