/*
 * Renders the strip with a stubbed API, and checks that only the copy with a requested change is
 * offered and that a click loads its proposal.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { ContractTeamCopy } from '@protocol/contracts/records'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { ChangeRequests } from './ChangeRequests'

/**
 * The name doubles as the id, so 'Lea' and 2 in the last check are the copy's id and revision.
 */
const copyOf = (name: string, status: ContractTeamCopy['status']) =>
  ({ id: name, revision: 2, title: 'Release', status, recipients: [{ name }] }) as ContractTeamCopy

it('shows the host who asks for a change while the contract is on stage, and what they ask', async () => {
  const proposals = [{ id: 'p1', name: 'Lea', text: 'Lower the fee', createdAt: '2030-01-01T00:00:00Z' }]
  const getHostProposals = vi.fn().mockResolvedValue({ proposals, amendments: '', nextCursor: null })
  const api = { getHostProposals } as unknown as ContractManagerApi
  render(
    <WithQueries>
      <ChangeRequests api={api} copies={[copyOf('Gus', 'sent'), copyOf('Lea', 'changes_requested')]} />
    </WithQueries>,
  )
  expect(screen.queryByText(/Gus/)).toBeNull()
  fireEvent.click(screen.getByText("Read Lea's proposal"))
  await screen.findByText('Lower the fee')
  // Compares the first two arguments only; the call may pass more after them.
  expect(getHostProposals.mock.calls[0]?.slice(0, 2)).toEqual(['Lea', 2])
})
