/*
 * Checks rules of several editors as plain functions, without rendering anything: how an editor
 * starts, how a late brand kit is merged, and how assets, poll results and showcases are read and
 * written. Each test feeds in small records and compares the result. The expected texts are
 * English except where a test enters another locale.
 */
import { expect, it } from 'vitest'
import type { AnyRecord } from '@protocol/fields'
import { normalizeApiRecord } from '@/lib/api/recordSpellings'
import { enterLocaleScope } from '@/lib/language/activeLocale'
import { createProductShowcase, normalizeProductShowcase } from '../../records/showcase/productShowcase'
import { classifyAssetKind, formatAssetSize } from '../media-library/assets'
import { formatPollResultsText, readPollResults } from '../poll/resultsSummary'
import { shouldOpenTemplateDesigner, startingFolderOf, startingValueOf } from '../router/editorStart'
import { buildShowcasePayload, readShowcaseDraft } from '../showcase/showcaseDraft'
import { fillUntouched } from './fillUntouched'

it('lets a late brand kit style only what has not been touched', () => {
  // The state at opening is what "touched" is measured against. The text went from white to red
  // and stays red; the border is still white, so it takes the kit's gold.
  const began = { name: '', theme: { text: 'white', border: 'white' } }
  const draft = { name: 'Break', theme: { text: 'red', border: 'white' } }
  const styled = { ...draft, kit: 'k', theme: { text: 'gold', border: 'gold' } }
  expect(fillUntouched<object>(began, draft, styled)).toEqual({
    name: 'Break',
    kit: 'k',
    theme: { text: 'red', border: 'gold' },
  })
})

// A blank element may already have a type and a folder; an id or `data` is what makes it more than
// blank. The two `true` rows also need the designer's build feature to be on.
it.each([
  ['a blank poll', { type: 'poll', folder_id: 'f' }, true],
  ['a designed poll', { id: 'a', type: 'poll', data: { design: { v: 2 } } }, true],
  ['a classic poll', { id: 'a', type: 'poll', data: {} }, false],
  ['a drafted poll', { type: 'poll', data: { question: 'Tea?' } }, false],
  ['a video', { type: 'video' }, false],
])('the designer and %s', (_, element, opens) => {
  expect(shouldOpenTemplateDesigner(element.type, element)).toBe(opens)
})

it('starts a new element in a writable folder, and a stored one where it lies', () => {
  const folders = [{ id: 's', readOnly: true }, { id: 'a' }]
  // The folder asked for is read-only, so a new element falls back to the writable one.
  expect(startingFolderOf({ type: 'timer', folder_id: 's' }, folders)?.id).toBe('a')
  // A stored element gets no such fallback: otherwise saving it would quietly move it into 'a'.
  expect(startingFolderOf({ id: 'e', type: 'timer', folder_id: 'gone' }, folders)).toBeNull()
})

it('starts a sound effect from its defaults', () => {
  const element = {
    id: 'e',
    type: 'sound_effect',
    name: ' ',
    data: { name: 'Horn', playback: { volume: 40 } },
  }
  // The element's name is only a space, so the name in `data` is used. The stored volume of 40
  // wins over the default, while `autoplay` is filled in from the defaults.
  expect(startingValueOf({ kind: element.type, element, folder: null, brandKitId: 'k' })).toMatchObject({
    name: 'Horn',
    brand_kit_id: 'k',
    sound_type: 'trigger',
    playback: { volume: 40, autoplay: true },
  })
})

it('reads the kinds and sizes of assets', () => {
  const assets = [
    { type: '', mime_type: 'video/mp4' },
    { url: '/a.m4a?x=1' },
    { type: 'font', url: '/a.png' },
    {},
  ]
  // An empty type gives way to the MIME type, and the extension is found in spite of the query.
  // The type 'font' outweighs the .png in its address, and a record without any hint counts as a
  // document.
  expect(assets.map(classifyAssetKind)).toEqual(['video', 'audio', 'document', 'document'])
  // One byte below a megabyte is 1023.999 KB, which rounds to 1024 KB; the unit changes only at
  // the full megabyte.
  expect([0, 1024 ** 2 - 1, 1024 ** 2].map(formatAssetSize)).toEqual(['N/A', '1024 KB', '1.0 MB'])
  const leave = enterLocaleScope({ depth: 1, locale: 'pt-BR' })
  expect(formatAssetSize(1024 ** 2)).toBe('1,0 MB')
  // Leaves the Portuguese scope, because the next test expects English text.
  leave()
})

it('writes poll results as text', () => {
  const options = [
    { text: 'Tea', votes: 1 },
    { text: 'Coffee', votes: 2 },
  ]
  // One voter is listed for three votes, and the truncated flag brings the closing note. The empty
  // voter record becomes "Anonymous" without an answer.
  const summary = readPollResults({
    question: 'Which?',
    totalVotes: 3,
    options,
    voters: [{}],
    votersTruncated: true,
  })
  // The shares are rounded to whole percents: 1 of 3 is 33% and 2 of 3 is 67%.
  expect(formatPollResultsText(summary)).toBe(
    'Poll results: Which?\n\n- Tea: 1 vote (33%)\n- Coffee: 2 votes (67%)\n\nTotal votes: 3\n\nIndividual answers:\n- Anonymous: (no answer recorded)\n\n(Showing 1 of 3 individual answers — tallies above include every vote.)',
  )
})

it('previews a field that was emptied as empty, however the stored product names it', () => {
  const product = { name: 'Planner', price: 30, compareAtPrice: 40, couponCode: 'LIVE20', badgeText: 'New' }
  // Goes through the same respelling as a record from the API, so the draft has to read the names
  // that this step leaves.
  const stored = normalizeApiRecord(createProductShowcase({ products: [product] }))
  const draft = readShowcaseDraft(stored as AnyRecord)
  // These must survive the way back through the payload; if the stored 40, 'LIVE20' or 'New'
  // showed up again, the preview would contradict the form.
  const emptied = { compareAtPrice: null, couponCode: '', badgeText: '' }
  const edited = { ...draft, products: draft.products.map((held) => ({ ...held, ...emptied })) }
  const { products } = normalizeProductShowcase(buildShowcasePayload(edited))
  expect(products).toMatchObject([{ name: 'Planner', price: 30, ...emptied }])
})
