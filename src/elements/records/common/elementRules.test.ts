/*
 * Checks the rules by which stored elements are merged, filed, styled, summed up and put on stage.
 * Most tests run a table of inputs through one function and compare the plain result, so a new
 * edge case is usually one more row. Nothing is mocked: folder creation is passed in as a
 * callback, and clock times are passed as arguments. The builders `twins`, `own` and `fixed` keep
 * the rows short, and no test depends on what another leaves behind.
 */
import { expect, it } from 'vitest'
import { readPoll } from '../poll'
import { applyLeadCaptureBrandKit, applyPollBrandKit } from './brandKitStyling'
import { assetFault, elementFromAsset } from './elementFromFile'
import { cssUrl, resolveElementTypeAlias } from './elementRecord'
import { planFolderReorder, resolveElementSaveFolder } from './folderRules'
import { listStageElementsWithPreview } from './liveElementList'
import { mergeElementEdit } from './mergeElementEdit'
import { formatRelativeShort, getElementPreviewSummary } from './previewSummary'
import { openOnStage } from './stageForm'

/**
 * One text under both spellings of a field, as a stored record may hold it.
 */
const twins = (text: string) => ({ buttonText: text, button_text: text })

// Each row holds the stored data, the edit and the merged result. When only one of two spellings
// differs from the stored text, that one survives and its stale twin goes. The moved entry must be
// matched by id: compared with the entry at its new index, "One" would look unchanged and "Two"
// would pass for the edit.
it.each([
  ['a field that the editor writes alone', twins('Old'), { buttonText: 'New' }, { buttonText: 'New' }],
  [
    'a draft that still holds the old spelling',
    twins('Old'),
    { ...twins('Old'), button_text: 'New' },
    { button_text: 'New' },
  ],
  [
    'a nested one',
    { form: twins('Old') },
    { form: { ...twins('Old'), buttonText: 'New' } },
    { form: { buttonText: 'New' } },
  ],
  [
    'an entry that has moved in its list',
    {
      items: [
        { id: 1, ...twins('One') },
        { id: 2, ...twins('Two') },
      ],
    },
    { items: [{ id: 2, ...twins('Two'), buttonText: 'One' }] },
    { items: [{ id: 2, buttonText: 'One' }] },
  ],
  [
    'what the editor does not know',
    { wendro_prompt: 'Hi', status: 'signed' },
    { content: 'x' },
    { wendro_prompt: 'Hi', status: 'signed', content: 'x' },
  ],
  [
    'collected signatures',
    { signatures: [{ party: 'host' }] },
    { signatures: { enabled: true } },
    { signatures: [{ party: 'host' }] },
  ],
])('merges an edit with %s', (_, stored, edit, merged) => {
  // `toEqual` ignores keys whose value is undefined, so a dropped twin may be absent or undefined.
  expect(mergeElementEdit(stored, edit)).toEqual(merged)
})

const own = (id: string) => ({ id })
/**
 * A read-only folder, which keeps its place; without an order it counts as 0.
 */
const fixed = (order?: number) => ({ id: 'shared', readOnly: true, order })

// Two folders ahead of a fixed 0 get 0 - 2 + 0 = -2 and then -1. One between 10 and 20 gets 10 +
// 10 * 1 / 2 = 15, and one after 20 gets 21. Between two fixed folders that both count as 0 no
// number fits, so there is no plan.
it.each([
  [
    [own('a'), own('b')],
    [0, 1],
  ],
  [
    [own('a'), own('b'), fixed(0)],
    [-2, -1],
  ],
  [
    [fixed(10), own('a'), fixed(20), own('b')],
    [15, 21],
  ],
  [[fixed(), own('a'), fixed()], undefined],
])('plans the order of folders among fixed ones (%#)', (folders, orders) => {
  // The optional call turns a null plan into undefined, which is what the last row expects.
  expect(planFolderReorder(folders)?.map(({ order }) => order)).toEqual(orders)
})

it('finds or makes a folder that takes an element', async () => {
  const folders = [fixed(), own('a'), { id: 'b', is_default: true }]
  // An id that is not in the list is kept as given, not replaced by another folder.
  expect(await resolveElementSaveFolder({ folderId: 'unknown', folders })).toBe('unknown')
  // The named folder is known but read-only, so the choice falls to the default one, although "a"
  // comes first.
  expect(await resolveElementSaveFolder({ folderId: 'shared', folders })).toBe('b')
  expect(
    await resolveElementSaveFolder({
      folders: [fixed()],
      // Returns the name as the id, so the result reveals which name was asked for.
      onCreateFolder: async ({ name }) => ({ id: name }),
    }),
  ).toBe('My Elements')
  // A callback that yields no folder must reject, and the flag on the error tells the caller so.
  await expect(
    resolveElementSaveFolder({ folders: [], onCreateFolder: async () => null }),
  ).rejects.toMatchObject({ folderCreateReported: true })
})

// The declared type decides first, then the extension, in either case and even before a query.
// With neither to go by, the asset counts as a video.
it.each([
  [{ type: 'image', url: 'https://a.example/x' }, 'image'],
  [{ url: 'https://a.example/x.PNG?v=1' }, 'image'],
  [{ url: 'https://a.example/x.pptx?v=1' }, 'presentation'],
  [{ mime_type: 'audio/mpeg' }, 'audio'],
  [{ url: 'https://a.example/x' }, 'video'],
])('makes an element of the asset %j', (asset, type) => {
  const element = elementFromAsset({ ...asset, id: 'asset', ownerId: 'hana' })
  expect(element.type).toBe(type)
  // The data is built from a few chosen fields, since it travels to every guest.
  expect(element.data).not.toHaveProperty('ownerId')
})

it.each([
  [{ type: 'document', url: '/files/1.docx' }, 'Unsupported file type.'],
  [{ type: 'document', url: '/files/2.zip' }, 'Unsupported file type.'],
  [{ url: 'https://a.example/x.pptx' }, 'Upload PowerPoint or Keynote files'],
  [{ type: 'document', url: '/files/3.pdf', name: 'Plan.pptx' }, ''],
  [{ type: 'document', url: '/files/4.png' }, ''],
  [{ type: 'video', url: '/files/5.mkv' }, ''],
])('says why %j cannot go on stage', (asset, fault) => {
  // Compares only the start of a longer message. For an expected empty fault the length 0 becomes
  // undefined, so the whole text is compared; a slice of 0 characters would pass for any fault.
  expect(assetFault(asset).slice(0, fault.length || undefined)).toBe(fault)
})

// Rows name only the fields they care about, but a listed array must match in full: the empty
// option is dropped and the rest stops at four. A count-up of 0 seconds stays 00:00 instead of
// taking the 10:00 default. "constructor" is a name that every plain object inherits, and it must
// still get the neutral title.
it.each([
  [
    'poll',
    { options: [{ text: 'A' }, {}, 2, 'C', 'D', 'E'] },
    { title: 'Quick poll', options: ['A', '2', 'C', 'D'] },
  ],
  [
    'wheel',
    { outcomeMode: 'entries', entries: [{ name: 'Ann' }], rewards: [{ label: 'Mug' }] },
    { options: ['Ann'] },
  ],
  ['timer', { durationMinutes: 2.5 }, { time: '02:30' }],
  ['timer', {}, { time: '10:00' }],
  ['timer', { timer_type: 'countup', durationSeconds: 0 }, { label: 'Count-Up Timer', time: '00:00' }],
  [
    'timer',
    { timer_type: 'countdown_datetime', durationSeconds: 0, targetTimestamp: 4_102_401_600 },
    { time: expect.stringContaining('Dec 31, 2099') },
  ],
  ['image', { url: '/a.PDF?x' }, { sub: 'PDF file', image: '' }],
  ['image', { url: '/a (1).png' }, { image: 'url(/a%20%281%29.png) center/cover' }],
  ['product', { products: [{ name: 'Mug', price: 0 }] }, { title: 'Mug', price: 'Free' }],
  ['constructor', {}, { title: 'Element' }],
])('sums up a %s', (type, data, summary) => {
  expect(getElementPreviewSummary(type, { data })).toMatchObject(summary)
})

it('keeps a crafted address inside its url()', () => {
  // The line break shows why whitespace is encoded separately: its character code in hex is the
  // single digit "a", which would give "%a" instead of "%0A".
  expect(cssUrl('x");color:red;\\\n')).toBe('url(x%22%29;color:red;%5C%0A)')
})

it('reads kinds and ages', () => {
  // Aliases are trimmed but case-sensitive, so "QR" comes back unchanged.
  expect([' qr ', 'QR', 'cta', null].map(resolveElementTypeAlias)).toEqual(['qr_code', 'QR', 'cta', ''])
  const now = Date.UTC(2026, 0, 10)
  // 3570 seconds are 59.5 minutes, which must read as an hour and not as 59 or 60 minutes.
  expect([30, 89, 3570, 26 * 3600].map((seconds) => formatRelativeShort(now - seconds * 1000, now))).toEqual([
    'just now',
    '1m',
    '1h',
    'yesterday',
  ])
})

it('styles from a kit, and keeps what the kit does not say', () => {
  const kit = { id: 'k', colors: { primary: '#111111' } }
  // With only a primary color in the kit, the accent falls back to it, so every option gets the
  // same color.
  const poll = applyPollBrandKit(readPoll({ options: ['A', 'B', 'C'] }), kit)
  expect(poll.options.map(({ color }) => color)).toEqual(['#111111', '#111111', '#111111'])
  // The secondary color equals the background and leaves the palette; the third option therefore
  // takes the text color.
  const colors = { primary: '#111111', background: '#223322', secondary: '#223322', text: '#ffffff' }
  const shown = applyPollBrandKit(poll, { colors })
  expect(shown.options.map(({ color }) => color)).toEqual(['#111111', '#111111', '#ffffff'])
  // Checks the first result after the second styling, which must not have changed it. The kit has
  // no size, so the poll's own remains.
  expect(poll.appearance).toMatchObject({
    accent_color: '#111111',
    background_color: '#001233ee',
    size: 'medium',
  })
  expect(applyLeadCaptureBrandKit({ branding: { backgroundColor: '#222222' } }, kit)).toEqual({
    brand_kit_id: 'k',
    branding: { primaryColor: '#111111', buttonColor: '#111111', backgroundColor: '#222222' },
  })
})

it('opens an element afresh, without what only its library knows', () => {
  const stored = {
    id: 'e',
    type: 'timer',
    ownerId: 'hana',
    data: {
      design: { v: 2 },
      _timer_runtime: { status: 'running' },
      _clickCount: 4,
      _timerPosition: 'center',
    },
  }
  // The old runtime, under its other spelling, gives way to an idle one, while clicks, position
  // and owner are gone. The second argument becomes the start of the design.
  expect(openOnStage(stored, 77)).toEqual({
    id: 'e',
    _id: 'e',
    type: 'timer',
    data: { design: { v: 2, startedAt: 77 }, _timerRuntime: { status: 'idle' } },
  })
})

it('lists designed elements only, a live one with the data of the room', () => {
  // The kind doubles as the id, so cards of the same kind count as the same record.
  const card = (type: string, more = {}) => ({ id: type, type, data: { design: { v: 2 }, ...more } })
  const entries = listStageElementsWithPreview({
    activeElements: { poll: card('poll'), cta: card('cta'), timer: { id: 't', type: 'timer', data: {} } },
    sharedElements: [card('poll', { votes: 1 }), card('cta', { clicks: 1 })],
    isLive: ({ type }) => type === 'poll',
  })
  // The order is that of the card catalog, not of `activeElements`. The banner is not live and
  // keeps its own data despite a shared copy; the timer has no design and is left out.
  expect(entries).toEqual([
    { element: card('cta'), preview: true },
    { element: card('poll', { votes: 1 }), preview: false },
  ])
})
