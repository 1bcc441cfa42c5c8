/*
 * Pins down how loosely shaped records are normalized when read as clips, images and decks. Most
 * cases pass a partial record straight to a reader and compare only the fields at stake, so
 * defaults elsewhere can change freely. Some run a writer and a reader in sequence, which ties the
 * two formats together. The cases share no state and need no order.
 */
import { expect, it } from 'vitest'
import { BUILT_IN_TRIGGER_SOUNDS } from '@/lib/studio/soundLibrary'
import { readAudio, toSoundEffectPresetElement } from './audio'
import { readImageElement, readImage, toImagePayload } from './image'
import { trimOf } from './playback'
import { buildPdfSlides, deckKindOfAsset, notesStatusOf, readDeck, readPresentation } from './presentation'
import { readVideo, storedVideoVolume } from './video'

// An end must lie strictly after the start, so 5 to 5 gives null just as 30 to 20 does.
it.each([
  [{ start_at: 5, end_at: 20 }, 20],
  [{ start_at: 5, end_at: 5 }, null],
  [{ start_at: 30, end_at: 20 }, null],
  [{ end_at: 0 }, null],
])('reads the trim %o as ending at %s', (playback, end) => {
  expect(trimOf(playback).end_at).toBe(end)
})

// An end equal to the duration is dropped only when the start is 0; from 2 to 10 the clip is cut,
// so its 10 stays.
it.each([
  [{ end_at: 10 }, null],
  [{ end_at: 9 }, 9],
  [{ start_at: 2, end_at: 10 }, 10],
])('plays a clip of some ten seconds with %o until %s', (playback, end) => {
  for (const read of [readAudio, readVideo])
    expect(read({ duration: 10, playback }).playback.end_at).toBe(end)
})

// Zero must not be mistaken for a missing volume: only undefined, null and an unconfirmed 100 fall
// back to 50.
it.each([
  [undefined, 50],
  [{ volume: 100 }, 50],
  [{ volume: 100, volume_explicit: true }, 100],
  [{ volume: 0 }, 0],
])('plays a video with %o at volume %i', (playback, volume) => {
  expect(storedVideoVolume({ playback })).toBe(volume)
})

it('makes a sound effect of whatever its editor is given, and keeps a silent sound silent', () => {
  expect(readAudio({ category: 'music' }, 'trigger')).toMatchObject({
    category: 'sound_effect',
    sound_type: 'trigger',
    playback: { autoplay: true, ducking: false, volume: 80 },
  })
  expect(readAudio({ playback: { volume: 0 } }).playback.volume).toBe(0)
})

it('makes a sound effect that plays of each built-in sound, and of one that says little', () => {
  for (const sound of BUILT_IN_TRIGGER_SOUNDS) {
    // Preset and reader must agree: an address or playback setting lost between them fails here.
    const { file_url, playback } = readAudio(toSoundEffectPresetElement(sound), 'trigger')
    expect([file_url, playback]).toEqual([sound.url, sound.playback])
  }
  expect(toSoundEffectPresetElement({ src: '/a.mp3', duration: 3, playback: { volume: 0 } })).toMatchObject({
    name: 'Sound Effect',
    url: '/a.mp3',
    playback: { autoplay: true, end_at: 3, volume: 0 },
  })
})

// In the second address ".pdf" is followed by another dot, so it doesn't count; in the third only
// the type inside `data` gives the PDF away.
it.each([
  [{ url: 'https://a.example/x.PDF?sig=1' }, true],
  [{ url: 'https://my.pdf.example/x.png' }, false],
  [{ data: { url: 'https://a.example/x', file_type: 'application/PDF' } }, true],
])('knows whether %o is a PDF', (element, isPdf) => {
  expect(readImageElement(element)).toMatchObject({ isPdf, file_url: expect.stringContaining('https://') })
})

it('stores no picture address for a PDF', () => {
  const payload = toImagePayload(readImage({ name: ' Terms ', imageUrl: '/a.pdf' }))
  expect(payload).toMatchObject({
    name: 'Terms',
    file_url: '/a.pdf',
    url: '/a.pdf',
    imageUrl: '',
    folder_id: null,
  })
})

// A fraction rounds up, 12.3 to 13, and an unusable count still yields one slide. Entries are
// counted only when no count field is given.
it.each([
  [{ page_count: 12.3 }, 13],
  [{ page_count: 'many' }, 1],
  [{ pages: [{}, {}, {}, {}] }, 4],
  [undefined, 1],
])('builds the slides of %o', (output, count) => {
  expect(buildPdfSlides('/a.pdf', 'a.pdf', output)).toHaveLength(count)
})

it('works out again what a stored deck was made from', () => {
  const stored = { fileUrl: 'https://a.example/f/1.pdf', fileType: 'pdf', slides: [{}] }
  // The name outranks `fileType` as a hint, so "Q4.pptx" reveals the source of a stored PDF.
  expect(readPresentation({ ...stored, name: 'Q4.pptx' })).toMatchObject({
    sourceFileType: 'pptx',
    convertedFrom: 'pptx',
  })
  expect(readPresentation({ ...stored, name: 'Q4' })).toMatchObject({
    sourceFileType: 'pdf',
    convertedFrom: '',
  })
  // The query is cut off before the extension is taken, so "a.pdf" in it has no say.
  expect(deckKindOfAsset({ name: 'Q4' }, 'https://a.example/f/1.pptx?x=a.pdf')).toBe('presentation')
})

// "none" is not itself a result: the source type decides first, and only then does it separate
// "read" from "unread".
it.each([
  [{ convertedFrom: 'key', notesStatus: 'none' }, 'keynote'],
  [{ convertedFrom: 'ppt', notesStatus: 'none' }, 'unreadable'],
  [{ convertedFrom: 'pptx', notesStatus: 'none' }, 'read'],
  [{ convertedFrom: 'pptx' }, 'unread'],
  [{ convertedFrom: 'pptx', notes: ['', 'Smile'] }, 'read'],
])('says of the speaker notes of %j: %s', (deck, status) => {
  expect(notesStatusOf({ fileUrl: '/a.pdf', fileType: 'pdf', slides: [{}], ...deck })).toBe(status)
})

it('shows a deck that names nothing but its file', () => {
  expect(readDeck({ id: 'd', data: { fileUrl: '/a.pdf' } })).toMatchObject({
    pdfUrl: '/a.pdf',
    slideCount: 0,
  })
  // Without slides the file's own address becomes the single image, while `slideCount` would still
  // be 0.
  expect(readDeck({ id: 'd', file_url: '/a.png' })).toMatchObject({ pdfUrl: '', images: ['/a.png'] })
})
