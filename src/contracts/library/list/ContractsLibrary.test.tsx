/*
 * Tests the library through the whole workspace, with a hand-made API in place of the real one.
 * One test covers paging and search over a long list, the other a first read that fails and then
 * succeeds on retry.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractManagerApi } from '../../core/api/createContractManagerApi'
import { ContractsWorkspace } from '../ContractsWorkspace'
import { sampleCopy } from '../testing/sampleCopy'

afterEach(cleanup)

/**
 * The cast lets each test supply just the API calls that it needs. Earlier contracts come in as a
 * prop and not through the API.
 */
const show = (api: object, legacyContracts: object[] = []) =>
  render(
    <ContractsWorkspace
      adapters={api as ContractManagerApi}
      host={{ identityKey: 'h', email: '', name: '', timeZone: 'UTC' }}
      inline
      legacyContracts={legacyContracts}
      editorRequest={null}
      createAssetFolder={async () => {}}
      onEditorRequestStarted={() => {}}
      onDirtyChange={() => {}}
      onSend={() => {}}
      onResumeEmailDraft={() => {}}
    />,
    { wrapper: WithQueries },
  )

it('shows a long library page by page, and searches all of it', async () => {
  // With 50 rows to a page, 120 copies fill two pages and part of a third: 0 to 49, 50 to 99, 100
  // to 119.
  const items = Array.from({ length: 120 }, (_, index) =>
    sampleCopy(`c${index}`, { groupId: `copy:${index}`, title: `Lease ${index}` }),
  )
  const api = {
    listTemplates: async () => ({ items: [], nextCursor: null }),
    listCopies: async () => ({ items, nextCursor: null }),
    getHostSignEligibilities: async () => [],
  }
  show(api)
  await screen.findByText('Lease 49')
  // Means something only after the wait above, since before loading no lease is there at all.
  expect(screen.queryByText('Lease 50')).toBeNull()
  const scroll = vi.spyOn(screen.getByRole('region', { name: 'Contracts' }), 'scrollIntoView')
  fireEvent.click(screen.getByRole('button', { name: 'Next page' }))
  expect(scroll).toHaveBeenCalledOnce()
  screen.getByText('Lease 99')
  // Lease 119 is on the third page while the second is open, so finding it shows that the search
  // is not limited to the current page.
  fireEvent.change(screen.getByRole('searchbox'), { target: { value: 'lease 119' } })
  await screen.findByText('Lease 119')
})

it('counts nothing that it could not read, and calls no earlier contract the last available list', async () => {
  // The rejection is used up by the first call, and later calls get the empty list set below.
  const listTemplates = vi.fn().mockRejectedValueOnce(new Error('down'))
  listTemplates.mockResolvedValue({ items: [], nextCursor: null })
  const listCopies = async () => ({ items: [], nextCursor: null })
  show({ listTemplates, listCopies }, [{ id: 'old', name: 'Old lease', status: 'signed' }])
  await screen.findByText(/Couldn’t refresh contracts. Try again later./)
  screen.getByText('Old lease')
  // A string name must match in full, so this also proves that no count follows the label until
  // the retry has worked.
  screen.getByRole('button', { name: 'Templates' })
  fireEvent.click(screen.getByRole('button', { name: 'Try again' }))
  await screen.findByRole('button', { name: 'Templates 0' })
})
