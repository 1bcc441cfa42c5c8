import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
import { afterEach, expect, it, vi } from 'vitest'
import { ConfirmDialogHost } from '@/components/dialogs/ConfirmDialogHost'
import { ContractFormDialog } from './ContractFormDialog'

afterEach(cleanup)

it.each(['Cancel', 'Close', 'Escape'])('asks before "%s" throws away what was entered', async (way) => {
  const onClose = vi.fn<() => void>()
  const saving = { run: async () => true, isBusy: false, busyWith: null, error: '', clearError() {} }
  render(
    <MemoryRouter>
      <ContractFormDialog saving={saving} onClose={onClose} />
      <ConfirmDialogHost />
    </MemoryRouter>,
  )
  const name = screen.getByLabelText<HTMLInputElement>('Contract name *')
  const leaves = () =>
    way === 'Escape'
      ? fireEvent.keyDown(name, { key: 'Escape' })
      : fireEvent.click(screen.getByRole('button', { name: way }))
  fireEvent.change(name, { target: { value: 'Studio lease' } })
  leaves()
  fireEvent.click(await screen.findByRole('button', { name: 'Keep editing' }))
  await waitFor(() => expect(screen.queryByText('Discard your changes?')).toBeNull())
  expect([name.value, onClose.mock.calls]).toEqual(['Studio lease', []])
  leaves()
  fireEvent.click(await screen.findByRole('button', { name: 'Discard' }))
  await waitFor(() => expect(onClose).toHaveBeenCalledOnce())
})
