/*
 * Tests the home page of the dashboard at two levels. The list helpers are called directly with
 * sessions and rooms, while the page itself is rendered inside a query cache and a router. There
 * the data comes either from the fake API or ready-made through viewData, the form used for
 * looking at another person's home. Most sessions are placed relative to one moment taken at the
 * start, so the results don't depend on the day of the run.
 */
import { QueryClient, QueryClientProvider } from '@tanstack/react-query'
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { fakeApi, refusal } from '@/lib/testing/fakeApi'
import { DashboardHome, type DashboardHomeProps } from './DashboardHome'
import { checklistOf, countToday, liveEntries, nextUpLabel, upNextSessions } from './homeLists'

// No user comes from the provider; the page gets its user through the currentUser prop.
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
afterEach(cleanup)

const now = new Date()
/**
 * Lasts thirty minutes, takes place in the room "lab" and belongs to the user that show passes in.
 * A negative number gives a start in the past: -10 is still running by the clock, -40 ended ten
 * minutes ago.
 */
const session = (id: string, minutesAhead: number, status = 'scheduled') => ({
  id,
  status,
  title: id,
  room_id: 'lab',
  created_by: 'me',
  scheduled_start: new Date(+now + minutesAhead * 60_000).toISOString(),
  scheduled_end: new Date(+now + (minutesAhead + 30) * 60_000).toISOString(),
})

/**
 * Without retries a refused request counts as failed at once, so the tests don't have to wait
 * through the repeated attempts.
 */
const newCache = () => new QueryClient({ defaultOptions: { queries: { retry: false } } })

/**
 * Returns the cache, so that a test can wait until nothing is being fetched, or render the page
 * again with what was loaded before.
 */
function show(props: Partial<DashboardHomeProps>, cache = newCache()) {
  render(
    <QueryClientProvider client={cache}>
      <MemoryRouter>
        <DashboardHome currentUser={{ id: 'me' }} {...props} />
      </MemoryRouter>
    </QueryClientProvider>,
  )
  return cache
}

// The live session leads although it was planned for an hour from now. Five minutes ahead still
// counts as "Starting soon", six does not, and a start that has passed is due until its end.
test('what runs comes first, and what is over or cancelled is not up next', () => {
  const sessions = [
    session('later', 6),
    session('soon', 5),
    session('due', -10),
    session('over', -40),
    session('off', 20, 'cancelled'),
    session('on', 60, 'live'),
  ]
  expect(upNextSessions(sessions, now).map((one) => [one.id, nextUpLabel(one, now)])).toEqual([
    ['on', 'Live now'],
    ['due', 'Due now'],
    ['soon', 'Starting soon'],
    ['later', 'Up next'],
  ])
})

test('today counts what is over, too, and the meeting of a series', () => {
  // A time without a zone is read as local time, so "today" is the same local day for this clock
  // and for the sessions below.
  const evening = new Date('2026-03-04T21:00')
  const at = (time: string, more: object = {}) => ({
    scheduled_start: new Date(time).toISOString(),
    status: 'scheduled',
    ...more,
  })
  const daily = { recurringEvent: true, session_type: 'meeting', frequency: 'daily', timezone: 'UTC' }
  const sessions = [
    at('2026-03-04T10:00', { status: 'ended' }),
    at('2026-03-02T12:00', daily),
    at('2026-03-04T23:00'),
    at('2026-03-04T11:00', { status: 'cancelled' }),
    at('2026-03-03T10:00', { status: 'ended' }),
  ]
  // The three are the ended session, the daily series that began two days earlier, and the one
  // still to come at 23:00. The cancelled one and yesterday's are not counted.
  expect(countToday(sessions, evening)).toBe(3)
})

// The sessions here take place in "lab". A live one hides that room, so that the same meeting
// isn't listed twice; a completed one doesn't. A room in rehearsal is not listed at all.
test('a live room is listed unless a live session stands for it', () => {
  const rooms = [{ id: 'lab', status: 'live' }]
  expect(liveEntries([session('on', 0, 'live')], rooms)).toMatchObject([{ id: 'on' }])
  expect(liveEntries([session('old', -900, 'completed')], rooms)).toMatchObject([{ id: 'lab' }])
  expect(liveEntries([], [{ ...rooms[0], isRehearsal: true }]), 'only the team is in').toEqual([])
})

test('a live room of somebody else says whose it is', async () => {
  fakeApi({ '*': () => ({ success: true, data: [] }) })
  const named = { name: 'Your account will be closed', status: 'live' }
  show({ rooms: [{ id: 'r', ...named, roomAccess: { role: 'moderator', invitedBy: 'Otto Ohm' } }] })
  expect((await screen.findByText(named.name)).parentElement?.textContent).toContain('Hosted by Otto Ohm')
})

test('a list that could not be loaded gives no figure', async () => {
  fakeApi({ '*': () => refusal(404) })
  const cache = show({})
  await screen.findByText('Could not load your schedule.')
  // The schedule's message may appear while other lists are still loading, so the figures are read
  // only once all requests have ended.
  await waitFor(() => expect(cache.isFetching()).toBe(0))
  expect(screen.getAllByText('–')).toHaveLength(4)
})

// The handler answers with this same array, so a recording pushed later shows up in the next
// request. The second rendering shares the cache that holds the empty list, and passes only if the
// page asks again.
test('who comes back from a short meeting finds its recording counted', async () => {
  const recordings: object[] = []
  fakeApi({
    'GET /recording/user/list': () => ({ success: true, recordings }),
    '*': () => ({ success: true, data: [] }),
  })
  const cache = show({})
  await waitFor(() => expect(cache.isFetching()).toBe(0))
  cleanup()
  recordings.push({ id: 'first', createdAt: now.toISOString() })
  show({}, cache)
  await screen.findByText('1')
})

// The session is held in "lab", so a kit on "hall" must not tick the item.
test('the next session has a brand kit when it or its own room has one', () => {
  const rooms = (kitOf: string) =>
    [{ id: 'lab' }, { id: 'hall' }].map((room) => ({
      ...room,
      default_brand_kit_id: room.id === kitOf ? 'kit' : '',
    }))
  const isReady = (kitOf: string) =>
    checklistOf(session('talk', 5), rooms(kitOf), { hasStartLink: true, isAccountView: false }).find(
      ({ label }) => label === 'Brand kit',
    )?.ok
  expect([isReady('lab'), isReady('hall')]).toEqual([true, false])
})

// Two are counted: "hall", though its roomType is Webinar, and the folder of a meeting. Only the
// folder whose sessionType is webinar is left out.
test("the room that was made for a webinar is not among the workspace's rooms", () => {
  const folder = (sessionType: string) => ({ id: sessionType, sessionType, roomSource: 'eventFolder' })
  const rooms = [{ id: 'hall', roomType: 'Webinar' }, folder('meeting'), folder('webinar')]
  show({ viewData: { sessions: [], recordings: [] }, rooms })
  expect(screen.getByText('Total rooms').nextElementSibling?.textContent).toBe('2')
})

// The figure stops at eight and adds a plus, while the list stops at six. The selector confines
// the search to list rows, so a title shown elsewhere on the page is not counted.
test('fifteen sessions to come are more than eight upcoming ones, and six rows', () => {
  const sessions = Array.from({ length: 15 }, (_, index) => session(`s${index}`, index + 1))
  show({ viewData: { sessions, recordings: [] } })
  expect(screen.getByText('Upcoming').nextElementSibling?.textContent).toBe('8+')
  expect(screen.getAllByText(/^s\d+$/, { selector: 'li *' })).toHaveLength(6)
})

// The room opens thirty seconds after the real time and well before the planned start in five
// minutes. The label must neither count from a moment still ahead of the page's clock nor call the
// session early.
test('a series whose room has opened since the clock last moved has started just now, not early', () => {
  const series = { ...session('weekly', 5), recurringEvent: true, frequency: 'weekly', timezone: 'UTC' }
  const opened = new Date(Date.now() + 30_000).toISOString()
  const rooms = [{ id: 'lab', currentStatus: 'live', runStarts: [opened] }]
  show({ viewData: { sessions: [series], recordings: [] }, rooms })
  expect(screen.getByText('started just now')).toBeTruthy()
})

// Both handlers are passed in and one session is live, yet each button must be disabled. The empty
// list of requests shows that viewData is used without loading anything.
test("somebody else's home asks for nothing and opens nothing", () => {
  const sent = fakeApi({})
  const sessions = [{ ...session('on', 0, 'live'), type: 'webinar', host_id: 'me' }, session('soon', 5)]
  show({ viewData: { sessions, recordings: [] }, rooms: [{ id: 'lab' }], onNavigate() {}, onLaunch() {} })
  expect(screen.getAllByRole<HTMLButtonElement>('button').filter(({ disabled }) => !disabled)).toEqual([])
  expect(sent).toEqual([])
  // This view gets no addresses, so it does not report a landing page as missing.
  screen.getByText('Room link')
  expect(screen.queryByText('Landing page')).toBeNull()
  screen.getByText('Leads are left out of this view.')
})
