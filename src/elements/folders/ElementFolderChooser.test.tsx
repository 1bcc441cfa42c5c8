/*
 * Walks through a save that is refused after a new folder was made, then saves again and counts
 * the calls.
 */
import { fireEvent, render, screen, waitFor } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { ElementFolder } from '../records/common/elementRecord'
import { ElementFolderChooser } from './ElementFolderChooser'

it('makes a new folder once, also when saving into it has to be tried again', async () => {
  const folders: ElementFolder[] = []
  // Adds to the very array that the chooser got as `folders`, since the new folder must be listed
  // there once this resolves.
  const create = vi.fn<(fields: ElementFolder) => Promise<ElementFolder>>(async ({ name }) => {
    folders.push({ id: 'new', name })
    return folders[0]!
  })
  // False keeps the dialog open, which leaves the button for the second try.
  const save = vi.fn<(folder: ElementFolder) => Promise<boolean>>(async () => false)
  render(
    <ElementFolderChooser folders={folders} onCreateFolder={create} onSelect={save} onClose={() => {}} />,
  )
  fireEvent.click(screen.getByRole('button', { name: 'Create New Folder' }))
  fireEvent.change(screen.getByLabelText('Folder Name'), { target: { value: 'Launch' } })
  fireEvent.click(screen.getByRole('button', { name: 'Add' }))
  // The field closes once the new folder has become the selected one.
  await waitFor(() => expect(screen.queryByRole('button', { name: 'Add' })).toBeNull())
  fireEvent.click(await screen.findByRole('button', { name: 'Save to Folder' }))
  await waitFor(() => expect(save).toHaveBeenCalledTimes(2))
  expect([create.mock.calls.length, save.mock.lastCall]).toEqual([1, [{ id: 'new', name: 'Launch' }]])
})
