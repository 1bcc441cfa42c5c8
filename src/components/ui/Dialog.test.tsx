import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it } from 'vitest'
import { Dialog, DialogContent, DialogDescription, DialogTitle } from './Dialog'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from './Select'

afterEach(cleanup)

const roles = (
  <Select>
    <SelectTrigger aria-label="Role">
      <SelectValue placeholder="Choose" />
    </SelectTrigger>
    <SelectContent>
      <SelectItem value="">No role</SelectItem>
      <SelectItem value="host">Host</SelectItem>
    </SelectContent>
  </Select>
)

it('keeps a list opened inside it in its own layer, where it can be seen and chosen from', async () => {
  render(
    <Dialog open>
      <DialogContent className="z-250">
        <DialogTitle>Invite</DialogTitle>
        <DialogDescription>To the stage</DialogDescription>
        {roles}
      </DialogContent>
    </Dialog>,
  )
  const dialog = screen.getByRole('dialog')
  await userEvent.click(screen.getByRole('combobox'))
  const entry = screen.getByRole('option', { name: 'Host' })
  expect(dialog.contains(entry)).toBe(true)
  await userEvent.click(entry)
  expect(screen.getByRole('combobox').textContent).toBe('Host')
})

it('offers an entry without a value only as a hint', async () => {
  render(roles)
  await userEvent.click(screen.getByRole('combobox'))
  const hint = screen.getByRole('option', { name: 'No role' })
  expect(hint.getAttribute('aria-disabled')).toBe('true')
  await userEvent.click(hint, { pointerEventsCheck: 0 })
  expect(screen.getByRole('combobox', { hidden: true }).textContent).toBe('Choose')
})
