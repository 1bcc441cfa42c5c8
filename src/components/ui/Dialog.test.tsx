/*
 * Checks where focus and nested lists end up when dialogs open, close or replace each other, and
 * how a select treats an entry without a value. The tests drive the real components by user events
 * and look at the DOM, above all at `document.activeElement`. Some focus moves come after the
 * closing, so those tests wait before or while they assert.
 */
import { cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useRef, useState } from 'react'
import { afterEach, expect, it } from 'vitest'
import { Dialog, DialogContent, DialogDescription, DialogTitle, DialogTrigger } from './Dialog'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from './Select'

// Queries such as `getByRole('combobox')` throw on more than one match, so nothing may be left
// from the test before.
afterEach(cleanup)

/**
 * Only a description of elements, so tests can share it: each `render` mounts a fresh select with
 * its own state.
 */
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
  // A list drawn at the end of the page would fail here, as it would lie outside the dialog's
  // element.
  expect(dialog.contains(entry)).toBe(true)
  await userEvent.click(entry)
  expect(screen.getByRole('combobox').textContent).toBe('Host')
})

it('leaves the focus in the dialog that opens in its place', async () => {
  // The `key` makes step 2 a new dialog instead of an update of step 1. So the first closes, and
  // its `onCloseAutoFocus` asks for the "Plan" button, just as the second opens and focuses its
  // input.
  function Steps() {
    const [step, setStep] = useState(0)
    const button = useRef<HTMLButtonElement>(null)
    return (
      <>
        <button ref={button} onClick={() => setStep(1)}>
          Plan
        </button>
        {step > 0 && (
          <Dialog key={step} open>
            <DialogContent aria-describedby={undefined} onCloseAutoFocus={() => button.current?.focus()}>
              <DialogTitle>Step {step}</DialogTitle>
              <button onClick={() => setStep(2)}>Next</button>
              {/* oxlint-disable-next-line jsx-a11y/no-autofocus -- as forms do */}
              {step === 2 && <input autoFocus aria-label="Name" />}
            </DialogContent>
          </Dialog>
        )}
      </>
    )
  }
  render(<Steps />)
  await userEvent.click(screen.getByText('Plan'))
  await userEvent.click(screen.getByText('Next'))
  // A fixed wait, because the test is that nothing moves the focus later. `waitFor` could pass at
  // once, before a late move.
  await new Promise((resolve) => setTimeout(resolve, 20))
  expect(document.activeElement).toBe(screen.getByLabelText('Name'))
})

it('may place the focus in the dialog below, also when the part that opened it has gone', async () => {
  // "Yes" unmounts the inner dialog together with its trigger, so the focus cannot go back there.
  // The notice lies in the outer dialog and takes focus from script through `tabIndex={-1}`.
  function Guests() {
    const [isSelected, setIsSelected] = useState(true)
    const notice = useRef<HTMLParagraphElement>(null)
    return (
      <>
        <p ref={notice} tabIndex={-1}>
          1 removed
        </p>
        {isSelected && (
          <Dialog>
            <DialogTrigger>Remove</DialogTrigger>
            <DialogContent aria-describedby={undefined} onCloseAutoFocus={() => notice.current?.focus()}>
              <DialogTitle>Remove Gus?</DialogTitle>
              <button onClick={() => setIsSelected(false)}>Yes</button>
            </DialogContent>
          </Dialog>
        )}
      </>
    )
  }
  render(
    <Dialog open>
      <DialogContent aria-describedby={undefined}>
        <DialogTitle>Guests</DialogTitle>
        <Guests />
      </DialogContent>
    </Dialog>,
  )
  await userEvent.click(screen.getByText('Remove'))
  await userEvent.click(screen.getByText('Yes'))
  await waitFor(() => expect(document.activeElement).toBe(screen.getByText('1 removed')))
})

it('offers an entry without a value only as a hint', async () => {
  render(roles)
  await userEvent.click(screen.getByRole('combobox'))
  const hint = screen.getByRole('option', { name: 'No role' })
  expect(hint.getAttribute('aria-disabled')).toBe('true')
  // Turns off the library's refusal to click where `pointer-events` is `none`, so that the click
  // is really sent.
  await userEvent.click(hint, { pointerEventsCheck: 0 })
  // `hidden` also finds the trigger while an open list hides the rest of the page from screen
  // readers.
  expect(screen.getByRole('combobox', { hidden: true }).textContent).toBe('Choose')
})
