import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { ContractsWorkspace } from '../ContractsWorkspace'
import { sampleCopy } from '../testing/sampleCopy'

afterEach(cleanup)

it('shows a long library page by page, and searches all of it', async () => {
  const items = Array.from({ length: 120 }, (_, index) =>
    sampleCopy(`c${index}`, { groupId: `copy:${index}`, title: `Lease ${index}` }),
  )
  const api = {
    listTemplates: async () => ({ items: [], nextCursor: null }),
    listCopies: async () => ({ items, nextCursor: null }),
    getHostSignEligibilities: async () => [],
  } as unknown as ContractManagerApi
  render(
    <ContractsWorkspace
      adapters={api}
      host={{ identityKey: 'h', email: '', name: '', timeZone: 'UTC' }}
      inline
      legacyContracts={[]}
      editorRequest={null}
      createAssetFolder={async () => {}}
      onEditorRequestStarted={() => {}}
      onDirtyChange={() => {}}
      onSend={() => {}}
      onResumeEmailDraft={() => {}}
    />,
    { wrapper: WithQueries },
  )
  await screen.findByText('Lease 49')
  expect(screen.queryByText('Lease 50')).toBeNull()
  const scroll = vi.spyOn(screen.getByRole('region', { name: 'Contracts' }), 'scrollIntoView')
  fireEvent.click(screen.getByRole('button', { name: 'Next page' }))
  expect(scroll).toHaveBeenCalledOnce()
  screen.getByText('Lease 99')
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'lease 119' } })
  await screen.findByText('Lease 119')
})
