/*
 * Checks that a menu closes once its positioned wrapper is hidden, and that
 * `hideWhenDetached={false}` turns this off. The tests set the wrapper's `visibility` by hand in
 * place of scrolling the trigger away.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it } from 'vitest'
import { DropdownMenu, DropdownMenuContent, DropdownMenuItem, DropdownMenuTrigger } from './DropdownMenu'
import './testLayout'

afterEach(cleanup)

/**
 * Opens the menu and returns the wrapper that the kit positions, not the menu itself. Left
 * undefined, `hideWhenDetached` takes the component's default.
 */
async function openMenu(hideWhenDetached?: boolean): Promise<HTMLElement> {
  render(
    <DropdownMenu>
      <DropdownMenuTrigger>More</DropdownMenuTrigger>
      <DropdownMenuContent hideWhenDetached={hideWhenDetached}>
        <DropdownMenuItem>Edit</DropdownMenuItem>
      </DropdownMenuContent>
    </DropdownMenu>,
  )
  await userEvent.click(screen.getByText('More'))
  const wrapper = screen.getByRole('menu').closest<HTMLElement>('[data-radix-popper-content-wrapper]')
  if (!wrapper) throw new Error('The menu is not positioned.')
  return wrapper
}

it('closes when its trigger has gone out of sight', async () => {
  const wrapper = await openMenu()
  wrapper.style.visibility = 'hidden'
  await waitFor(() => expect(screen.queryByText('Edit')).toBeNull())
})

it('stays open where a caller asks for it', async () => {
  const wrapper = await openMenu(false)
  wrapper.style.visibility = 'hidden'
  // Gives a wrong closing time to happen; asserting at once would prove nothing.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(screen.getByText('Edit')).toBeTruthy()
})
