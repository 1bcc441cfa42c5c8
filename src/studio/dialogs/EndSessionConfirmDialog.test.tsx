import { render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { emitRoomRequest } from '@/realtime/room/delivery/emitRoomRequest'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import EndSessionConfirmDialog from './EndSessionConfirmDialog'

vi.mock('@/realtime/room/delivery/emitRoomRequest')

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
  const page = render(question(false))
  answer(true)
  page.rerender(question(true))
  expect(await screen.findByText(/Ask them to press "Pay Now" first/)).not.toBeNull()
  page.rerender(question(false))
  answer(false)
  page.rerender(question(true))
  expect(await screen.findByText(/Gus has won Vase, and is gone/)).not.toBeNull()
})
