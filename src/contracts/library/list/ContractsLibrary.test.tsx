import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { ContractWorkspace } from '../actions/ContractWorkspace'
import { sampleCopy } from '../testing/sampleCopy'
import { ContractsLibrary } from './ContractsLibrary'

afterEach(cleanup)

it('shows a long library page by page, and searches all of it', async () => {
  const items = Array.from({ length: 120 }, (_, index) =>
    sampleCopy(`c${index}`, { groupId: `copy:${index}`, title: `Lease ${index}` }),
  )
  const workspace = new ContractWorkspace({
    listTemplates: async () => ({ items: [], nextCursor: null }),
    listCopies: async () => ({ items, nextCursor: null }),
    getHostSignEligibilities: async () => [],
  } as unknown as ContractManagerApi)
  const end = workspace.library.start()
  render(
    <ContractsLibrary
      workspace={workspace}
      legacyContracts={[]}
      hasHeading
      onSend={() => {}}
      onResumeEmailDraft={() => {}}
    />,
  )
  await screen.findByText('Lease 49')
  expect(screen.queryByText('Lease 50')).toBeNull()
  const scroll = vi.spyOn(screen.getByRole('region', { name: 'Contracts' }), 'scrollIntoView')
  fireEvent.click(screen.getByRole('button', { name: 'Next page' }))
  expect(scroll).toHaveBeenCalledOnce()
  screen.getByText('Lease 99')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'lease 119' } })
  await screen.findByText('Lease 119')
  end()
})
