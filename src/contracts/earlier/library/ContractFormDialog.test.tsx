/*
 * Covers two ways in which an edit could lose data: leaving the form with unsaved input, and
 * saving over a colleague's newer version. The first test renders the dialog beside the host of
 * its confirmation; the second runs the saving hook alone against a fake API.
 */
import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { fakeApi } from '@/lib/testing/fakeApi'
import { WithQueries } from '@/lib/testing/WithQueries'
import { ContractFormDialog } from './ContractFormDialog'
import { readUploadedContract } from './uploadedContract'
import { useContractChanges } from './useUploadedContracts'

afterEach(cleanup)

it.each(['Cancel', 'Close', 'Escape'])('asks before "%s" throws away what was entered', async (way) => {
  const onClose = vi.fn<() => void>()
  // An idle action that would succeed; the test never submits, so `run` is there just to complete
  // the type.
  const saving = { run: async () => true, isBusy: false, busyWith: null, error: '', clearError() {} }
  render(
    <MemoryRouter>
      <ContractFormDialog saving={saving} onClose={onClose} />
      <ConfirmDialogHost />
    </MemoryRouter>,
  )
  const name = screen.getByLabelText<HTMLInputElement>('Contract name *')
  // A function, because the same way out is taken twice: once to stay and once to leave.
  const leaves = () =>
    way === 'Escape'
      ? fireEvent.keyDown(name, { key: 'Escape' })
      : fireEvent.click(screen.getByRole('button', { name: way }))
  fireEvent.change(name, { target: { value: 'Studio lease' } })
  leaves()
  fireEvent.click(await screen.findByRole('button', { name: 'Keep editing' }))
  // The question has to be gone before the second attempt, or its buttons could be found from the
  // first.
  await waitFor(() => expect(screen.queryByText('Discard your changes?')).toBeNull())
  expect([name.value, onClose.mock.calls]).toEqual(['Studio lease', []])
  leaves()
  fireEvent.click(await screen.findByRole('button', { name: 'Discard' }))
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
})

it('edits a contract over what a colleague has changed since it was opened', async () => {
  const id = 'c'.repeat(24)
  const stored = { id, name: 'Lease', status: 'sent', fileUrl: '/old.pdf', signers: [{ name: 'Ada' }] }
  // The server's copy differs in status and file from the one that was opened.
  const theirs = { ...stored, status: 'draft', fileUrl: '/new.pdf' }
  const sent = fakeApi({
    [`GET /entities/contract/${id}`]: () => theirs,
    [`PUT /entities/contract/${id}`]: () => theirs,
  })
  const opened = readUploadedContract(stored)
  const { result } = renderHook(useContractChanges, { wrapper: WithQueries })
  await act(() => result.current.saving.run({ ...opened, notes: 'Call her' }, opened))
  // Only the notes were edited, so the status and file sent must be the colleague's, not those of
  // the opened copy.
  expect(sent.find(({ method }) => method === 'PUT')?.body).toMatchObject({
    status: 'draft',
    fileUrl: '/new.pdf',
    notes: 'Call her',
  })
  vi.unstubAllGlobals()
})
