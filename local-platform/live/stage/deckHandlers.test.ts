/*
 * Runs pages against a live room to check who may read a deck's speaker notes and turn its pages,
 * and how the notes' version counts. Steps build on each other: the deck must be on stage before
 * anybody asks for notes or turns a page.
 */
import { expect, it } from 'vitest'
import { startLiveTest } from '../startLiveTest'
import type { TestPage } from '../TestPage'

const test = startLiveTest()
/**
 * Each note stands in three fields, so a leak through one of them would show in the text search.
 */
const deck = (notes: string[]) => ({
  id: 'd1',
  type: 'presentation',
  data: { fileUrl: '/deck.pdf', notes, slides: notes.map((said) => ({ notes: said, speakerNotes: said })) },
})
const askNotes = (page: TestPage, more = {}) =>
  page.ask('presentation:notes', { elementId: 'd1', stageScope: '', ...more })
const turnTo = (page: TestPage, currentSlide: number) =>
  page.tell('meeting-state:element-runtime', {
    elementId: 'd1',
    data: { _presentationRuntime: { currentSlide } },
  })

it('gives speaker notes to the presenter alone, in a new version when they change', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:element-add', { element: deck(['Smile', '']) })
  expect(await askNotes(hana, { notesOpen: true })).toMatchObject({
    notes: ['Smile', ''],
    version: 1,
    notesStatus: 'read',
  })
  expect(await askNotes(gus)).toMatchObject({ ok: false })
  const seenByGus = [await gus.next('meeting-state:element-added'), (await gus.snapshot()).body]
  expect(JSON.stringify(seenByGus)).not.toContain('Smile')

  // The same notes keep version 1, and the same presenter key keeps them open.
  await hana.ask('meeting-state:element-add', { element: deck(['Smile', '']) })
  expect(await askNotes(hana)).toMatchObject({ version: 1, notesOpen: true })
  await hana.ask('meeting-state:element-add', { element: deck(['Wave', '']) })
  expect(await askNotes(hana)).toMatchObject({ notes: ['Wave', ''], version: 2 })
})

it('lets a new co-host turn pages only after taking over, and keeps the notes that their copy lacked', async () => {
  const hana = await test.host().enter()
  const gus = await test.page('Gus').enter()
  await hana.ask('meeting-state:element-add', { element: deck(['Smile']) })
  await askNotes(hana, { notesOpen: true })
  const guestCopy = await gus.next('meeting-state:element-added')
  await hana.ask('meeting-state:cohost-set', { participantId: gus.participantId, isCohost: true })
  // Gus manages now, but the deck still carries the key of Hana's page.
  turnTo(gus, 5)
  expect(await askNotes(gus)).toMatchObject({ ok: false })
  expect(JSON.stringify(gus.everHeard)).not.toContain('Smile')

  // His copy lacks the notes, so a takeover keeps the data on stage; the new key closes the notes.
  await gus.ask('meeting-state:element-add', { element: guestCopy, takeOver: true })
  expect(await askNotes(gus)).toMatchObject({ notes: ['Smile'], notesOpen: false })
  turnTo(gus, 2)
  // `turnTo` awaits nothing, so this answer is awaited before Hana tries.
  await askNotes(gus)
  turnTo(hana, 9)
  const turns = await hana.all('meeting-state:element-runtime-changed')
  // Of the turns to 5, 2 and 9, only the one made while holding the deck is announced.
  expect(turns.map(({ data }) => data._presentationRuntime.currentSlide)).toEqual([2])
})
