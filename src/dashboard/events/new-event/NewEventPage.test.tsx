/*
 * Runs the whole edit page against a fake API to check two things: the hint that a new date will
 * not reopen an ended event, and that saving leaves fields alone which the host did not touch. The
 * page is opened through its address with "edit", so loading the stored event is covered too.
 */
import { useQueryClient } from '@tanstack/react-query'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import NewEventPage from './NewEventPage'

// The user has no admin role, since an admin would be redirected and see no form.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' } }) }))
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

const [EVENT, SESSION] = ['e'.repeat(24), 'a'.repeat(24)]

it.each([
  ['completed', true],
  ['scheduled', false],
])('says that another date does not reopen a %s event: %s', async (status, isTold) => {
  fakeApi({
    'GET /entities/event': () => [{ id: EVENT, name: 'Tour', linked_meeting_id: SESSION }],
    [`GET /entities/scheduled-meeting/${SESSION}`]: () => ({ id: SESSION, session_type: 'webinar', status }),
    '*': () => ({}),
  })
  render(
    <MemoryRouter initialEntries={[`/NewEvent?edit=${EVENT}`]}>
      <WithQueries>
        <NewEventPage />
      </WithQueries>
    </MemoryRouter>,
  )
  await screen.findByDisplayValue('Tour')
  // queryByText gives null when the hint is absent, so one comparison serves both rows.
  expect(screen.queryByText(/Changing the date keeps this event ended/) !== null).toBe(isTold)
})

it('keeps what a colleague has changed, also when all queries were read again meanwhile', async () => {
  let description = 'Old'
  // Built anew for each request, so changing the description below changes what the API answers
  // from then on.
  const event = () => ({
    id: EVENT,
    name: 'Tour',
    description,
    date_time_start: new Date(Date.now() + 86_400_000).toISOString(),
  })
  const sent = fakeApi({
    'GET /entities/event': () => [event()],
    [`GET /entities/event/${EVENT}`]: event,
    '*': () => ({}),
  })
  let readAllAgain = async () => {}
  // Sits inside WithQueries to reach the same cache as the page.
  function Page() {
    const cache = useQueryClient()
    readAllAgain = () => cache.invalidateQueries()
    return <NewEventPage />
  }
  render(
    <MemoryRouter initialEntries={[`/NewEvent?edit=${EVENT}`]}>
      <Page />
    </MemoryRouter>,
    { wrapper: WithQueries },
  )
  const title = await screen.findByDisplayValue('Tour')
  // The form has already loaded "Old" by now.
  description = 'From a colleague'
  await act(async () => {
    await readAllAgain()
    await wait(10)
  })
  fireEvent.change(title, { target: { value: 'Grand tour' } })
  fireEvent.submit(title)
  await vi.waitFor(() => expect(sent.find(({ method }) => method === 'PUT')).toBeDefined())
  // If the form compared itself with the newer answer, its untouched "Old" would look like an edit
  // and overwrite the colleague's text.
  expect(sent.find(({ method }) => method === 'PUT')?.body).toMatchObject({
    name: 'Grand tour',
    description: 'From a colleague',
  })
})
