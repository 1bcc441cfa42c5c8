/*
 * Renders the loader with a stubbed field editor, changes the deadline that the fake API answers
 * with, makes all queries stale, and checks that the save still names the first deadline.
 */
import { useQueryClient } from '@tanstack/react-query'
import { act, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { wait } from '@/lib/async/wait'
import { WithQueries } from '@/lib/testing/WithQueries'
import type { ContractManagerApi } from '../core/api/createContractManagerApi'
import { ContractCopyEditorLoader } from './ContractCopyEditorLoader'

// The stub saves an empty template with empty options, so `openedExpiresAt` in the expected call
// can come only from the loader.
vi.mock('./ContractFieldEditor', () => ({
  ContractFieldEditor: (editor: { onSaveCopy: (template: object, options: object) => void }) => (
    <button onClick={() => editor.onSaveCopy({}, {})}>Save</button>
  ),
}))

it('saves over the deadline that it has opened, though a colleague has set another one since', async () => {
  let expiresAt = '2027-01-10'
  const saveCopyEdit = vi.fn()
  const adapters = {
    getCopyEditor: async () => ({ template: { expiresAt } }),
    readCopyEditPdf: async () => new Blob(),
    saveCopyEdit,
  } as unknown as ContractManagerApi
  let readAllAgain = async () => {}
  function Page() {
    const cache = useQueryClient()
    readAllAgain = () => cache.invalidateQueries()
    const copy = { id: 'c', revision: 1 }
    return <ContractCopyEditorLoader {...{ copy, adapters }} onClose={() => {}} onSaved={() => {}} />
  }
  render(<Page />, { wrapper: WithQueries })
  const save = await screen.findByText('Save')
  expiresAt = '2027-02-20'
  // Invalidating makes an ordinary query in use fetch again. The short wait leaves a second answer
  // time to render before the click.
  await act(async () => {
    await readAllAgain()
    await wait(10)
  })
  save.click()
  expect(saveCopyEdit).toHaveBeenCalledWith('c', 1, {}, { openedExpiresAt: '2027-01-10' })
})
