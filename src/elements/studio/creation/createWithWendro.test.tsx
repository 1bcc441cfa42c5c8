/*
 * Runs createWithWendro against a real element library with a faked API and a mocked stage. Each
 * test picks the kind that the model answers with, then checks the toasts, the dialog and the kept
 * request. Between them the cases cover an element that is shown, one that is only saved, one that
 * opens in its editor first, and requests that store nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi } from '@/lib/testing/fakeApi'
import { createElementLibrary } from '../../library/ElementLibrary'
import type { CreationChoices, ElementWorkspace, LibraryDialog } from '../ElementWorkspace'
import { createWithWendro } from './createWithWendro'

beforeEach(() => void vi.clearAllMocks())
afterEach(() => vi.unstubAllGlobals())

function open(kind: string) {
  // The model's reply is JSON inside a string, as the generator reads it. Every other request gets
  // its own body back with the id e1, so a stored element shows what was sent.
  const sent = fakeApi({
    'POST /integrations/invoke-llm': () => ({ response: JSON.stringify({ type: kind, name: 'Hello' }) }),
    '*': ({ body }) => ({ id: 'e1', ...(body as object) }),
  })
  // The stage accepts the first element and declines later ones, and polls are withheld. The tests
  // below rely on both.
  const workspace: ElementWorkspace = {
    library: createElementLibrary({ load: async () => ({ folders: [], elements: [] }), access: 'editor' }),
    stage: {
      ...createLive([]),
      activateElement: vi.fn(),
      activateAndConfirm: vi.fn().mockResolvedValueOnce(true).mockResolvedValue(false),
      deactivateElement: vi.fn(),
    },
    dialog: createLive<LibraryDialog | null>({ name: 'create' }),
    view: createLive<ReturnType<ElementWorkspace['view']['get']>>({ expanded: [], selectedId: null }),
    withheldKinds: createLive(['poll'] as const),
    creationChoices: createLiveRecord<CreationChoices>({ folderId: null, brandKitId: null, tone: null }),
    streamTopic: '',
    signIn: vi.fn(),
  }
  const generate = (folderId = 'f1') =>
    createWithWendro(workspace, { prompt: ' Hi ', intent: null, folderId })
  return { sent, workspace, generate }
}

test('an element that arrives after its dialog was closed goes on stage, and the next dialog stays', async () => {
  const toasts = collectToasts()
  const { workspace, generate } = open('talking_point')
  // Not awaited yet: the call has already noted the open dialog when it reaches its first await,
  // so the next line swaps the dialog while the request is running.
  const made = generate()
  workspace.dialog.set({ name: 'create' })
  expect(await made).toBe(true)
  expect(workspace.stage.activateAndConfirm).toHaveBeenCalledWith(
    expect.objectContaining({
      id: 'e1',
      data: expect.objectContaining({ text: 'Hello', wendro_prompt: 'Hi' }),
    }),
  )
  // The new dialog has the same content as the old one but is another object, and that alone must
  // keep it open.
  expect(workspace.dialog.get()).not.toBeNull()
  // The stage is full, so the next element is only saved.
  await generate()
  expect(toasts.descriptions()).toEqual(['Added to the meeting and saved.', 'Saved to your elements.'])
})

test.each([
  ['a checkout without a price is not given away', 'checkout'],
  ['a board of invented people tops no stage', 'leaderboard'],
  ['nobody invented can win', 'spin_wheel'],
])('%s: the editor opens first', async (_, kind) => {
  const { workspace, generate } = open(kind)
  expect(await generate()).toBe(true)
  expect(workspace.stage.activateAndConfirm).not.toHaveBeenCalled()
  expect(workspace.dialog.get()).toMatchObject({ name: 'edit', element: { id: 'e1' }, autoLaunch: true })
})

test.each([
  ['cta', '', 'Choose a folder first'],
  ['contract', 'f1', 'Open the contract library'],
  ['poll', 'f1', 'Could not create that element'],
])('a %s in folder "%s" is not stored: %s', async (kind, folderId, title) => {
  const toasts = collectToasts()
  const { sent, workspace, generate } = open(kind)
  expect(await generate(folderId)).toBe(false)
  // Calls to the model are left out of the count, since a contract or a poll is recognized only
  // from its answer. The missing folder is refused before any call.
  expect(sent.filter(({ path }) => !path.endsWith('invoke-llm'))).toEqual([])
  expect(toasts.titles()).toEqual([title])
  expect(workspace.dialog.get()).not.toBeNull()
})

test.each([
  ['talking_point', 'Hi', ''],
  ['poll', 'Hi', 'Hi'],
  ['poll', 'Next', 'Next'],
])(
  'a request that fails is in the next dialog, unless the host writes another (%s)',
  async (kind, next, kept) => {
    collectToasts()
    const { workspace, generate } = open(kind)
    const { creationChoices } = workspace
    const write = (prompt: string) => creationChoices.patch({ unsent: { prompt } })
    write('Hi')
    const made = generate()
    // Checked before awaiting, because the request must leave the store at once and not when the
    // answer arrives.
    expect(creationChoices.get().unsent).toBeNull()
    // An empty prompt stands for a host who wrote nothing new. For a poll, which fails, '' gives
    // way to the old 'Hi' while 'Next' is kept; for a talking point, which succeeds, '' stays.
    write(next === 'Hi' ? '' : next)
    await made
    expect(creationChoices.get().unsent?.prompt).toBe(kept)
  },
)
