import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { Button } from './Button'

afterEach(cleanup)

it('keeps the keyboard on a button that its own press disables, and sends the form only once', async () => {
  const send = vi.fn()
  function SignUp() {
    const [isBusy, setIsBusy] = useState(false)
    return (
      <form
        onSubmit={(event) => {
          event.preventDefault()
          send()
          setIsBusy(true)
        }}
      >
        <Button disabled={isBusy}>Send</Button>
        <input />
      </form>
    )
  }
  render(<SignUp />)
  const button = screen.getByRole<HTMLButtonElement>('button')
  await userEvent.tab()
  await userEvent.keyboard('{Enter}')
  expect(document.activeElement).toBe(button)
  expect(button.disabled).toBe(false)
  expect(button.getAttribute('aria-disabled')).toBe('true')
  await userEvent.keyboard('{Enter} ')
  expect(send).toHaveBeenCalledOnce()

  await userEvent.tab()
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
  expect(button.disabled).toBe(true)
})
