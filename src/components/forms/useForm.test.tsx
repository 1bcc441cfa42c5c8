/*
 * Checks what `useForm` does with work that fails: the message appears in the form while it is
 * there, and in a toast once it has gone.
 */
import { act, render, renderHook, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { collectToasts } from '@/lib/testing/collectToasts'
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
  // Both clicks fall within one `act`, before the button is drawn as disabled, so `isBusy` in the
  // markup can't be what stops the second.
  act(() => {
    button.click()
    button.click()
  })
  // Browsers take the focus from a button that is disabled.
  field.focus()
  // Now no control has the focus, so the button can only have it at the end if it was given back.
  field.blur()
  await act(async () => refuse(new Error('That name is taken.')))
  expect(send).toHaveBeenCalledOnce()
  expect(screen.getByRole('alert').textContent).toBe('That name is taken.')
  expect(document.activeElement).toBe(button)
})

// A message is kept only if `translateErrorMessage` has words for it. The `TypeError` ends up with
// the fallback that `run` was given.
it.each([
  [new Error('That name is taken.'), 'That name is taken.'],
  [new TypeError('answer.map is not a function'), 'Could not save.'],
])('tells %o by a toast if the form has closed meanwhile', async (failure, words) => {
  const { titles } = collectToasts()
  const { result, unmount } = renderHook(() => useForm())
  const sent = result.current.run(() => Promise.reject(failure), 'Could not save.')
  unmount()
  await sent
  expect(titles()).toEqual([words])
})
