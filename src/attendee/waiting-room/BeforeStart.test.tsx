/*
 * Checks what the page before the start offers: the Studio to a host, and the next event with its
 * registration to a guest whose link names only a room. The webinar lookup is mocked to find
 * nothing, so the page works from its props.
 */
import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import BeforeStart from './BeforeStart'
import { readEventBrand } from './usePublicWebinar'

// Only the lookup is replaced. The rest of the module stays real, because page() calls its
// readEventBrand.
vi.mock('./usePublicWebinar', async (importActual) => ({
  ...(await importActual<object>()),
  usePublicWebinar: () => ({ webinar: null }),
}))
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'hana' } }) }))
afterEach(cleanup)

const page = (role: string, nextShow = {}) => (
  <BeforeStart
    brand={readEventBrand(null)}
    title="Pension day"
    meeting={{ id: 'm1', role, nextShow }}
    webinar={null}
    address={{ webinarId: 'w1' }}
  />
)

it('leads a host who has registered, too, into the Studio: she would wait for herself with her audience', async () => {
  const assign = vi.fn()
  // With location stubbed, the click is recorded instead of leaving the page.
  vi.stubGlobal('location', { origin: 'http://localhost', assign })
  const { rerender } = render(page('host'))
  await userEvent.click(screen.getByRole('button', { name: 'Join with your account' }))
  expect(assign).toHaveBeenCalledWith('/Studio?roomId=m1&eventName=Pension+day&webinarId=w1')
  vi.unstubAllGlobals()
  rerender(page('guest'))
  // Here queryByRole gives null where getByRole would throw, so it can show that a guest gets no
  // button.
  expect(screen.queryByRole('button')).toBeNull()
})

it('tells people whose link names only a room which event comes next, and lets them register', () => {
  // Noon UTC stays on January 5 in time zones up to eleven hours from UTC, so the date below does
  // not depend on the machine.
  render(page('guest', { scheduled_start: '2099-01-05T12:00:00Z', title: 'Autumn show', registerFor: 'w2' }))
  screen.getByText('Autumn show')
  screen.getByText(/January 5/)
  expect(screen.getByRole('link', { name: 'Register' }).getAttribute('href')).toBe('/Register?webinar_id=w2')
})
