/*
 * Checks the library tab, shipping and the filing of loose elements against a fake server. openTab
 * builds a tab over two elements, where changes to the first are stored and changes to the second
 * are refused. The tests compare what the tab shows, what was sent and which toasts came up. Some
 * look at the store before awaiting a change, to see the state shown ahead of the server's answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { logger } from '@/lib/logging/logger'
import { clearAuthStore, setAuthToken } from '@/lib/session/tokenStore'
import { collectToasts } from '@/lib/testing/collectToasts'
import { fakeApi, refusal, tokenOf } from '@/lib/testing/fakeApi'
import { elementFolderIdOrNull, type LibraryElement } from '../../records/common/elementRecord'
import { shipElement } from '../drafting/shipElement'
import { createDemoFolderBackfill } from './backfillDemoFolder'
import { createConsoleLibrary } from './consoleLibrary'
import { LibraryTab } from './LibraryTab'
import { pickShipFolderId } from './viewItems'

/**
 * Each id is one letter repeated 24 times. GONE is in none of the folder lists here, so as a
 * folder id it points nowhere.
 */
const [ONE, TWO, SHOW, IDEAS, DEMO, GONE] = ['a', 'b', 'c', 'd', 'e', 'f'].map((letter) =>
  letter.repeat(24),
) as [string, string, string, string, string, string]
const FOLDERS = [
  { id: SHOW, name: 'Show' },
  { id: IDEAS, name: 'Ideas' },
]
let toasts: ReturnType<typeof collectToasts>

beforeEach(() => {
  setAuthToken(tokenOf('me'), { remember: true })
  toasts = collectToasts()
  vi.spyOn(logger, 'error').mockReturnValue()
})
afterEach(clearAuthStore)

/** A tab over two elements, of which the server lets only the first be changed. */
async function openTab(first: AnyRecord = {}) {
  // Fields of first come last and so replace the defaults; undefined takes an id or folder away.
  const stored = [
    { id: ONE, type: 'timer', name: 'One', folder_id: SHOW, ...first },
    { id: TWO, type: 'timer', name: 'Two', folder_id: SHOW },
  ]
  const sent = fakeApi({
    'GET /entities/element': () => stored,
    'GET /entities/element-folder': () => FOLDERS,
    'POST /entities/element': () => ({ id: GONE }),
    // Writes into stored, so a later GET returns the changed element.
    [`PUT /entities/element/${ONE}`]: ({ body }) => Object.assign(stored[0] ?? {}, body),
    [`PUT /entities/element/${TWO}`]: () => refusal(403),
  })
  const tab = new LibraryTab(createConsoleLibrary())
  await tab.library.store.loaded()
  // A function, so that each call reads the store as it is at that moment.
  const elements = () => tab.library.store.get().elements as [LibraryElement, LibraryElement]
  return { tab, sent, stored, elements }
}

test('a bulk move that fails half way says so once, stays open and shows what is stored', async () => {
  const { tab, elements } = await openTab()
  tab.dialog.set({ name: 'move-selected', elements: elements() })
  // Not awaited yet, so that the next line sees both elements already moved.
  const moving = tab.moveAll(elements(), IDEAS)
  expect(elements().map(elementFolderIdOrNull)).toEqual([IDEAS, IDEAS])
  await moving
  // The server took the first move and refused the second, which falls back to SHOW.
  expect(elements().map(elementFolderIdOrNull)).toEqual([IDEAS, SHOW])
  expect([toasts.shown.length, tab.dialog.get()?.name, tab.view.get().scope]).toEqual([
    1,
    'move-selected',
    'all',
  ])
})

test('folders of one name are told apart by their rooms', async () => {
  // Two folders share a name and get their room in front; Show is unique, so its room is left out.
  const folders = [
    { id: ONE, name: 'My Elements', roomName: 'Glazing' },
    { id: TWO, name: 'My Elements', roomName: 'Kilns' },
    { id: SHOW, name: 'Show', roomName: 'Kilns' },
  ]
  fakeApi({ 'GET /entities/element': () => [], 'GET /entities/element-folder': () => folders })
  const tab = new LibraryTab(createConsoleLibrary())
  await tab.library.store.loaded()
  const names = folders.map(({ id }) => tab.folderName(id))
  expect(names).toEqual(['Glazing · My Elements', 'Kilns · My Elements', 'Show'])
})

test('nothing is asked of the server about an element that came without an id, or saved without a folder', async () => {
  const { tab, sent, elements } = await openTab({ id: undefined, folder_id: undefined })
  const element = elements().find(({ id }) => !id)!
  // Loading has already sent requests, so only those after this count matter.
  const asked = sent.length
  await tab.remove(element)
  await tab.move(element, IDEAS)
  // The second element has an id, yet the whole batch is held back.
  await tab.moveAll(elements(), IDEAS)
  await tab.copy(element, IDEAS)
  await tab.star(element)
  // There is no folder to save into, and the error is marked as already told to the user.
  await expect(tab.save(element, { name: 'New' })).rejects.toMatchObject({ reportedToUser: true })
  expect([sent.length - asked, toasts.titles()]).toEqual([
    0,
    [
      'Unable to delete this element because its ID is missing.',
      'Unable to move this element because its ID is missing.',
      'Unable to move the selected elements because their IDs are missing.',
      'Unable to copy this element because its ID is missing.',
      'Unable to favorite this element because its ID is missing.',
      'Choose a folder before creating an element.',
    ],
  ])
})

test('a refused favorite loses its star again', async () => {
  const { tab, elements } = await openTab()
  const starring = tab.library.elements.toggleFavorite(elements()[1])
  expect(elements()[1].is_favorite).toBe(true)
  await starring
  expect(elements()[1].is_favorite).toBeFalsy()
  expect(toasts.titles()).toEqual(["You don't have permission to favorite this element."])
})

test('a folder that a colleague has filled meanwhile is not deleted as an empty one', async () => {
  const { tab, stored } = await openTab()
  // Changed after the tab has loaded, as a colleague's move would be; removeFolder has to notice
  // it.
  stored[0]!.folder_id = IDEAS
  await tab.removeFolder({ id: IDEAS })
  expect(toasts.titles()).toEqual(['Move 1 element before deleting this folder.'])
})

test('a folder counts as full also when only an element’s data names it, and a copy leaves that name behind', async () => {
  // Without a folder_id, the folder is named just by folderId inside data.
  const { tab, sent, elements } = await openTab({ folder_id: undefined, data: { folderId: IDEAS } })
  await tab.removeFolder({ id: IDEAS })
  expect(toasts.titles()).toEqual(['Move 1 element before deleting this folder.'])
  await tab.copy(elements()[0], SHOW)
  const copy = sent.find(({ method }) => method === 'POST')?.body
  expect(copy).toMatchObject({ name: 'One (Copy)', folder_id: SHOW })
  // Searching the whole body as text finds the old folder id at any depth.
  expect(JSON.stringify(copy)).not.toContain(IDEAS)
})

// A plain element is edited, a shared copy previewed, and one whose folder is unknown has to be
// moved first.
test.each([
  [{}, 'edit'],
  [{ sharedSourceElementId: TWO }, 'preview'],
  [{ folder_id: GONE }, 'move'],
])('editing an element with %o opens the dialog "%s"', async (fields, name) => {
  const { tab, elements } = await openTab(fields)
  tab.edit(elements()[0])
  expect(tab.dialog.get()?.name).toBe(name)
})

test('an element of a pack shows the pack’s settings under its own edits', async () => {
  // The label is set in both places and the outer one wins; durationMinutes exists only in config
  // and is lifted out of it.
  const { elements } = await openTab({
    data: { template_id: 'x', label: 'Mine', config: { label: 'Pack', durationMinutes: 3 } },
  })
  expect(elements()[0].data).toMatchObject({ label: 'Mine', durationMinutes: 3 })
})

test('a draft goes to the chosen folder, else to "Demo", else to the only one; without one nothing is asked', async () => {
  // Spaces and lower case do not keep a folder from counting as Demo.
  const withDemo = [...FOLDERS, { id: DEMO, name: ' demo ' }]
  // In turn: the chosen folder exists; the chosen one is unknown, so Demo is taken; nothing is
  // chosen and there is just one folder.
  expect([
    pickShipFolderId(withDemo, IDEAS),
    pickShipFolderId(withDemo, GONE),
    pickShipFolderId(FOLDERS.slice(1), null),
  ]).toEqual([IDEAS, DEMO, IDEAS])
  // This tab has two folders, neither chosen nor called Demo, so shipping ends before its first
  // note and the log stays empty.
  const { tab } = await openTab()
  expect([await shipElement(tab, { prompt: 'A poll', intent: null }), tab.log.get()]).toEqual([false, []])
  expect(toasts.titles()).toEqual(['Choose a folder before shipping an element.'])
})

/**
 * Both elements are loose: one names no folder, the other one that is not in the list. The Demo
 * folder is read-only, so a new one has to be created.
 */
const LOOSE = {
  folders: [{ id: SHOW, name: 'Demo', readOnly: true }],
  elements: [
    { id: ONE, type: 'cta' },
    { id: TWO, type: 'cta', folder_id: GONE },
  ],
}

function fakeBackfillApi(onFirstMove = () => {}) {
  return fakeApi({
    'POST /entities/element-folder': () => ({ id: DEMO }),
    [`PUT /entities/element/${ONE}`]: () => (onFirstMove(), {}),
    [`PUT /entities/element/${TWO}`]: () => ({}),
  })
}

test('loose elements are filed once, into a "Demo" folder that takes them', async () => {
  const sent = fakeBackfillApi()
  const backfill = createDemoFolderBackfill()
  // Two calls at once and one afterwards: the first files and returns true, the others return
  // false and send nothing more.
  expect([...(await Promise.all([backfill(LOOSE), backfill(LOOSE)])), await backfill(LOOSE)]).toEqual([
    true,
    false,
    false,
  ])
  expect(sent.map(({ body }) => body)).toMatchObject([
    { name: 'Demo', order: -1000 },
    { folder_id: DEMO },
    { folder_id: DEMO },
  ])
})

test('filing stops for good when somebody else signs in', async () => {
  const sent = fakeBackfillApi(() => setAuthToken(tokenOf('other'), { remember: true }))
  const backfill = createDemoFolderBackfill()
  await expect(backfill(LOOSE)).rejects.toMatchObject({ backfillStep: 'move' })
  // The two requests are the new folder and the first move; the second element is not sent,
  // neither then nor by the later call.
  expect([await backfill({ ...LOOSE, elements: LOOSE.elements.slice(1) }), sent.length]).toEqual([false, 2])
})
