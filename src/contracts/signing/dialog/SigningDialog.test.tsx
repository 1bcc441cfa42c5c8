/*
 * Drives the signing dialog as a user would and checks what it hands to `onSign`, what it keeps
 * and when it may close. The first two tests share `openDialog`, which starts with consent ticked.
 * The next two carry the entered form from one mounted dialog to another, as a parent would. The
 * last calls `prepareDetails` directly to pin down when a request key is reused.
 */
import { act, cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { contractsError } from '../../core/client/errors'
import { field } from '../testing/fakeSigning'
import { SigningDialog, type SigningDialogProps } from './SigningDialog'
import { prepareDetails, type SigningForm } from './signingForm'

/**
 * None of these is a checkbox field, so the only checkbox in a dialog with this list is the
 * consent, and `getByRole('checkbox')` finds exactly one.
 */
const FIELDS = [
  field('ini', 'initials', true),
  field('mail', 'email'),
  field('note', 'text'),
  field('day', 'date', true),
]

// Unmounts what a test rendered; otherwise the single-element queries of the next test could match
// two dialogs.
afterEach(cleanup)

/**
 * The spaces around the name are deliberate: the first test expects "Ada" as the legal name, which
 * shows that it is trimmed.
 */
async function openDialog() {
  const [onSign, onCancel] = [vi.fn<SigningDialogProps['onSign']>(), vi.fn()]
  render(
    <SigningDialog
      fields={FIELDS}
      recipient={{ name: ' Ada ', email: 'ada@example.com' }}
      {...{ onSign, onCancel }}
    />,
  )
  await userEvent.click(screen.getByRole('checkbox'))
  const press = (name: string) => userEvent.click(screen.getByRole('button', { name }))
  return { onSign, onCancel, press, initials: screen.getByLabelText('Type your initials') }
}

// The first press must fail for the initials alone and move focus to them. `userEvent.keyboard`
// types into whatever has focus, so the second press succeeds only if that happened. The address
// comes from the recipient without typing, while the untouched `note` and `day` are absent from
// the values.
it('says what is missing, and sends only what was filled in', async () => {
  const { onSign, press, initials } = await openDialog()
  await press('Sign')
  expect(screen.getByRole('alert').textContent).toBe('Add your initials above before signing.')
  expect(document.activeElement).toBe(initials)
  await userEvent.keyboard('AL')
  await press('Sign')
  expect(onSign).toHaveBeenCalledOnce()
  expect(onSign.mock.lastCall?.[0].legalName).toBe('Ada')
  expect(onSign.mock.lastCall?.[0].values).toEqual({
    ini: { method: 'typed', text: 'AL', font: 'script' },
    mail: 'ada@example.com',
  })
})

it('stays open while it saves, freezes after a lost answer, and retries the same request', async () => {
  const { onSign, onCancel, press, initials } = await openDialog()
  // A promise runs its executor at once, so `fail` already holds the real reject function before
  // the dialog is submitted. The test can then keep the save pending for as long as it needs.
  let fail: (error: unknown) => void = () => {}
  onSign.mockReturnValueOnce(new Promise((_, reject) => (fail = reject)))
  await userEvent.type(initials, 'AL')
  await press('Sign')
  // Pressing the button again and then Escape must do nothing during the save. The count of calls
  // further down confirms that this press sent no request.
  await press('Saving signature…')
  await userEvent.keyboard('{Escape}')
  expect(onCancel).not.toHaveBeenCalled()
  // After an unconfirmed request the outcome is unknown, so the inputs freeze and what is retried
  // cannot differ from what may already have arrived. `act` lets React apply the rejection before
  // the check.
  await act(async () => fail(contractsError('request_unconfirmed')))
  expect(initials.closest('fieldset')?.disabled).toBe(true)

  onSign.mockRejectedValueOnce(contractsError('revision_changed', 409))
  await press('Retry saving signature')
  // Comparing the list of calls with the last one twice proves two things: `onSign` ran exactly
  // twice, and both times with equal details. The retry is then refused for a changed revision,
  // which is a definite answer, so the inputs unlock with their text intact and Escape closes the
  // dialog again.
  expect(onSign.mock.calls.map(([details]) => details)).toEqual([
    onSign.mock.lastCall?.[0],
    onSign.mock.lastCall?.[0],
  ])
  expect(initials).toHaveProperty('value', 'AL')
  expect(initials.closest('fieldset')?.disabled).toBe(false)
  await userEvent.keyboard('{Escape}')
  expect(onCancel).toHaveBeenCalledOnce()
})

it('keeps what was entered for a contract that has changed meanwhile, but not the consent', async () => {
  // Stands in for the parent's memory. `dialog()` reads it when called, so each later render
  // starts from whatever the previous dialog reported through `onEnter`.
  let entered: SigningForm | null = null
  const dialog = (method?: 'drawn') => (
    <SigningDialog
      fields={FIELDS}
      recipient={{ name: 'Ada', email: 'ada@example.com' }}
      signatureMethod={method}
      entered={entered}
      onEnter={(form) => (entered = form)}
      onSign={vi.fn()}
      onCancel={vi.fn()}
    />
  )
  const first = render(dialog())
  await userEvent.type(screen.getByLabelText('Type your initials'), 'AL')
  await userEvent.click(screen.getByRole('checkbox'))
  first.unmount()

  const again = render(dialog())
  expect(screen.getByLabelText('Type your initials')).toHaveProperty('value', 'AL')
  expect(screen.getByRole('checkbox')).toHaveProperty('checked', false)
  again.unmount()
  // With drawing as the method there is no text input for the initials, even though typed ones
  // were carried over.
  render(dialog('drawn'))
  expect(screen.queryByLabelText('Type your initials')).toBeNull()
})

it('keeps no tick or text for a field that has got other words, or another place', async () => {
  let entered: SigningForm | null = null
  const [tick, text] = [
    { ...field('tick', 'checkbox'), label: 'Send me the recordings' },
    { ...field('seats', 'text'), label: 'Seats' },
  ]
  const open = (fields: SigningDialogProps['fields']) =>
    render(
      <SigningDialog
        {...{ fields, entered }}
        onEnter={(form) => (entered = form)}
        onSign={vi.fn()}
        onCancel={vi.fn()}
      />,
    )
  // The tick field comes before the consent in the document, hence index 0. The pattern matches
  // either label, so the same helper works before and after the rename.
  const values = () => [
    screen.getAllByRole<HTMLInputElement>('checkbox')[0]?.checked,
    screen.getByLabelText<HTMLInputElement>(/Seats|Years/).value,
  ]
  const first = open([tick, text])
  await userEvent.click(screen.getByLabelText('Send me the recordings'))
  await userEvent.type(screen.getByLabelText('Seats'), '5')
  first.unmount()
  const again = open([tick, text])
  expect(values()).toEqual([true, '5'])
  again.unmount()
  // The ids stay the same while one field moves down by 0.1 and the other changes its label. Each
  // change alone is enough to drop that field's entry, so the result is [false, ''] instead of
  // [true, '5'].
  open([
    { ...tick, y: tick.y + 0.1 },
    { ...text, label: 'Years' },
  ])
  expect(values()).toEqual([false, ''])
})

it('takes a new request key for a new drawing, however alike', () => {
  // Everything but the drawing and the previous details is held constant, so a different key can
  // only come from those two.
  const prepare = (blob: Blob, last: ReturnType<typeof prepareDetails> | null) =>
    prepareDetails(
      FIELDS,
      {
        legalName: 'A',
        email: '',
        marks: { initials: { method: 'drawn', blob } },
        entries: {},
        consent: true,
      },
      'UTC',
      last,
    )
  const drawing = new Blob(['ink'])
  const first = prepare(drawing, null)
  expect(prepare(drawing, first).requestKey).toBe(first.requestKey)
  // Both blobs contain the same bytes, yet the key changes, whereas passing the same blob object
  // again kept it. The drawing is thus told apart by identity and not by content.
  expect(prepare(new Blob(['ink']), first).requestKey).not.toBe(first.requestKey)
})
