/*
 * Tests the workspace panel through its tabs and fields: editing in place, refused edits, drafts,
 * dropping notes, following the assistant and showing a view to everyone. Most tests render
 * through `open`, look at the calls that reach the mocked `edit`, and use `works` to play a change
 * made by the assistant while the panel is open. The last test calls the comparison of two
 * workspaces directly.
 */
import { act, cleanup, fireEvent, render, screen, waitFor, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { MotionGlobalConfig } from 'motion/react'
import { afterEach, expect, test, vi } from 'vitest'
import { completeOxaWorkspace, type OxaWorkspace } from '@protocol/oxa/workspace'
import { createLive } from '@/lib/live/Live'
import { OxaLiveProvider } from '../live/session/oxaPresence'
import type { OxaSession } from '../live/session/OxaSession'
import { OxaWorkspacePanel, type WorkspaceAssistant } from './OxaWorkspacePanel'
import { showOxaWorkspaceView } from './viewMemory'
import { diffOxaWorkspace } from './workspacePulse'

// Every drawing fails here, so the diagram view has to list a diagram's nodes as text, which is
// what the diagram test looks for.
vi.mock('./diagrams/diagramRenderer', () => ({
  startDiagramRenderer: () => () => Promise.reject(new Error('No')),
}))
// Motion then jumps to its end states, so the assertions need not wait for animations.
MotionGlobalConfig.skipAnimations = true
afterEach(cleanup)

/**
 * The note names a section that does not exist, and the only to-do is already done. The tests of
 * loose notes and of archive tabs depend on this.
 */
const WORKSPACE = completeOxaWorkspace({
  board: {
    title: '',
    sections: [{ id: 's', title: 'Later' }],
    notes: [{ id: 'n', sectionId: 'gone', text: 'Tour' }],
  },
  todos: [{ id: 't', text: 'Call', done: true }],
})
/**
 * Gives each `open` a meeting of its own. The last tab is remembered by meeting, so a shared id
 * would let one test choose the starting tab of the next.
 */
let meetings = 0

/**
 * Renders the panel with rights to edit unless `more` says otherwise. The returned `works` renders
 * it again as busy, with `change` laid over the original WORKSPACE, so changes from an earlier
 * `works` call do not add up.
 */
function open(more: Partial<WorkspaceAssistant> = {}, archived = false) {
  const edit = vi.fn()
  const assistant = { meetingId: `m${++meetings}`, workspace: WORKSPACE, canCommand: true, edit, ...more }
  const { rerender } = render(<OxaWorkspacePanel assistant={assistant} archived={archived} />)
  const works = (change: Partial<OxaWorkspace>) =>
    rerender(
      <OxaWorkspacePanel
        assistant={{ ...assistant, state: { mood: 'working' }, workspace: { ...WORKSPACE, ...change } }}
      />,
    )
  return { edit, works, meetingId: assistant.meetingId }
}

const tab = (name: string) => screen.getByRole('tab', { name: new RegExp(name) })
const currentTab = () => screen.getByRole('tab', { selected: true })

test('a note is edited in place; an emptied, unchanged or abandoned text sends nothing', async () => {
  const { edit } = open()
  // In order: the text is emptied, left the same apart from spaces, abandoned with Escape, and
  // really changed. Only the last may send an edit.
  for (const keys of ['{Backspace}{Enter}', ' Tour {Enter}', 'Other{Escape}', 'Demo{Enter}']) {
    await userEvent.click(screen.getByLabelText('Edit note'))
    await userEvent.keyboard(keys)
  }
  expect(edit.mock.calls).toEqual([['board_update', { id: 'n', text: 'Demo' }]])
})

test('somebody who only looks at a text leaves what others have made of it meanwhile', async () => {
  const { edit, works } = open()
  await userEvent.click(screen.getByLabelText('Edit note'))
  // The note changes while its field is open and untouched. Sending the field's old text on Enter
  // would undo the other person's work.
  works({ board: { ...WORKSPACE.board, notes: [{ id: 'n', text: 'Tour on Friday' }] } })
  await userEvent.keyboard('{Enter}')
  screen.getByText('Tour on Friday')
  expect(edit).not.toHaveBeenCalled()
})

test('two people who write in one note at once keep both texts', async () => {
  const { edit, works } = open()
  await userEvent.click(screen.getByLabelText('Edit note'))
  works({ board: { ...WORKSPACE.board, notes: [{ id: 'n', text: 'Tour on Friday' }] } })
  await userEvent.keyboard('Tour for press{Enter}')
  // Both sides differ from the text the field opened with, so neither replaces the other: the
  // room's version comes first and the typed one follows on a new line.
  expect(edit).toHaveBeenCalledWith('board_update', { id: 'n', text: 'Tour on Friday\nTour for press' })
})

test('a changed text that the room does not take is there when its field opens again', async () => {
  // The edit resolves with a refusal and does not reject, so the field has to look at the result
  // to know that the text was not taken.
  open({ edit: async () => ({ ok: false, error: 'timeout' }) })
  const openField = () => userEvent.click(screen.getByLabelText('Edit note'))
  const field = () => screen.getByLabelText<HTMLTextAreaElement>('Edit note')
  await openField()
  await userEvent.keyboard('Tour for press{Enter}')
  await openField()
  expect(field().value).toBe('Tour for press')
  // Escape gives up the kept text, so the next opening starts from the room's "Tour" again.
  await userEvent.keyboard('{Escape}')
  await openField()
  expect(field().value).toBe('Tour')
})

test('a text that is being changed when the panel goes is saved', async () => {
  const { edit } = open()
  await userEvent.click(screen.getByLabelText('Edit note'))
  await userEvent.keyboard('Tour for press')
  // Unmounts the panel with the field still open. No Enter was pressed, so the edit must come from
  // the unmounting itself.
  cleanup()
  expect(edit.mock.calls).toEqual([['board_update', { id: 'n', text: 'Tour for press' }]])
})

test('a new entry that is being written is added when the visit ends, and not when its tab closes', async () => {
  // The session id in this store stands for the visit. The panel reads it through the provider,
  // which lets the test end a visit without closing the panel first.
  const store = createLive({ state: { oxaSessionId: 'a' } })
  const edit = vi.fn()
  const assistant = { meetingId: 'visit', workspace: WORKSPACE, canCommand: true, edit }
  render(
    <OxaLiveProvider value={{ store } as unknown as OxaSession}>
      <OxaWorkspacePanel assistant={assistant} />
    </OxaLiveProvider>,
  )
  // The second round goes back to Board while "Call" is still in the field, which closes the to-do
  // tab. The check after the loop proves that this sends nothing.
  for (const words of ['Call', 'Send the offer']) {
    await userEvent.click(tab('Board'))
    await userEvent.click(tab('To-dos'))
    await userEvent.type(screen.getByLabelText('Add a to-do'), words)
  }
  expect(edit).not.toHaveBeenCalled()
  // Another session id means that the visit is over. After the unmounting exactly one entry may
  // have been sent, with the words last typed.
  store.set({ state: { oxaSessionId: 'b' } })
  cleanup()
  expect(edit.mock.calls).toEqual([['todos_update', { add: [{ text: 'Send the offer' }] }]])
})

test('a new entry that the room does not take is still in its field', async () => {
  open({ edit: async () => ({ ok: false, error: 'timeout' }) })
  await userEvent.click(tab('To-dos'))
  await userEvent.type(screen.getByLabelText('Add a to-do'), 'Send the offer{Enter}')
  // The refusal arrives asynchronously, so the text may return to the field only a moment after
  // Enter.
  await waitFor(() =>
    expect(screen.getByLabelText<HTMLInputElement>('Add a to-do').value).toBe('Send the offer'),
  )
})

test('a note whose section is gone is loose, and a drop moves it', () => {
  const { edit } = open()
  within(screen.getByRole('region', { name: 'Ideas' })).getByText('Tour')
  // The second id belongs to no note of this board, as with something dragged in from elsewhere,
  // and its drop must send nothing.
  for (const id of ['n', 'foreign'])
    fireEvent.drop(screen.getByRole('region', { name: 'Later' }), { dataTransfer: { getData: () => id } })
  expect(edit.mock.calls).toEqual([['board_update', { id: 'n', section: 's' }]])
})

test('the kind of a new note is chosen with the arrow keys', async () => {
  const { edit } = open()
  await userEvent.click(tab('Notes'))
  act(() => screen.getByRole('radio', { name: 'Topic' }).focus())
  // The left arrow moves from Topic to the question kind and Tab goes on to the text field. The
  // spaces around the text are trimmed before it is sent.
  await userEvent.keyboard('{ArrowLeft}{Tab} Why? {Enter}')
  expect(edit).toHaveBeenCalledWith('notes_update', { upsert: [{ kind: 'question', text: 'Why?' }] })
})

test('the panel follows her work, but not away from somebody who types', async () => {
  const { works } = open()
  // Only the to-dos differ from the starting workspace, so the panel should move to their tab
  // while the assistant is working.
  works({ todos: [{ id: 'new', text: 'Write' }] })
  expect(currentTab()).toBe(tab('To-dos'))
  // With the focus in a field the next change must not switch tabs. The plan is marked as unseen
  // instead.
  await userEvent.click(screen.getByLabelText('Add a to-do'))
  works({ todos: [], plan: { title: 'Launch', items: [{ id: 'p', title: 'Go' }] } })
  expect(currentTab()).toBe(tab('To-dos'))
  expect(tab('Plan').querySelector('[data-unseen]')).not.toBeNull()
})

test('a host puts the diagram in view on screen; one that cannot be drawn is listed', async () => {
  // Diagram a is the one on screen, so looking at b must offer to show it and not to stop showing.
  const diagrams = [{ id: 'b', nodes: [{ id: 'x', label: 'Alone' }] }, { id: 'a' }]
  const { edit, meetingId } = open({
    isManager: true,
    workspace: { ...WORKSPACE, diagrams, presented: { view: 'diagram', id: 'a' } },
  })
  // A request for another meeting must leave this panel on its tab; the next one carries the right
  // meeting and is followed.
  act(() => showOxaWorkspaceView('elsewhere', 'plan'))
  expect(currentTab()).toBe(tab('Board'))
  act(() => showOxaWorkspaceView(meetingId, 'diagram', 'b'))
  await screen.findByText('Alone')
  await userEvent.click(screen.getByText('Show everyone'))
  expect(edit).toHaveBeenCalledWith('present', { view: 'diagram', id: 'b' })
})

test('an archive has only tabs with content, and no controls without the right to edit', () => {
  // Being a manager is not enough for the controls when commands are not allowed. The to-do tab
  // stays because it has content, although it shows no number.
  open({ canCommand: false, isManager: true }, true)
  expect(screen.getAllByRole('tab').map(({ textContent }) => textContent)).toEqual(['Board1', 'To-dos'])
  expect(screen.queryByRole('button')).toBeNull()
})

test('new notes go before new to-dos in a pulse, and a removal makes none', () => {
  // None of these four ids is in the starting workspace, so all are new notes and new to-dos at
  // once. The pulse takes the board, names the last three and counts the first as one more.
  const notes = ['1', '2', '3', '4'].map((id) => ({ id, text: id }))
  const next = { ...WORKSPACE, board: { ...WORKSPACE.board, notes }, todos: notes }
  expect(diffOxaWorkspace(WORKSPACE, next)).toEqual({ view: 'board', notes: notes.slice(1), more: 1 })
  expect(diffOxaWorkspace(WORKSPACE, { ...WORKSPACE, todos: [] })).toBeNull()
})
