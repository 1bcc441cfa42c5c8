/*
 * Checks the content area by what a user would notice: whether the link back to a session is
 * offered, whether a failed section recovers, and which pulls refresh. Access, rooms and the
 * section are mocked, while the address is read from a real in-memory router. The pull hook is
 * tested alone, on a bare element with made-up touch events.
 */
import { act, cleanup, fireEvent, render, renderHook, screen } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, test, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import { AdminTabErrorBoundary } from './AdminTabErrorBoundary'
import { ConsoleMain } from './ConsoleMain'
import { usePullToRefresh } from './usePullToRefresh'

/**
 * Vitest lifts the `vi.mock` calls above the imports, so the rooms mock may read this only inside
 * the hook, when a test has already set it.
 */
let run = {}
vi.mock('@/lib/session/AuthProvider', () => ({ useAuth: () => ({ user: null }) }))
vi.mock('../../access/WorkspaceProvider', () => ({ useConsoleAccess: () => ({}) }))
vi.mock('../../sections/SectionScreen', () => ({ SectionScreen: () => null }))
vi.mock('../../data/rooms', () => ({ useAllRooms: () => ({ rooms: [{ id: 'r1', slug: 'demo', ...run }] }) }))
afterEach(cleanup)

// The second and third rows differ only in `runStarts`: a room that is not live still counts as
// open while it names a run. The last path matches no listed room, which counts as open too.
test.each([
  ['/Studio?roomId=r1&type=meeting', { currentStatus: 'live' }, true],
  ['/demo', { currentStatus: 'active', runStarts: ['2027-01-01T10:00:00Z'] }, true],
  ['/demo', { currentStatus: 'active' }, false],
  ['/Studio?roomId=r1&type=meeting', { currentStatus: 'active' }, false],
  ['/of-another-workspace', {}, true],
])('the way back to %s, whose room is %o, is offered: %s', (returnTo, room, isOffered) => {
  run = room
  const address = `/Dashboard?${new URLSearchParams({ returnTo, returnLabel: 'meeting' })}`
  render(
    <WithQueries>
      <MemoryRouter initialEntries={[address]}>
        <ConsoleMain />
      </MemoryRouter>
    </WithQueries>,
  )
  expect(screen.queryByRole('link', { name: 'Back to Meeting' }) !== null).toBe(isOffered)
})

test('a section that fails shows again after "Retry"', () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let isBroken = true
  function Section() {
    if (isBroken) throw new Error('broken')
    return 'Rooms'
  }
  const { container } = render(
    <AdminTabErrorBoundary>
      <Section />
    </AdminTabErrorBoundary>,
  )
  // The section must be mended before the click, since "Retry" renders it again at once.
  isBroken = false
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  expect(container.textContent).toBe('Rooms')
})

test('only a long pull by one finger from the top refreshes, and once at a time', async () => {
  let fail = () => {}
  const onRefresh = vi.fn(() => new Promise((_resolve, reject) => (fail = reject)))
  const { result } = renderHook(() => usePullToRefresh({ enabled: true, onRefresh }))
  const area = document.createElement('div')
  // Hands over the element as React would, so that the effect has added its listeners before the
  // first touch.
  act(() => result.current.scrollRef(area))
  function pull(distance: number, { fingers = 1, scrollTop = 0 } = {}) {
    area.scrollTop = scrollTop
    for (const [type, clientY] of Object.entries({ touchstart: 0, touchmove: distance, touchend: distance }))
      fireEvent(
        area,
        Object.assign(new Event(type), { touches: Array.from({ length: fingers }, () => ({ clientY })) }),
      )
  }
  // Half the movement counts: 140 px gives 70, just under the threshold of 72, while the 150 px
  // further down gives 75. The two pulls of 300 px are long enough and fail only by their fingers
  // or scroll position.
  pull(140)
  pull(300, { fingers: 2 })
  pull(300, { scrollTop: 10 })
  expect(onRefresh).not.toHaveBeenCalled()
  pull(150)
  // Ignored, because the first refresh is still pending.
  pull(150)
  expect([onRefresh.mock.calls.length, result.current.isRefreshing]).toEqual([1, true])
  // A refresh that fails must end the spinning just as one that succeeds.
  await act(async () => fail())
  expect(result.current).toMatchObject({ isRefreshing: false, pullDistance: 0 })
})
