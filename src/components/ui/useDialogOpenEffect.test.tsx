/*
 * Switches two small dialogs on and off by rerendering one page, and follows the page's overflow
 * style and the focus.
 */
import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import { useDialogOpenEffect } from './useDialogOpenEffect'

afterEach(cleanup)

function HandMadeDialog({ name, open }: { name: string; open: boolean }) {
  useDialogOpenEffect(open)
  // Closing removes the focused button, so the focus falls to the body; only then does the hook
  // give it back.
  return open && <button>{name}</button>
}

const page = (first: boolean, second: boolean) => (
  <>
    <button>Opener</button>
    <HandMadeDialog name="First" open={first} />
    <HandMadeDialog name="Second" open={second} />
  </>
)

it('holds the page still until the last dialog has closed, then gives the focus back', () => {
  const { rerender } = render(page(false, false))
  const opener = screen.getByText('Opener')
  opener.focus()
  rerender(page(true, false))
  screen.getByText('First').focus()
  rerender(page(true, true))
  rerender(page(true, false))
  // The count went from 2 to 1, and the page is released at 0.
  expect(document.documentElement.style.overflow).toBe('hidden')
  rerender(page(false, false))
  expect(document.documentElement.style.overflow).toBe('')
  expect(document.activeElement).toBe(opener)
})
