/*
 * Renders the dialog in a test studio with the room's replies mocked, and checks which warnings
 * the host gets before ending. The dialog sends two requests on opening, first for winners and
 * then for unsigned contracts. A reply queued with `mockResolvedValueOnce` therefore goes to the
 * first, and the second gets the default.
 */
import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { fakeApi } from '@/lib/testing/fakeApi'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import EndSessionConfirmDialog from './EndSessionConfirmDialog'

// The default reply carries no lists, which the dialog takes as nothing to warn of.
vi.mock('@/realtime/room/delivery/emitRoomRequest', () => ({
  emitRoomRequest: vi.fn<() => Promise<object>>(async () => ({ ok: true })),
}))

it('asks anew, each time it is opened, who has won and can be sent no way to pay', async () => {
  const { studio } = createTestStudio({ as: 'host' })
  const question = (isOpen: boolean) => (
    <StudioContext value={studio}>
      <EndSessionConfirmDialog
        kind="all"
        liveAttendeeCount={1}
        launchShown={null}
        isOpen={isOpen}
        onClose={() => {}}
      />
    </StudioContext>
  )
  const answer = (isHere: boolean) =>
    vi
      .mocked(emitRoomRequest)
      .mockResolvedValueOnce({ ok: true, leaders: [], winners: [{ name: 'Gus', item: 'Vase', isHere }] })
  // Rendered closed at first, so no request uses up the queued answer before the dialog opens.
  const page = render(question(false))
  answer(true)
  page.rerender(question(true))
  expect(await screen.findByText(/Ask them to press "Pay Now" first/)).not.toBeNull()
  // Closing drops the first answer; the next opening has to ask again and finds that Gus has left.
  page.rerender(question(false))
  answer(false)
  page.rerender(question(true))
  expect(await screen.findByText(/Gus has won Vase, and is gone/)).not.toBeNull()
})

it('says what the end means for the event, also to a host who has only opened the room', async () => {
  // Tells the studio of an event that is already live, although this host has not launched it
  // here.
  fakeApi({ 'GET /webinar-viewer/demo/status': () => ({ status: 'live', webinarId: 'w1' }) })
  vi.mocked(emitRoomRequest).mockResolvedValueOnce({ ok: true })
  const { studio } = createTestStudio({ as: 'host' })
  render(
    <StudioContext value={studio}>
      <EndSessionConfirmDialog
        isOpen
        kind="webinar"
        liveAttendeeCount={1}
        launchShown={5}
        onClose={() => {}}
      />
    </StudioContext>,
  )
  expect(await screen.findByText(/counts as held/)).not.toBeNull()
})

it.each([
  ['the host', 'own', 0],
  ['somebody else', 'guest', 1],
])('warns of files that go with the session: sent by %s', async (_, userId, count) => {
  vi.mocked(emitRoomRequest).mockResolvedValueOnce({ ok: true })
  const file = { url: '/files/payslip.pdf', name: 'payslip.pdf', size: 9, type: null }
  const message = { id: 'm1', userId, _own: userId === 'own', message: '', file }
  const { studio } = createTestStudio({ as: 'host', room: { chatHistory: [message] as never } })
  render(
    <StudioContext value={studio}>
      <EndSessionConfirmDialog
        isOpen
        kind="all"
        liveAttendeeCount={1}
        launchShown={null}
        onClose={() => {}}
      />
    </StudioContext>,
  )
  // `queryAllByText` returns an empty list where `getByText` would throw, so the same line covers
  // the host's own file with a count of 0.
  expect(screen.queryAllByText(/Download first what you need/)).toHaveLength(count)
})
