import { act, render, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { Form } from './Form'
import { useForm } from './useForm'

it('sends once at a time, says what failed, and gives the focus back to the button', async () => {
  let refuse: (reason: Error) => void = () => {}
  const send = vi.fn(() => new Promise<void>((_, reject) => (refuse = reject)))
  const Screen = () => {
    const form = useForm()
    return (
      <Form form={form} onSubmit={() => void form.run(send)}>
        <input />
        <button disabled={form.isBusy}>Save</button>
      </Form>
    )
  }
  render(<Screen />)
  const [button, field] = [screen.getByRole('button'), screen.getByRole('textbox')]
  button.focus()
  act(() => {
    button.click()
    button.click()
  })
  // Browsers take the focus from a button that is disabled.
  field.focus()
  field.blur()
  await act(async () => refuse(new Error('That name is taken.')))
  expect(send).toHaveBeenCalledOnce()
  expect(screen.getByRole('alert').textContent).toBe('That name is taken.')
  expect(document.activeElement).toBe(button)
})
