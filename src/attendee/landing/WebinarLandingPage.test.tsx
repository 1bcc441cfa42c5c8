/*
 * Renders the landing page against a faked API and checks its two error cards and the target of
 * its live banner.
 */
import { render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { expect, it, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import WebinarLandingPage from './WebinarLandingPage'

it.each([
  [500, 'We could not load this event yet'],
  [404, 'Webinar Not Found'],
])('a webinar whose page answers %d: "%s"', async (status, title) => {
  fakeApi({ '*': () => refusal(status) })
  // The faked clock keeps moving along with real time, in steps of 500 ms, so the query's timers
  // can still fire while `findByRole` waits.
  vi.useFakeTimers({ shouldAdvanceTime: true, advanceTimeDelta: 500 })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/WebinarLanding?webinar_id=w1']}>
        <WebinarLandingPage />
      </MemoryRouter>
    </WithQueries>,
  )
  expect(await screen.findByRole('heading', { name: title })).toBeTruthy()
  vi.useRealTimers()
})

it('"Join Now" leads to the form, because the plain link lets nobody into a webinar with registration', async () => {
  fakeApi({ '*': () => ({ id: 'w1', title: 'Tea', is_live: true, require_registration: true }) })
  render(
    <WithQueries>
      <MemoryRouter initialEntries={['/WebinarLanding?webinar_id=w1']}>
        <WebinarLandingPage />
      </MemoryRouter>
    </WithQueries>,
  )
  const address = (await screen.findByRole('link', { name: 'Join Now →' })).getAttribute('href')
  // The address is a fragment, which also works as a CSS selector, so this proves that its target
  // is on the page. A missing address fails too, since an empty selector throws.
  expect(document.querySelector(address ?? '')).not.toBeNull()
})
