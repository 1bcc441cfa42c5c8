/*
 * Renders the scheduler against a faked API, drives it through address parameters and fired
 * events, and checks the rows, toasts and requests that result. `show` serves one list of sessions
 * and hands back the fake, whose recorded requests the assertions filter by path and method. Tests
 * in which a colleague changes a record meanwhile build their own fake and call `showScheduler`,
 * because the record read by id must then differ from what the page opened with. Such changes are
 * made by altering the served objects in place, after the page has drawn them.
 */
import { cleanup, fireEvent, render, screen, within } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { SessionScheduler } from './SessionScheduler'

// The user id equals the `created_by` that `session` fills in, so a fixture is the viewer's own
// unless a test overrides it. Vitest hoists this call above the imports, so the scheduler already
// gets the mock when it loads.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: { id: 'me' } }) }))
afterEach(cleanup)

const minutesAhead = (minutes: number) => new Date(Date.now() + minutes * 60_000).toISOString()
/**
 * `more` is spread last and can replace any default, the id included. Without an id of its own,
 * 'Tour' gets the id 'tour', which is what `?manage=tour` looks for.
 */
const session = (title: string, more: object) => ({
  id: title.toLowerCase(),
  title,
  room_id: 'lab',
  created_by: 'me',
  status: 'scheduled',
  timezone: 'UTC',
  scheduled_start: minutesAhead(5),
  duration_minutes: 30,
  ...more,
})

/**
 * The fake returns this very array on each list read, so a test that alters it later changes what
 * the next read gets.
 */
function show(sessions: object[], address = '/') {
  const api = fakeApi({ 'GET /entities/scheduled-meeting': () => sessions, '*': () => [] })
  showScheduler(address)
  return api
}

function showScheduler(address: string) {
  // The room is live and its run began two minutes ago, so a session in it can count as live
  // although its own record doesn't say so.
  const rooms = [{ id: 'lab', currentStatus: 'live', runStarts: [minutesAhead(-2)] }]
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[address]}>
        <SessionScheduler rooms={rooms} />
      </MemoryRouter>
    </WithQueries>,
  )
}

it('shows a series as live only when no other session holds its room', async () => {
  const weekly = session('Weekly', { recurringEvent: true, frequency: 'weekly' })
  const rowOf = async () => (await screen.findByText('Weekly')).closest('li') ?? document.body
  show([weekly])
  expect(within(await rowOf()).queryByText('Live')).not.toBeNull()
  // Without this the first page would stay in the document, and `findByText` would fail on finding
  // two rows named Weekly.
  cleanup()
  // The interview is live in the same lab and began a minute ago, so the room's run belongs to it
  // and not to the series.
  show([weekly, session('Interview', { currentStatus: 'live', startedAt: minutesAhead(-1) })])
  expect(within(await rowOf()).queryByText('Live')).toBeNull()
})

it('lists a session that nobody held under the past ones once its time is over', async () => {
  // 60 * 50 minutes put the first date 50 hours back. A one-off session would be past by then; a
  // series must stay among the upcoming ones.
  const weekly = { recurringEvent: true, frequency: 'weekly', scheduled_start: minutesAhead(-60 * 50) }
  // With the default 30 minutes, Missed ended a minute ago (31 - 30), while Late still has a
  // minute to run (30 - 29).
  show([
    session('Missed', { scheduled_start: minutesAhead(-31) }),
    session('Late', { scheduled_start: minutesAhead(-29) }),
    session('Weekly', weekly),
  ])
  await screen.findByText('Late')
  expect(screen.queryByText('Weekly')).not.toBeNull()
  expect(screen.queryByText('Missed')).toBeNull()
  // `fireEvent` dispatches just the event it names, so the tab is switched with the mouse press
  // that it reacts to, not with a click.
  fireEvent.mouseDown(screen.getByRole('tab', { name: /Past/ }))
  expect(await screen.findByText('Missed')).not.toBeNull()
})

it('offers the link of a planned live stream for its audience, until the stream is over', async () => {
  const stream = { session_type: 'live_stream', meeting_link: 'https://studio.example/Studio?room=lab' }
  const over = { status: 'completed', ended_at: minutesAhead(-10), scheduled_start: minutesAhead(-60) }
  show([session('Kiln', stream), session('Glazes', { ...stream, ...over })])
  const linkIn = async (title: string) =>
    within((await screen.findByText(title)).closest('li') ?? document.body).queryByRole('button', {
      name: 'Copy attendee link',
    })
  expect(await linkIn('Kiln')).not.toBeNull()
  fireEvent.mouseDown(screen.getByRole('tab', { name: /Past/ }))
  expect(await linkIn('Glazes')).toBeNull()
})

// Each row holds the minutes until the start and the number of PUT requests expected: a draft
// whose start is five minutes gone must not be sent.
it.each([
  [5, 1],
  [-5, 0],
])('publishes a draft that starts in %i minutes %i times', async (minutes, times) => {
  const id = 'a'.repeat(24)
  const draft = { id, session_type: 'webinar', status: 'draft', scheduled_start: minutesAhead(minutes) }
  const sent = show([session('Tour', draft)], `/?manage=${id}`)
  fireEvent.click(await screen.findByText('Publish'))
  const requests = () => sent.filter(({ path }) => path === `/entities/scheduled-meeting/${id}`)
  // Some request for this id has to arrive before the PUTs are counted. Otherwise the row that
  // expects none would pass before the click had any effect.
  await vi.waitFor(() => expect(requests()).not.toEqual([]))
  expect(requests().filter(({ method }) => method === 'PUT')).toHaveLength(times)
})

it.each(['meeting', 'webinar'])('says that another date does not bring back a held %s', async (type) => {
  const id = 'b'.repeat(24)
  show([session('Retro', { id, session_type: type, status: 'completed' })], `/?edit=${id}`)
  expect(await screen.findByText(/^Changing the date keeps this event ended/)).not.toBeNull()
})

it.each([
  ['scheduled', 'me', true],
  ['scheduled', 'a colleague', false],
  ['live', 'me', false],
  ['completed', 'me', false],
  ['cancelled', 'me', false],
])('offers to cancel a webinar that is %s, planned by %s: %s', async (status, created_by, isOffered) => {
  // The owner is someone else in every row, so the first two rows differ in `created_by` alone.
  const webinar = { session_type: 'webinar', status, created_by, owner_id: 'the owner' }
  show([session('Tour', webinar)], '/?manage=tour&section=settings')
  // The form must be on the page first; until then the cancel button would be missing in every
  // row.
  await screen.findByLabelText('Title')
  expect(screen.queryByText('Cancel this event') !== null).toBe(isOffered)
})

it('leaves the settings of a draft open that a colleague has deleted, and closes them when its host deletes it', async () => {
  const id = 'e'.repeat(24)
  const sessions = [session('Tour', { id, session_type: 'webinar', status: 'draft' })]
  const api = show(sessions, `/?manage=${id}&section=settings`)
  fireEvent.change(await screen.findByLabelText('Title'), { target: { value: 'Grand tour' } })
  // Empties the array that the fake serves, so the next read reports the draft as gone while the
  // open form still holds it.
  sessions.length = 0
  const countReads = () => api.filter(({ path }) => path.startsWith('/entities/scheduled-meeting')).length
  const before = countReads()
  // TanStack Query listens for this event to refetch on return to the window; it stands for the
  // host coming back to the tab.
  fireEvent(window, new Event('visibilitychange'))
  await vi.waitFor(() => expect(countReads()).toBeGreaterThan(before))
  // That nothing happens can't be waited for, so the answer gets 50 ms to reach the page before
  // the form is looked for.
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(screen.queryByDisplayValue('Grand tour')).not.toBeNull()

  // The confirmation is drawn by a host outside the scheduler, so the test has to mount it before
  // it can press Delete.
  render(<ConfirmDialogHost />)
  fireEvent.click(screen.getByText('Delete this event…'))
  fireEvent.click(await screen.findByText('Delete event'))
  fireEvent.click(await screen.findByText('Delete'))
  await vi.waitFor(() => expect(screen.queryByDisplayValue('Grand tour')).toBeNull())
})

it.each([
  ['webinar', true],
  ['meeting', false],
])('offers the mails and the page of a %s for editing: %s', async (session_type, isOffered) => {
  show([session('Tour', { session_type })], '/?manage=tour&section=registrants')
  // The navigation carries this name for a meeting too, so both rows find it the same way.
  const sections = within(await screen.findByRole('navigation', { name: 'Webinar' }))
  for (const name of ['Emails', 'Landing page']) expect(sections.queryByText(name) !== null).toBe(isOffered)
})

it.each(['meeting', 'live_stream', 'webinar'])(
  'leaves a %s on the day to which a colleague has moved it while its editor was open',
  async (session_type) => {
    const id = 'c'.repeat(24)
    const stored = session('Retro', { id, session_type, scheduled_start: '2031-05-01T10:00:00.000Z' })
    const api = fakeApi({
      [`GET /entities/scheduled-meeting/${id}`]: () => stored,
      'GET /entities/scheduled-meeting': () => [stored],
      '*': () => [],
    })
    showScheduler(`/?edit=${id}`)
    const title = await screen.findByDisplayValue('Retro')
    fireEvent.change(title, { target: { value: 'Review' } })
    // The editor was opened with 1 May, and the server now holds 2 May. The save must carry the
    // new title without putting the old day back.
    stored.scheduled_start = '2031-05-02T10:00:00.000Z'
    fireEvent.click(screen.getAllByRole('button', { name: 'Save Changes' })[0]!)
    // `waitUntil` resolves with the first truthy value, which here is the recorded PUT itself.
    const saved = await vi.waitUntil(() => api.find(({ method }) => method === 'PUT'))
    expect(saved.body).toMatchObject({ title: 'Review', scheduled_start: '2031-05-02T10:00:00.000Z' })
  },
)

it.each([
  ['Save as draft', 'scheduled', 'Session updated.'],
  ['Save as draft', 'cancelled', /^This event has ended or was cancelled/],
  ['Publish', 'cancelled', /^This event has ended or was cancelled/],
])(
  '%s: leaves a draft %s that a colleague has made so meanwhile, and says so',
  async (button, status, words) => {
    const id = 'd'.repeat(24)
    const draft = session('Tour', {
      id,
      session_type: 'webinar',
      status: 'draft',
      scheduled_start: minutesAhead(90),
    })
    // The copy keeps two versions apart: the list goes on showing a draft, while reads by id and
    // the PUT answer with the status set below.
    const stored = { ...draft }
    const api = fakeApi({
      [`GET /entities/scheduled-meeting/${id}`]: () => stored,
      [`PUT /entities/scheduled-meeting/${id}`]: () => stored,
      'GET /entities/scheduled-meeting': () => [draft],
      '*': () => [],
    })
    showScheduler(button === 'Publish' ? `/?manage=${id}` : `/?edit=${id}`)
    const press = await screen.findByRole('button', { name: button })
    // Changed only after the button was found, so the page has opened on a draft and learns of the
    // new status through the press.
    stored.status = status
    const toasts = collectToasts()
    fireEvent.click(press)
    await vi.waitFor(() => expect(toasts.titles()).toEqual([expect.stringMatching(words)]))
    // Saving as a draft must leave `status` out of the body, or it would turn the colleague's
    // scheduled or cancelled event back into a draft. If no PUT was sent, there is nothing to
    // check.
    for (const { method, body } of api)
      if (method === 'PUT' && button !== 'Publish') expect(body).not.toHaveProperty('status')
  },
)
