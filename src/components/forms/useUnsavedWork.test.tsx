/*
 * Drives the hook through a real `BrowserRouter` and the DOM's own history, with `unsavedWork` as
 * the shared registry of held work. Each test starts on the section that shows the editor, tries a
 * way out, then checks the address, the editor and how often the question came. The answers come
 * from a queue, so a test fills it before it leaves.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { useState } from 'react'
import { BrowserRouter, Link, useNavigate, useSearchParams } from 'react-router'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { watchHistorySteps } from '@/lib/guards/historySteps'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { askToLeave } from '@/lib/guards/waysOut'
import { useUnsavedWork } from './useUnsavedWork'

const answers: boolean[] = []
/**
 * An empty queue answers "no", so a question that a test did not prepare for keeps the editor
 * open. The function is created once because the hook holds the work again whenever `ask` changes.
 */
const ask = vi.fn<() => Promise<boolean>>(async () => answers.shift() ?? false)
const signOut = vi.fn<() => void>()

function Editor() {
  const [isUnsaved, setIsUnsaved] = useState(true)
  const [isOpen, setIsOpen] = useState(true)
  // The cross hides the output but leaves this component mounted. Without `isOpen` here the work
  // would still be held and the next link would ask again.
  const leave = useUnsavedWork(isUnsaved && isOpen, ask)
  return (
    <>
      {isOpen && <output>editor</output>}
      <button onClick={() => setIsUnsaved(false)}>save</button>
      <button onClick={() => void leave(() => setIsOpen(false))}>cross</button>
    </>
  )
}

function Page() {
  const navigate = useNavigate()
  // `setQuery` replaces the whole query, so "sidebar" and "staff tab" unmount the editor, while
  // "action" keeps `tab=contracts` and the editor with it. The hook also redraws the page after a
  // move, which the reads of the global `location` below depend on.
  const [query, setQuery] = useSearchParams()
  return (
    <>
      <Link to="/Agency">link</Link>
      <button onClick={() => void navigate('/Login', { replace: true })}>page</button>
      <button onClick={() => setQuery({ tab: 'rooms' })}>sidebar</button>
      <button onClick={() => setQuery({ tab: 'contracts', action: 'invite' })}>action</button>
      <button onClick={() => setQuery({ tab: 'contracts', platformTab: 'users' })}>staff tab</button>
      <button onClick={() => void askToLeave(signOut)}>sign out</button>
      {location.pathname === '/Dashboard' &&
        query.get('tab') === 'contracts' &&
        !query.has('platformTab') && <Editor />}
    </>
  )
}

/** Another form on the same page, which is still there after a move to another section. */
function Note({ question }: { question: typeof ask }) {
  useUnsavedWork(true, question)
  return null
}

/**
 * `fireEvent` returns false when a handler prevented the event, so false means that the browser
 * would ask before closing.
 */
const closesAtOnce = () => fireEvent(window, new Event('beforeunload', { cancelable: true }))
const press = (name: string) => fireEvent.click(screen.getByText(name))
const isOpen = () => screen.queryByText('editor') !== null
const address = () => location.pathname + location.search
const OWN = '/Dashboard?tab=contracts'

beforeAll(watchHistorySteps)
beforeEach(() => {
  answers.length = 0
  vi.clearAllMocks()
  // The router keeps its position in `idx` of the history state. Two numbered entries give Back a
  // step from 1 to 0 that stays inside the page.
  history.pushState({ idx: 0 }, '', '/Dashboard?tab=orders')
  history.pushState({ idx: 1 }, '', OWN)
  render(<Page />, { wrapper: BrowserRouter })
})
// Unmounting comes first, since it is what releases the held work; an entry left after it would
// leak into the next test.
afterEach(() => {
  cleanup()
  expect(unsavedWork.size).toBe(0)
})

test.each([
  ['a link', () => press('link'), () => address() === '/Agency'],
  ['a page that takes the place of this one', () => press('page'), () => address() === '/Login'],
  ['another section', () => press('sidebar'), () => address() === '/Dashboard?tab=rooms'],
  [
    'another tab of the staff console',
    () => press('staff tab'),
    () => address() === `${OWN}&platformTab=users`,
  ],
  ['Back', () => history.back(), () => address() === '/Dashboard?tab=orders'],
  ['signing out', () => press('sign out'), () => signOut.mock.calls.length === 1],
  ['the cross', () => press('cross'), () => !isOpen()],
])('%s asks, and is taken only when the work may be lost', async (_way, leave, hasLeft) => {
  // The first attempt is refused and the second, made in the same way, is allowed.
  answers.push(false, true)
  leave()
  await waitFor(() => expect(ask).toHaveBeenCalledTimes(1))
  // Back changes the address before anyone can answer, so the test waits for the refused step to
  // be undone.
  await waitFor(() => expect(address()).toBe(OWN))
  // Lets pending promises and state updates finish, so that a departure that comes late would
  // still fail the next check.
  await act(async () => {})
  expect([isOpen(), hasLeft()]).toEqual([true, false])

  leave()
  await waitFor(() => expect(hasLeft()).toBe(true))
  expect(ask).toHaveBeenCalledTimes(2)
  // The link belongs to the page and outlives the editor. A third question here would mean that
  // the work was still held.
  press('link')
  expect(ask).toHaveBeenCalledTimes(2)
})

test('nothing asks about work that is saved, or on a move that leaves the editor where it is', async () => {
  expect(closesAtOnce()).toBe(false)
  press('action')
  expect(address()).toBe(`${OWN}&action=invite`)
  // The step back leads to the same section, but may close what the editor stands in.
  history.back()
  // The queue is empty, so the answer is "no" and the step back is reversed to the address with
  // `action=invite`.
  await waitFor(() => expect(ask).toHaveBeenCalledTimes(1))
  await waitFor(() => expect(address()).toBe(`${OWN}&action=invite`))
  press('save')
  expect(closesAtOnce()).toBe(true)
  press('link')
  expect(address()).toBe('/Agency')
  expect(ask).toHaveBeenCalledTimes(1)
})

test('each question comes once, one "no" keeps all forms, and a form that is still there after the move is held again', async () => {
  // Removes the page from `beforeEach`, so that all three forms stand under one router.
  cleanup()
  const askNote = vi.fn<() => Promise<boolean>>(async () => true)
  // Both notes register under their own ids but share one question, which is why three held forms
  // lead to two questions.
  const notes = [1, 2].map((key) => <Note key={key} question={askNote} />)
  render([<Page key="page" />, ...notes], { wrapper: BrowserRouter })
  press('sidebar')
  await waitFor(() => expect(ask).toHaveBeenCalledTimes(1))
  await act(async () => {})
  expect([askNote.mock.calls.length, unsavedWork.size, isOpen()]).toEqual([1, 3, true])

  answers.push(true)
  press('sidebar')
  await waitFor(() => expect(isOpen()).toBe(false))
  // The second attempt adds one call for the two notes, making 2. The editor is gone, and the
  // notes are held again because the location changed.
  expect([askNote.mock.calls.length, unsavedWork.size]).toEqual([2, 2])
  // A live room removes people in this way.
  unsavedWork.clear()
  press('link')
  expect([address(), askNote.mock.calls.length]).toEqual(['/Agency', 2])
})
