/*
 * Runs the confirm, text and safety check dialogs through clicks and keys, as a person would.
 * Questions wait in two queues that belong to their modules, a host shows the first one, and the
 * promise that the asker holds settles with the answer. The queues outlive a test, so whatever is
 * still open has to be answered before the next one starts.
 */
import { act, cleanup, render, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, it, vi } from 'vitest'
import { confirmDialog, confirmQueue } from '@/lib/dialogs/confirmDialog'
import { askText, textQuestionQueue } from '@/lib/dialogs/textQuestion'
import { ConfirmDialogHost } from './ConfirmDialogHost'
import { SafetyCheckDialog } from './SafetyCheckDialog'
import { TextQuestionHost } from './TextQuestionHost'

afterEach(() => {
  // Answering redraws a host that is still mounted, so it happens within `act` and before
  // `cleanup`.
  act(() => {
    confirmQueue.answerAll(false)
    textQuestionQueue.answerAll(null)
  })
  cleanup()
})

const press = async (name: string) => userEvent.click(await screen.findByRole('button', { name }))
const dialogTitle = async () => (await screen.findByRole('heading')).textContent

it('asks one question after the other, and the same question once for everybody who asks it', async () => {
  // Asked before the host is there: it waits.
  const deleting = confirmDialog({ title: 'Delete "Intro"?', subject: 'Intro' })
  // The description differs and the promise is still the same one, so it plays no part in telling
  // questions apart.
  const again = confirmDialog({ title: 'Delete "Intro"?', subject: 'Intro', description: 'Really.' })
  const leaving = confirmDialog('Leave?')
  expect(again).toBe(deleting)
  render(<ConfirmDialogHost />)

  // The quoted subject has left the title and stands by itself: `Delete "Intro"?` is shown as
  // `Delete this item?`.
  expect(await dialogTitle()).toBe('Delete this item?')
  expect(screen.getByText('Intro')).toBeTruthy()
  await press('Confirm')
  await expect(deleting).resolves.toBe(true)
  await waitFor(async () => expect(await dialogTitle()).toBe('Leave?'))
  await userEvent.keyboard('{Escape}')
  await expect(leaving).resolves.toBe(false)
  // An answered question is no longer shared, so asking it again gives a new promise. This one
  // stays open until `afterEach` answers it.
  expect(confirmDialog({ title: 'Delete "Intro"?', subject: 'Intro' })).not.toBe(deleting)
})

it('lets no question outlive a step in the history', async () => {
  render(<ConfirmDialogHost />)
  const answers = Promise.all(['One?', 'Two?', 'Three?'].map((title) => confirmDialog(title)))
  await screen.findByRole('alertdialog')
  // One step answers the whole queue: the two questions that still wait behind the first get
  // `false` as well.
  act(() => void window.dispatchEvent(new PopStateEvent('popstate')))
  await expect(answers).resolves.toEqual([false, false, false])
  await waitFor(() => expect(screen.queryByRole('alertdialog')).toBeNull())
})

it('answers once, however often it is clicked, and keeps clicks to itself', async () => {
  const [onConfirm, onCancel, onClickBehind] = [vi.fn(), vi.fn(), vi.fn()]
  render(
    // oxlint-disable-next-line jsx-a11y/click-events-have-key-events, jsx-a11y/no-static-element-interactions
    <div onClick={onClickBehind}>
      <SafetyCheckDialog open title="End?" onConfirm={onConfirm} onCancel={onCancel} />
    </div>,
  )
  // Nothing here sets `open` to false, so the second click and "Keep it" still find the dialog.
  // Only the first answer may count.
  await userEvent.dblClick(screen.getByRole('button', { name: 'Confirm' }))
  await press('Keep it')
  expect([onConfirm, onCancel, onClickBehind].map((mock) => mock.mock.calls.length)).toEqual([1, 0, 0])
})

it('takes one line of text, says what is wrong with it, and gives nothing when it is left', async () => {
  render(<TextQuestionHost />)
  const name = askText({
    title: 'Name this scene',
    check: (value) => (value.length < 3 ? 'Use at least 3 characters.' : undefined),
  })
  const field = await screen.findByRole('textbox', { name: 'Name this scene' })
  expect(document.activeElement).toBe(field)
  // The check gets the trimmed text: `   a` is four characters long but counts as one, so it is
  // refused.
  await userEvent.keyboard('   {Enter}a{Enter}')
  expect(await screen.findByText('Use at least 3 characters.')).toBeTruthy()
  await userEvent.keyboard('bc {Enter}')
  await expect(name).resolves.toBe('abc')

  const reason = askText('Why?')
  await screen.findByRole('textbox', { name: 'Why?' })
  await press('Cancel')
  await expect(reason).resolves.toBeNull()
})
