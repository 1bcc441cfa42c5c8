/*
 * Tests the row menu, the card's preview mark, and the panel's link to the console and its
 * refresh. Each test renders into a workspace built by `workspaceWith`: a real library over a
 * replaceable `load`, live values for dialog and view, and a stage whose actions are mocks. Tests
 * then look at the screen, the dialog value or the calls the stage received.
 */
import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { enterPhoneApp } from '@/lib/platform/testing/fakeNativeRuntime'
import { collectToasts } from '@/lib/testing/collectToasts'
import type { ShownElement } from '../../layer/ElementStage'
import { createElementLibrary } from '../../library/ElementLibrary'
import type { LibrarySource } from '../../library/ElementLibraryStore'
import {
  ElementWorkspaceContext,
  type CreationChoices,
  type ElementWorkspace,
  type LibraryDialog,
} from '../ElementWorkspace'
import { ElementMenu } from './ElementMenu'
import { ElementsPanel } from './ElementsPanel'
import { StudioElementCard } from './StudioElementCard'

afterEach(cleanup)

/**
 * Builds everything anew on each call, so no test sees another's library or stage. `shown` is what
 * the stage starts with.
 */
function workspaceWith(
  shown: readonly ShownElement[] = [],
  load: LibrarySource['load'] = async () => ({ folders: [], elements: [] }),
) {
  // Resolves to false, as if the stage had not shown the element; the first test below gets its
  // toast that way.
  const activateAndConfirm = vi.fn<ElementWorkspace['stage']['activateAndConfirm']>(async () => false)
  const workspace: ElementWorkspace = {
    library: createElementLibrary({ load, access: 'editor' }),
    stage: { ...createLive(shown), activateElement: vi.fn(), activateAndConfirm, deactivateElement: vi.fn() },
    dialog: createLive<LibraryDialog | null>(null),
    view: createLive<ReturnType<ElementWorkspace['view']['get']>>({ expanded: [], selectedId: null }),
    withheldKinds: createLive([]),
    creationChoices: createLiveRecord<CreationChoices>({ folderId: null, brandKitId: null, tone: null }),
    streamTopic: '',
    signIn: vi.fn(),
  }
  return { workspace, activateAndConfirm }
}

/**
 * Opens the menu by keyboard and returns the two places where a preview can end up: the stage mock
 * and the dialog value.
 */
function openMenu(type: string) {
  const { workspace, activateAndConfirm } = workspaceWith()
  render(
    <ElementWorkspaceContext value={workspace}>
      <ElementMenu element={{ id: 'p', type, name: 'Tea' }} isEditable isShared={false} onRename={vi.fn()} />
    </ElementWorkspaceContext>,
  )
  fireEvent.keyDown(screen.getByRole('button', { name: 'Tea actions' }), { key: 'Enter' })
  return { activateAndConfirm, dialog: workspace.dialog }
}

// A poll has no entry in `PREVIEW_DIALOGS`, so its preview goes to the stage.
it('says why a preview does not show beside a live element of its type', async () => {
  const toasts = collectToasts()
  const { activateAndConfirm } = openMenu('poll')
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Preview (only you)' }))
  // The toast follows an awaited answer from the stage, so it is not there right after the click.
  await waitFor(() => expect(toasts.shown).toHaveLength(1))
  expect(activateAndConfirm).toHaveBeenCalledWith(expect.objectContaining({ id: 'p' }), { broadcast: false })
})

// A sound effect has a preview dialog, and its entry is therefore called 'Preview' without '(only
// you)'.
it('lets a host listen to a sound effect without putting it on a stage', async () => {
  const { activateAndConfirm, dialog } = openMenu('sound_effect')
  fireEvent.click(await screen.findByRole('menuitem', { name: 'Preview' }))
  expect(dialog.get()).toMatchObject({ name: 'preview', element: { id: 'p' } })
  expect(activateAndConfirm).not.toHaveBeenCalled()
})

// The number is how often the mark is expected: once for a poll, not at all for a prompter in the
// same position.
it.each([
  ['poll', 1],
  ['prompter', 0],
])('a %s that only its host sees is marked as a preview %i times', (type, count) => {
  const element = { id: 'p', type, name: 'Tea', data: {} }
  const { workspace } = workspaceWith([{ element, isStaged: true }])
  render(
    <ElementWorkspaceContext value={workspace}>
      <StudioElementCard element={element} />
    </ElementWorkspaceContext>,
  )
  // `queryAllByText` returns an empty list where `getAllByText` would throw, so a count of 0 can
  // be checked.
  expect(screen.queryAllByText('Preview only')).toHaveLength(count)
})

it.each(['browser', 'phone app'])(
  'opens the console beside a meeting where there is a second window: %s',
  (host) => {
    // Has to come before rendering, because the header asks for the platform while it renders.
    if (host === 'phone app') enterPhoneApp('ios')
    render(
      <ElementWorkspaceContext value={workspaceWith().workspace}>
        <ElementsPanel />
      </ElementWorkspaceContext>,
    )
    const wayThere = screen.queryByRole('button', { name: 'Open the library in the console' })
    expect(wayThere !== null).toBe(host === 'browser')
  },
)

// `load` reads `name` at each call, so changing the variable plays the part of an edit made in the
// console.
it('shows what was changed in the console once its host is back at the meeting', async () => {
  let name = 'January'
  const { workspace } = workspaceWith([], async () => ({ folders: [{ id: 'f', name }], elements: [] }))
  render(
    <ElementWorkspaceContext value={workspace}>
      <ElementsPanel />
    </ElementWorkspaceContext>,
  )
  // Waiting for the old name first shows that the new one comes from a second read.
  await screen.findByText('January')
  name = 'February'
  // Focus on the window stands for the host's return to the meeting.
  fireEvent.focus(window)
  await screen.findByText('February')
})
