/*
 * Drives the proposals popover through a failure, a lost connection, a recovery and a failed next
 * page, with a fake room and a fake clock. The steps build on each other: each one starts from the
 * page and the call count that the step before left behind.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLive } from '@/lib/live/Live'
import { WithQueries } from '@/lib/testing/WithQueries'
import { DISCONNECTED, type MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { ContractProposalsPopover } from './ContractProposalsPopover'

// The hook reads on intervals, so the test moves the clock itself instead of waiting.
beforeEach(() => void vi.useFakeTimers())
// Unmounts while the fake clock is still in place, so that the component's timers are cleared on
// the clock that created them.
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

/**
 * The async form lets promises settle between timers, and act applies the resulting renders before
 * the next expectation.
 */
const pass = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
/**
 * The message doubles as the id, so two different messages are two different proposals.
 */
const pageOf = (message: string, nextCursor: string | null = null) => ({
  proposals: [{ id: message, message }],
  unreadCount: 0,
  nextCursor,
})

it('keeps the page while the room reconnects and after a failure, also of the next page, and reads again at news', async () => {
  const listContractProposals = vi.fn(async () => pageOf('Net 30, please'))
  const joined = { socketStartedAt: 1, isConnected: true, isReconnecting: false, contractProposalVersion: 1 }
  const room = createLive<MeetingStateValue>({ ...DISCONNECTED.get(), ...joined, listContractProposals })
  const change = (members: Partial<MeetingStateValue>) =>
    act(() => room.update((before) => ({ ...before, ...members })))
  render(
    <MeetingStateContext value={room}>
      <WithQueries>
        <ContractProposalsPopover />
      </WithQueries>
    </MeetingStateContext>,
  )
  fireEvent.click(screen.getByRole('button'))
  await pass(100)
  // Opening may cause more than one read, so later counts are measured from here instead of from a
  // fixed number.
  const asked = listContractProposals.mock.calls.length

  listContractProposals.mockRejectedValueOnce(new Error())
  change({ contractProposalVersion: 2 })
  await pass(100)
  // One more call, not two: the failed read isn't repeated by itself within this time.
  expect(listContractProposals).toHaveBeenCalledTimes(asked + 1)
  expect(screen.getByText('Could not load proposals.')).toBeTruthy()

  change({ isConnected: false, isReconnecting: true })
  // 100 seconds span several of the 15-second intervals of an open popover, yet no call may be
  // made while the room reconnects.
  await pass(100_000)
  expect(listContractProposals).toHaveBeenCalledTimes(asked + 1)
  expect(screen.getByText('Net 30, please')).toBeTruthy()

  listContractProposals.mockResolvedValue(pageOf('Net 45', 'older'))
  change({ isConnected: true, isReconnecting: false })
  await pass(100)
  expect(screen.getByText('Net 45')).toBeTruthy()
  expect(screen.queryByRole('alert')).toBeNull()

  // The next page fails once and then succeeds. In between, "Net 45" must remain, and "Retry" must
  // ask for the older page, not the latest one.
  listContractProposals.mockRejectedValueOnce(new Error()).mockResolvedValue(pageOf('Net 10'))
  fireEvent.click(screen.getByRole('button', { name: 'Older proposals' }))
  await pass(100)
  expect(screen.getByText('Net 45')).toBeTruthy()
  fireEvent.click(screen.getByRole('button', { name: 'Retry' }))
  await pass(100)
  expect(screen.getByText('Net 10')).toBeTruthy()
})
