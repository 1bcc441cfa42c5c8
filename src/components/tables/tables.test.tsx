/*
 * Renders the table and the row button as a user meets them, and finds their parts by role and
 * text. The first test checks the header links and what a press on a sortable header reports; the
 * second walks one question through a refusal, a "yes" and a failing action.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { DataTable } from './DataTable'
import { TableRowAction } from './TableRowAction'

// The second test asks for the one button on the page, so nothing of the first may remain.
afterEach(cleanup)

it('ties each cell to its header, and says the order of the sorted column alone', async () => {
  const onChange = vi.fn()
  const columns = ['Name', 'Town'].map((label) => ({
    key: label,
    label,
    sortable: true,
    // Gives the cells "Gus Name" and "Gus Town", so that each can be found by its text.
    render: (row: string) => `${row} ${label}`,
  }))
  render(
    <DataTable
      label="People"
      columns={columns}
      rows={['Gus']}
      rowKey={String}
      sort={{ key: 'Name', direction: 'desc', onChange }}
    />,
  )
  const headers = screen.getAllByRole('columnheader')
  expect(headers.map((header) => header.getAttribute('aria-sort'))).toEqual(['descending', null])
  expect(screen.getByText('Gus Town').getAttribute('headers')).toBe(headers[1]?.id)

  await userEvent.click(screen.getByRole('button', { name: 'Town' }))
  // The key comes alone: a header press leaves the direction to the owner.
  expect(onChange.mock.calls).toEqual([['Town']])
})

it('keeps its question open while the action runs, and closes it also after a failure', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let fail = () => {}
  const onConfirmClose = vi.fn()
  // Hands out its reject function, so the test decides when the action ends.
  const remove = () => new Promise((_, reject) => (fail = reject))
  render(
    <TableRowAction
      label="Remove"
      onClick={remove}
      confirmation={{ title: 'Remove Gus?', description: 'For good.', onConfirmClose }}
    />,
  )
  const button = screen.getByRole('button')

  await userEvent.click(button)
  await userEvent.keyboard('{Escape}')
  await waitFor(() => expect(document.activeElement).toBe(button))
  expect(onConfirmClose).not.toHaveBeenCalled()

  await userEvent.click(button)
  await userEvent.click(screen.getByRole('button', { name: 'Remove' }))
  // With the action still pending, this Escape must change nothing.
  await userEvent.keyboard('{Escape}')
  expect(screen.getByRole('alertdialog').textContent).toContain('Working...')
  await act(async () => fail())
  await waitFor(() => expect(onConfirmClose).toHaveBeenCalledOnce())
})
