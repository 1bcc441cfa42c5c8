/*
 * Builds the name and data of clips, images and presentations from a link, a picked file and the
 * words of the request. `buildWendroMedia` checks the link first, then settles the name and hands
 * everything to the builder that the `MEDIA` table holds for the kind. Links or files that cannot
 * be used are refused by throwing an input error, so a builder's result is returned only after the
 * checks have passed.
 */
import { numberOf, recordOf, textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { parseEmbeddedVideoUrl } from '@/lib/links/embeddedVideo'
import { assetKindText } from '../../records/common/elementFromFile'
import { readAudio } from '../../records/media/audio'
import { extensionOf, isPdfUrl } from '../../records/media/files'
import { readImage, toImagePayload } from '../../records/media/image'
import { addressFields } from '../../records/media/playback'
import { deckFault, deckKindOfAsset, readPresentation } from '../../records/media/presentation'
import { readVideo } from '../../records/media/video'
import { mediaKindFromUrl, nameFromUrl } from '../reading/requestLinks'
import { wendroInputError } from '../wendroRequest'
import { assetFact, assetFileName, assetSizeText } from './accountFile'

/** What a media element is built from. */
interface MediaSource {
  name: string
  /**
   * Not empty once a builder sees it, because `buildWendroMedia` refuses an empty link before.
   */
  link: string
  /** The picked file of the account, if any. */
  file: unknown
  /**
   * Clips take their description from it, and audio and video also their playback hints. Images
   * and presentations ignore it.
   */
  request: string
}

function buildClip(kind: 'video' | 'audio' | 'sound_effect', { name, link, file, request }: MediaSource) {
  const says = (words: RegExp) => words.test(request)
  const source = {
    name,
    description: request,
    src_type: file ? 'upload' : 'url',
    file_url: link,
    duration: numberOf(assetFact(file, 'duration')),
    file_size: assetSizeText(file),
  }
  // Returns before the wording is looked at, so words such as "loop" change nothing in a sound
  // effect.
  if (kind === 'sound_effect') return readAudio(source, 'trigger')
  // "Loop background ambience" gives the ambient category with both loop and ducking on; "intro
  // music" gives music with ducking and no loop.
  if (kind === 'audio')
    return readAudio({
      ...source,
      category: says(/music|theme|song/i) ? 'music' : 'ambient',
      playback: { autoplay: true, loop: says(/loop|background/i), ducking: says(/background|music/i) },
    })
  return readVideo({
    ...source,
    thumbnail_url: textOf(assetFact(file, 'thumbnail_url', 'thumbnailUrl')),
    display_mode: says(/pip|corner/i) ? 'pip' : 'fullscreen',
    playback: { loop: says(/loop/i) },
  })
}

const imageFileType = (link: string, file: unknown) =>
  /pdf|document/.test(assetKindText(recordOf(file))) || isPdfUrl(link) ? 'pdf' : 'image'

function buildWendroImage({ name, link, file }: MediaSource) {
  const fileSize = assetFact(file, 'file_size', 'fileSize')
  // Display mode and styling come after the spread, so they replace whatever the image payload
  // says about them.
  return {
    ...toImagePayload(readImage({ name, file_url: link, fileType: imageFileType(link, file), fileSize })),
    displayMode: 'fullscreen',
    styling: { fit: 'contain', background: '#000000', border_radius: 12, shadow: true },
  }
}

/** Refuses what the stage cannot show as slides. A link without an ending may well lead to a PDF. */
function presentationFileType(link: string, file: unknown): string {
  // Comes before the deck check, so a link to an image passes without being asked for a deck kind.
  if (mediaKindFromUrl(link) === 'image') return 'image'
  const kind = deckKindOfAsset(file, link)
  // A picked file is checked even if its kind is unknown. A bare link is checked only when it has
  // a kind; without one it goes on to the "pdf" default.
  const fault = (file || kind) && deckFault(kind)
  if (fault) throw wendroInputError(fault)
  return kind ?? 'pdf'
}

/** A deck without slides: the stage counts the pages of its file. */
function buildWendroPresentation({ name, link, file }: MediaSource) {
  const deck = readPresentation({ name, fileUrl: link, fileType: presentationFileType(link, file) })
  // The transition is copied from the deck as read, so the top level and `navigation` agree.
  return {
    ...deck,
    file_url: link,
    file_size: assetSizeText(file),
    navigation: { transition: deck.transition },
  }
}

/**
 * The address fields are spread last and win over fields of the same name from the clip's reader.
 */
const clipBuilder = (kind: Parameters<typeof buildClip>[0]) => (source: MediaSource) => ({
  ...buildClip(kind, source),
  ...addressFields(source.link),
})

/**
 * Its keys define `MediaKind` and are what `isMediaKind` tests, so a new entry extends the type
 * and the check together.
 */
const MEDIA = {
  video: {
    unnamed: 'Video clip',
    withoutLink: text('Add a link to your video or pick a file from your account.'),
    build: clipBuilder('video'),
  },
  audio: {
    unnamed: 'Audio cue',
    withoutLink: text('Add a link to your audio or pick a file from your account.'),
    build: clipBuilder('audio'),
  },
  sound_effect: {
    unnamed: 'Sound effect',
    withoutLink: text('Add a link to your sound effect or pick a file from your account.'),
    build: clipBuilder('sound_effect'),
  },
  image: {
    unnamed: 'Image',
    withoutLink: text('Add a link to your image or PDF, or pick a file from your account.'),
    build: buildWendroImage,
  },
  presentation: {
    unnamed: 'Presentation',
    withoutLink: text('Slides need a PDF URL or account file'),
    build: buildWendroPresentation,
  },
}

type MediaKind = keyof typeof MEDIA

/**
 * An own-key test, since `in` would also accept inherited names such as "toString".
 */
export const isMediaKind = (kind: string): kind is MediaKind => Object.hasOwn(MEDIA, kind)

function linkFits(link: string, kind: MediaKind): boolean {
  const linked = mediaKindFromUrl(link)
  // A link is refused only on evidence: an address that does not reveal its kind passes.
  if (!linked || linked === kind) return true
  if (kind === 'image') return isPdfUrl(link)
  // Agrees with `presentationFileType`, which takes an image link as a deck of type "image".
  if (kind === 'presentation') return linked === 'image'
  // These two containers hold sound, picture or both.
  return ['webm', 'ogg'].includes(extensionOf(link)) || (kind === 'sound_effect' && linked === 'audio')
}

/** Name and data of the element that shows or plays a link. Refuses a missing link, and a file of another sort. */
export function buildWendroMedia(kind: MediaKind, link: string, file: unknown, request: string) {
  const { unnamed, withoutLink, build } = MEDIA[kind]
  if (!link) throw wendroInputError(withoutLink)
  if (!linkFits(link, kind))
    throw wendroInputError(
      text('Choose a source link that matches this media type, or choose an account file.'),
    )
  // The address of an embedded video holds no name: it ends in "watch" or a number.
  const name = assetFileName(file) || (parseEmbeddedVideoUrl(link) ? unnamed : nameFromUrl(link, unnamed))
  // The same name goes into the result and into the data, so the two start out equal.
  return { name, data: build({ name, link, file, request }) }
}
