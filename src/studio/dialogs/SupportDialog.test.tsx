/*
 * Checks which room key the support dialog shows, and that a text already written is given up only
 * after the person agrees. confirmDialog is mocked so that the second test can decide the answer.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { WithQueries } from '@/lib/testing/WithQueries'
import { readStudioRoom } from '../gate/lookups/lookUpRoom'
import { StudioContext } from '../state/useStudio'
import { createTestStudio } from '../testing/createTestStudio'
import SupportDialog from './SupportDialog'

vi.mock('@/lib/dialogs/confirmDialog', () => ({ confirmDialog: vi.fn<() => Promise<boolean>>() }))
afterEach(cleanup)

it('names the room by its own key, whatever the link named', () => {
  const requestedRoom = '665f00000000000000000001'
  // The link asks for the room by a long id while the room's record carries 'spring-launch', so
  // the test can tell which of the two is shown.
  const room = readStudioRoom(requestedRoom, { roomId: 'spring-launch' })
  const { studio } = createTestStudio({ entry: { room, requestedRoom } })
  render(
    <StudioContext value={studio}>
      <SupportDialog isOpen onClose={() => {}} />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  expect(screen.getByRole('code').textContent).toBe('spring-launch')
})

it('asks before it throws a written ticket away', async () => {
  const { studio } = createTestStudio({ as: 'host' })
  const onClose = vi.fn<() => void>()
  render(
    <StudioContext value={studio}>
      <SupportDialog isOpen onClose={onClose} />
    </StudioContext>,
    { wrapper: WithQueries },
  )
  // There has to be some text first, since the question is about losing it.
  fireEvent.change(screen.getByLabelText('Describe the issue'), { target: { value: 'Nobody hears me' } })
  // Refuses first and agrees second, in the same open dialog: onClose stands at 0 calls after the
  // first click and at 1 after the second.
  for (const mayDiscard of [false, true]) {
    vi.mocked(confirmDialog).mockResolvedValueOnce(mayDiscard)
    // The asynchronous act lets the promise of confirmDialog settle before the check; otherwise
    // onClose might not have been called yet.
    await act(async () => fireEvent.click(screen.getByRole('button', { name: 'Cancel' })))
    expect(onClose).toHaveBeenCalledTimes(mayDiscard ? 1 : 0)
  }
})
