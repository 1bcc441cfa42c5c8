/*
 * Runs the element library against a list in memory and checks what ends up stored, shown and told
 * to the user. `open` connects both ends: loading clones the list, and updates write into it, so a
 * later load returns what was saved. Many tests play two editors: they keep an element as it was
 * opened, swap the stored one as a colleague would, and then save a draft made from the old copy.
 * What the draft left as it was opened must not overwrite the colleague's change.
 */
import { afterEach, expect, it, vi } from 'vitest'
import { recordOf, type AnyRecord } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { normalizeApiRecord } from '@/lib/api/recordSpellings'
import { confirmDialog } from '@/lib/dialogs/confirmDialog'
import { collectToasts } from '@/lib/testing/collectToasts'
import { readAuction } from '../records/auction/auction'
import type { ElementFolder, LibraryElement } from '../records/common/elementRecord'
import { readLeadCapture } from '../records/lead-form/leadCapture'
import { readAudio } from '../records/media/audio'
import { readCheckout } from '../records/selling/checkout'
import { normalizeProductShowcase } from '../records/showcase/productShowcase'
import { readSpinWheelDraft } from '../records/wheel/wheelDraft'
import { createElementLibrary } from './ElementLibrary'
import type { LibrarySource } from './ElementLibraryStore'

// Every question is answered with yes, so deleting a folder goes on without a person.
vi.mock('@/lib/dialogs/confirmDialog', () => ({
  confirmDialog: vi.fn<() => Promise<boolean>>(async () => true),
}))
// Restoring gives apiClient its real methods back, and clearing forgets the calls of the mocked
// dialog, so that each test counts only its own.
afterEach(() => vi.restoreAllMocks().clearAllMocks())

/**
 * `more` is spread last and can therefore replace the type, folder or order given here.
 */
const inFolder = (id: string, order: number, more = {}): LibraryElement => ({
  id,
  type: 'timer',
  folder_id: 'f',
  order,
  ...more,
})

/** A library over records in memory; updates of the ids in `refused` fail. */
async function open(
  stored: LibraryElement[],
  { folders = [{ id: 'f' }] as ElementFolder[], access = 'editor' as LibrarySource['access'] } = {},
) {
  // It is looked up at each update, so a test can refuse an id after opening and allow it again
  // later. The fields of the entry, such as `status`, are laid over the error.
  const refused = new Map<string, object>()
  const { Element, ElementFolder } = apiClient.entities
  // The stored object is changed in place, which makes the next load return the update. An id that
  // is not stored changes a throwaway object and still succeeds.
  const update = vi.spyOn(Element, 'update').mockImplementation(async (id, fields) => {
    if (refused.has(id)) throw Object.assign(new Error('No'), refused.get(id))
    return Object.assign(stored.find((element) => element.id === id) ?? {}, fields) as never
  })
  const removeFolder = vi.spyOn(ElementFolder, 'delete').mockResolvedValue({})
  const library = createElementLibrary({
    access,
    // The clone keeps the library's copy apart from `stored`. Without it, an update in place would
    // also change the element that a test holds as opened.
    load: async () => structuredClone({ folders, elements: stored }),
  })
  await library.store.reload()
  // A function, because the store's value has to be read afresh after every save.
  const shown = () => library.store.get().elements
  return {
    ...library,
    shown,
    ids: () =>
      shown()
        .map(({ id }) => id)
        .join(''),
    refused,
    update,
    removeFolder,
  }
}

it('lays an edit over the newest stored data, and keeps the votes of a corrected option', async () => {
  // The inner `folder_id` is stale. It must vanish from the data, while the element's own
  // `folder_id` stays `f`.
  const data = {
    wendro_prompt: 'Tea?',
    folder_id: 'old',
    options: [
      { text: 'Yse', votes: 3 },
      { text: 'No', votes: 1 },
    ],
  }
  const { elements, shown } = await open([inFolder('a', 0, { type: 'poll', name: 'Tea', data })])
  const saved = vi.fn<(element: AnyRecord) => void>()
  elements.saved.subscribe(saved)
  // The element is handed over with empty data, so the prompt and the votes can only come from
  // what is stored. The first option keeps its 3 votes although its text changes from "Yse" to
  // "Yes".
  await elements.save({ id: 'a', type: 'poll', data: {} }, { options: [{ text: 'Yes' }, { text: 'No' }] })
  expect(shown()[0]).toMatchObject({ name: 'Tea', folder_id: 'f' })
  expect(shown()[0]?.data).toEqual({
    wendro_prompt: 'Tea?',
    options: [
      { text: 'Yes', votes: 3 },
      { text: 'No', votes: 1 },
    ],
  })
  expect(saved).toHaveBeenCalledOnce()
})

it('keeps an edit as a new element when a colleague has deleted the old one with its folder', async () => {
  const { elements, refused } = await open([], { folders: [] })
  const create = vi.spyOn(apiClient.entities.Element, 'create').mockResolvedValue({ id: 'b' })
  const toasts = collectToasts()
  // The first save meets a 404 and fails with a hint to save again, without creating anything. The
  // second try with the same element creates a new one. Its folder is gone too, so `folder_id`
  // becomes null although the draft still names `f`.
  refused.set('a', { status: 404 })
  const script = inFolder('a', 0, { type: 'prompter', name: 'Script', data: { text: 'Hello' } })
  const save = () => elements.save(script, { name: 'Script', text: 'Good evening', folder_id: 'f' })
  await expect(save()).rejects.toThrow()
  expect(toasts.shown[0]).toMatchObject({ description: expect.stringContaining('Save again') })
  expect(create).not.toHaveBeenCalled()
  await save()
  expect(create.mock.lastCall).toMatchObject([
    { type: 'prompter', name: 'Script', folder_id: null, data: { text: 'Good evening' } },
  ])
})

it('keeps what a colleague has edited meanwhile when an element is renamed', async () => {
  const { elements, shown, store } = await open([inFolder('a', 0, { name: 'Tea', data: { text: 'Old' } })])
  // Taken before the load is replaced, so it still carries the text "Old". The rename has to load
  // again first, or it would write that text back.
  const listed = shown()[0]!
  const load = vi.spyOn(store.source, 'load')
  const edited = inFolder('a', 0, { name: 'Tea', data: { text: 'New' } })
  load.mockImplementation(async () => ({ folders: [{ id: 'f' }], elements: [edited] }))
  // The spaces around the name are cut off, and the name is written both on the element and inside
  // its data.
  await elements.rename(listed, ' Coffee ')
  expect(apiClient.entities.Element.update).toHaveBeenCalledExactlyOnceWith('a', {
    name: 'Coffee',
    data: { text: 'New', name: 'Coffee' },
  })
})

it('keeps the price that a colleague has mended while somebody else had the checkout open', async () => {
  const [line, branding] = [{ id: 'l', name: 'Course' }, { companyName: 'Us' }]
  const download_url = 'https://example.com/course.zip'
  const checkout = (price: number) =>
    inFolder('a', 0, {
      type: 'checkout',
      name: 'Offer',
      data: { products: [{ ...line, price, download_url }], branding },
    })
  const stored = [checkout(9)]
  const { elements, shown } = await open(stored)
  // The copy this editor works from, with price 9. The colleague's 900 is stored only afterwards,
  // so the draft's 9 equals what was opened and counts as untouched: 900 stays.
  const opened = shown()[0]!
  stored[0] = checkout(900)
  await elements.save(opened, { ...readCheckout({ name: 'Offer', ...opened.data }), name: 'Better offer' })
  expect(shown()[0]).toMatchObject({ name: 'Better offer', data: { products: [{ price: 900 }], branding } })
  // This draft has no `download_url` although the opened product had one, which counts as a
  // removal. Its price is again the opened 9, so the stored 900 survives next to the new
  // description.
  const reworded = readCheckout({ products: [{ ...line, price: 9, description: 'All of it' }] })
  await elements.save(opened, { ...reworded })
  const [product] = readCheckout(shown()[0]?.data).products
  expect(product).toMatchObject({ price: 900, description: 'All of it' })
  expect(product, 'it was taken out').not.toHaveProperty('download_url')
  // Now the element is opened with 900 in it. A draft with 90 differs from that, so it is a real
  // change and wins.
  const [priced] = shown()
  await elements.save(priced!, { ...readCheckout({ products: [{ ...line, price: 90 }] }) })
  expect(shown()[0]).toMatchObject({ data: { products: [{ price: 90 }] } })
})

it('keeps the PayPal address that a colleague has replaced while somebody else added another way to pay', async () => {
  const checkout = (paypalEmail: string) => {
    const paymentMethods = [{ type: 'paypal', enabled: true, config: { paypalEmail } }, { type: 'manual' }]
    return inFolder('a', 0, { type: 'checkout', name: 'Offer', data: { paymentMethods } })
  }
  const stored = [checkout('left@example.com')]
  const { elements, shown } = await open(stored)
  // The draft is built from this older copy and enables both ways to pay. The list as a whole has
  // therefore changed, yet the configuration inside its first entry has not and must come from the
  // stored element.
  const opened = shown()[0]!
  stored[0] = checkout('here@example.com')
  const draft = readCheckout({ name: 'Offer', ...opened.data })
  const paymentMethods = draft.paymentMethods.map((method) => ({ ...method, enabled: true }))
  await elements.save(opened, { ...draft, paymentMethods })
  expect(readCheckout(shown()[0]?.data).paymentMethods).toEqual([
    { type: 'paypal', enabled: true, config: { paypalEmail: 'here@example.com' } },
    { type: 'manual', enabled: true, config: {} },
  ])
})

it('keeps the price of one product that a colleague has mended while somebody else described another', async () => {
  const showcase = (price: number) => {
    const products = [
      { id: 'tea', name: 'Tea', price },
      { id: 'cup', name: 'Cup', price: 4 },
    ]
    return inFolder('a', 0, { type: 'product_showcase', name: 'Shop', data: { products } })
  }
  const stored = [showcase(9)]
  const { elements, shown } = await open(stored)
  const opened = shown()[0]!
  // Only the price of `tea` changes here, while the draft changes only `cup`. The products have to
  // be compared one by one: taking the draft's whole list would bring the 9 back.
  stored[0] = showcase(90)
  const draft = normalizeProductShowcase({ name: 'Shop', ...opened.data })
  const products = draft.products.map((one) => (one.id === 'cup' ? { ...one, description: 'Blue' } : one))
  await elements.save(opened, { ...draft, products })
  expect(shown()[0]?.data).toMatchObject({ products: [{ price: 90 }, { price: 4, description: 'Blue' }] })
})

it('keeps the reserve that a colleague has mended while somebody else had the auction open', async () => {
  const auction = (prices: object) =>
    inFolder('a', 0, {
      type: 'auction',
      name: 'Vase',
      data: { starting_price: 100, item: { name: 'Vase' }, ...prices },
    })
  const stored = [auction({ reserve_price: 500, buy_now_price: 800 })]
  const { elements, shown } = await open(stored)
  const opened = shown()[0]!
  // Both prices rise tenfold behind the editor's back. The draft still holds 500 and 800, as
  // opened, and changes just the description and the duration.
  stored[0] = auction({ reserve_price: 5_000, buy_now_price: 8_000 })
  const draft = readAuction({ name: 'Vase', ...opened.data })
  await elements.save(opened, { ...draft, item: { ...draft.item, description: 'Ming' }, duration: 5 })
  expect(shown()[0]?.data).toMatchObject({
    reserve_price: 5_000,
    buy_now_price: 8_000,
    duration: 5,
    item: { description: 'Ming' },
  })
  // Null is a change like any other when the opened element had a reserve: it clears the 5,000 and
  // leaves the other price alone.
  await elements.save(shown()[0]!, { ...readAuction(shown()[0]?.data), reserve_price: null })
  expect(shown()[0]?.data).toMatchObject({ reserve_price: null, buy_now_price: 8_000 })
  // An amount and its unit belong together. The draft's 25 was entered as a fixed sum, while the
  // colleague has switched to 5 percent. If only the number were saved, 25 would turn into a
  // percentage, so the draft's `fixed` has to go with it.
  const inDollars = shown()[0]!
  stored[0] = auction({ bid_increment: 5, increment_type: 'percentage' })
  await elements.save(inDollars, { ...readAuction(inDollars.data), bid_increment: 25 })
  expect(shown()[0]?.data).toMatchObject({ bid_increment: 25, increment_type: 'fixed' })
})

it('keeps the script that a colleague has written while somebody else had the prompter open', async () => {
  const prompter = (script: string) =>
    inFolder('a', 0, { type: 'prompter', name: 'Intro', data: { name: 'Intro', script, speed: 2 } })
  const stored = [prompter('Hello')]
  const { elements, shown } = await open(stored)
  const opened = shown()[0]!
  // The longer script is stored after opening. The draft repeats the opened "Hello" and changes
  // only the speed from 2 to 3, so the longer script has to stay.
  stored[0] = prompter('Hello, and welcome to our third evening.')
  await elements.save(opened, { name: 'Intro', script: 'Hello', speed: 3 })
  expect(shown()[0]?.data).toMatchObject({ script: 'Hello, and welcome to our third evening.', speed: 3 })
  await elements.save(shown()[0]!, { name: 'Intro', script: '', speed: 3 })
  expect(shown()[0]?.data).toMatchObject({ script: '' })
})

it('keeps the volume and the folder that a colleague has chosen while somebody else renamed the sound', async () => {
  const sound = (volume: number) => {
    const data = recordOf(normalizeApiRecord(readAudio({ name: 'Tea', playback: { volume } })))
    return inFolder('a', 0, { type: 'audio', name: 'Tea', data })
  }
  const stored = [sound(80)]
  const { elements, shown } = await open(stored)
  const opened = shown()[0]!
  // The colleague changes the volume from 80 to 20 and moves the sound to `g`. The draft names
  // folder `f`, but that is where the sound was when opened, so it is no wish to move it back.
  stored[0] = { ...sound(20), folder_id: 'g' }
  await elements.save(opened, { ...readAudio(opened.data), name: 'Coffee', folder_id: 'f' })
  expect(shown()[0]).toMatchObject({ name: 'Coffee', folder_id: 'g', data: { playback: { volume: 20 } } })
  // The sound is now opened in `g`, so the same `f` differs from it and does move the sound.
  await elements.save(shown()[0]!, { folder_id: 'f' })
  expect(shown()[0]).toMatchObject({ folder_id: 'f' })
})

it("keeps a prize's coupon that a colleague has replaced while somebody else changed another prize", async () => {
  const wheel = (code: string) => {
    const rewards = [
      { id: 'tea', label: 'Tea', code },
      { id: 'cup', label: 'Cup' },
    ]
    return inFolder('a', 0, { type: 'spin_wheel', name: 'Wheel', data: { rewards } })
  }
  const stored = [wheel('OLD')]
  const { elements, shown } = await open(stored)
  const opened = shown()[0]!
  // The draft still carries the old code for `tea`. Because the prizes are matched singly, the new
  // weight of `cup` does not bring that code back.
  stored[0] = wheel('NEW')
  const draft = readSpinWheelDraft({ name: 'Wheel', ...opened.data })
  const rewards = draft.rewards.map((one) => (one.id === 'cup' ? { ...one, weight: 5 } : one))
  await elements.save(opened, { ...draft, rewards })
  expect(shown()[0]?.data).toMatchObject({ rewards: [{ code: 'NEW' }, { id: 'cup', weight: 5 }] })
})

it('keeps the address for leads that a colleague has replaced while somebody else reworded the thanks', async () => {
  const form = (webhookUrl: string) => {
    const data = readLeadCapture({ name: 'Form', submitBehavior: { webhookUrl, successMessage: 'Thanks' } })
    return inFolder('a', 0, { type: 'lead_capture', name: 'Form', data: recordOf(normalizeApiRecord(data)) })
  }
  const stored = [form('https://old.test')]
  const { elements, shown } = await open(stored)
  const opened = shown()[0]!
  // The address and the message sit in the same nested object. Comparing that object as a whole
  // would take the old address along with the new message, so the comparison has to go one level
  // deeper.
  stored[0] = form('https://new.test')
  const draft = readLeadCapture(opened.data)
  await elements.save(opened, {
    ...draft,
    submitBehavior: { ...draft.submitBehavior, successMessage: 'See you!' },
  })
  expect(readLeadCapture(shown()[0]?.data).submitBehavior).toMatchObject({
    webhookUrl: 'https://new.test',
    successMessage: 'See you!',
  })
})

it('tells of a refused save once, and hands it on as told', async () => {
  const toasts = collectToasts()
  const { elements, refused } = await open([inFolder('a', 0)])
  refused.set('a', { status: 403 })
  // The rejection carries a mark that the user has been told, by which a caller can avoid a second
  // message. The list of titles proves that there was exactly one.
  await expect(elements.save(inFolder('a', 0), {})).rejects.toMatchObject({ reportedToUser: true })
  expect(toasts.titles()).toEqual(["You don't have permission to do that"])
})

it.each([
  ['Only those who manage sales can change prices and discounts.', { status: 403, code: 'FOR_SELLERS' }],
  ['There is no space for more of these. Delete some that you no longer need.', { status: 413 }],
])('says in the platform’s words what another try would not change: %s', async (message, refusal) => {
  const toasts = collectToasts()
  const { elements, refused } = await open([inFolder('a', 0)])
  // The message comes with the refusal itself and must appear unchanged as the toast's
  // description, for the 403 with a code as well as for the 413.
  refused.set('a', { message, ...refusal })
  await expect(elements.save(inFolder('a', 0), {})).rejects.toMatchObject({ reportedToUser: true })
  expect(toasts.descriptions()).toEqual([message])
})

it('shows two quick drops at once, and never an order in between', async () => {
  const { elements, store, shown, ids } = await open([inFolder('a', 0), inFolder('b', 1), inFolder('c', 2)])
  // Not awaited on purpose: the new order has to be visible in the same tick, before anything is
  // stored.
  const first = elements.reorder(shown().toReversed())
  expect(ids()).toBe('cba')
  // Built from the order `cba` on the screen: the first element goes to the end, which gives
  // `bac`.
  const second = elements.reorder([...shown().slice(1), ...shown().slice(0, 1)])
  // Collects each order shown from here on. Neither the end of the first save nor a reload may
  // bring back `cba` or `abc`, so `bac` must remain the only entry.
  const seen = new Set([ids()])
  store.subscribe(() => seen.add(ids()))
  expect(await Promise.all([first, second])).toEqual([true, true])
  expect([...seen]).toEqual(['bac'])
})

it('shows what is really stored after a reorder that failed half way', async () => {
  const toasts = collectToasts()
  const { elements, shown, ids, refused } = await open([inFolder('a', 1), inFolder('b', 2), inFolder('c', 3)])
  // `b` keeps its stored place 2 while `c` moves to the front, so the list shows `cab` and not the
  // `cba` that was asked for.
  refused.set('b', { status: 500 })
  expect(await elements.reorder(shown().toReversed())).toBe(false)
  expect(ids()).toBe('cab')
  expect(toasts.open()).toEqual(["Couldn't save the new order"])
  refused.clear()
  // The second try succeeds and must also take away the toast of the first failure.
  expect(await elements.reorder(shown().toReversed())).toBe(true)
  expect(toasts.open(), 'after a second try that worked').toEqual([])
})

it('leaves out what a colleague has deleted meanwhile, and changes the others', async () => {
  const toasts = collectToasts()
  const { elements, shown, ids, refused } = await open([inFolder('a', 1), inFolder('b', 2), inFolder('c', 3)])
  // Unlike the 500 above, a 404 means that there is nothing left to change. The others are still
  // written, the result is true and no toast appears.
  refused.set('b', { status: 404 })
  expect(await elements.reorder(shown().toReversed())).toBe(true)
  expect(ids()).toBe('cab')
  expect(await elements.moveAll(shown(), 'g')).toBe(true)
  expect(shown().map((element) => element.folder_id)).toEqual(['g', 'g', 'f'])
  expect(toasts.shown).toEqual([])
  // When the missing element is the only one to move, nothing was changed at all, and the answer
  // is false.
  const gone = shown().find(({ id }) => id === 'b')!
  expect(await elements.move(gone, 'g'), 'with nothing left to change').toBe(false)
})

it('moves the elements of a deleted folder, and keeps the folder when that fails', async () => {
  // The folder after `f` is read-only, so the elements have to skip it and go to `g`.
  const folders = [{ id: 'f', name: 'Old' }, { id: 's', readOnly: true }, { id: 'g' }]
  const library = await open([inFolder('a', 0), inFolder('b', 1)], { folders })
  // `a` is moved and `b` is not. Deleting the folder now would leave `b` pointing to one that no
  // longer exists, so the delete call must not happen.
  library.refused.set('b', { status: 500 })
  await library.folders.remove({ id: 'f' })
  expect(library.shown().map((element) => element.folder_id)).toEqual(['g', 'f'])
  expect(library.removeFolder).not.toHaveBeenCalled()
})

it('puts the elements of a deleted folder behind those of the next one, in their order', async () => {
  const folders = [{ id: 'f' }, { id: 'g', name: 'Show' }]
  // Both folders count from 0, so moving `a` and `b` with their old numbers would mix them with
  // `x` and `y`. They need new places behind `y`.
  const stored = [
    inFolder('a', 0),
    inFolder('b', 1),
    inFolder('x', 0, { folder_id: 'g' }),
    inFolder('y', 1, { folder_id: 'g' }),
  ]
  const library = await open(stored, { folders })
  await library.folders.remove({ id: 'f', name: 'Old' })
  expect(library.ids()).toBe('xyab')
  expect(confirmDialog).toHaveBeenCalledWith(
    expect.objectContaining({ title: expect.stringContaining('moved to "Show"') }),
  )
})

it('keeps the order of elements that are moved together', async () => {
  const made = (hour: number) => ({ createdAt: `2027-01-01T0${hour}:00:00Z` })
  // `x` already has place 4 in the target folder, so both newcomers must land behind it. `b` is
  // the newer one, and must still come after `a`.
  const stored = [inFolder('a', 0, made(1)), inFolder('b', 1, made(2)), inFolder('x', 4, { folder_id: 'g' })]
  const { elements, shown, ids } = await open(stored, { folders: [{ id: 'f' }, { id: 'g' }] })
  await elements.moveAll(shown().slice(0, 2), 'g')
  expect(ids()).toBe('xab')
})

it('promises no move when the last folder is deleted', async () => {
  // With a single folder there is no next one to take the element. The question says so, no
  // element is updated, and only the folder is deleted.
  const { folders, update, removeFolder } = await open([inFolder('a', 0)])
  await folders.remove({ id: 'f', name: 'Last' })
  expect(confirmDialog).toHaveBeenCalledWith(
    expect.objectContaining({ title: expect.stringContaining('Ungrouped') }),
  )
  expect([update.mock.calls.length, removeFolder.mock.calls.length]).toEqual([0, 1])
})

it('duplicates once for two quick presses', async () => {
  const { elements } = await open([inFolder('a', 0)])
  const create = vi.spyOn(apiClient.entities.Element, 'create').mockResolvedValue({})
  // `map` starts both calls before either has finished. The second finds the first still running
  // and gives false. The element has no name, so its copy is called after the fallback "Element".
  expect(await Promise.all([1, 2].map(() => elements.duplicate(inFolder('a', 0))))).toEqual([true, false])
  expect(create).toHaveBeenCalledExactlyOnceWith(
    expect.objectContaining({ name: 'Element (Copy)', folder_id: 'f' }),
  )
})

it.each([
  ['for a guest', { access: 'guest' as const }],
  ['in a read-only folder', { folders: [{ id: 'f', readOnly: true }] }],
])('writes nothing %s', async (_, setting) => {
  // Both actions answer false instead of throwing, and they stop before any request is sent.
  const { elements, shown, update } = await open([inFolder('a', 0)], setting)
  expect([await elements.reorder(shown()), await elements.toggleFavorite(inFolder('a', 0))]).toEqual([
    false,
    false,
  ])
  expect(update).not.toHaveBeenCalled()
})
