/*
 * Holds the built-in pictures, clips and colors, and matches stored records to the pictures and
 * clips. Two small builders turn ids and file names into choices with addresses, which are grouped
 * into labelled collections. The lookup searches these groups as one list, so ids and addresses
 * must be unique across all of them.
 */
import { idText, type AnyRecord } from '@protocol/fields'
import { text } from '@/lib/language/translate'
import type { BackgroundChoice } from './backgroundChoice'

/**
 * The id is also the file name: `office1` gives `/backgrounds/office1.webp` and a thumbnail of the
 * same name. Saved records are found by this id, so changing one breaks both links.
 */
const picture = (id: string, name: string): BackgroundChoice => ({
  mode: 'image',
  type: 'image',
  id,
  name,
  url: `/backgrounds/${id}.webp`,
  thumb: `/backgrounds/thumbnails/${id}.webp`,
})

/**
 * A clip keeps the mode `image`; only `type` tells it from a picture. File and thumbnail are
 * passed separately because two clips differ just in format, `flower.mp4` and `flower.webm`.
 */
const clip = (id: string, name: string, file: string, thumbnail: string): BackgroundChoice => ({
  mode: 'image',
  type: 'video',
  id,
  name,
  url: `/video/backgrounds/${file}`,
  thumb: `/video/backgrounds/thumbnails/${thumbnail}.jpg`,
})

/** The backgrounds that come with the application. Their names are sentences to translate. */
export const BACKGROUND_COLLECTIONS = [
  {
    id: 'office',
    label: text('Office'),
    items: [
      picture('office1', text('Sunlit office')),
      picture('office2', text('Open workspace')),
      picture('office3', text('Modern living room')),
      picture('office4', text('Minimal interior')),
    ],
  },
  {
    id: 'nature',
    label: text('Nature'),
    items: [
      picture('nature1', text('Sunlit forest')),
      picture('nature2', text('Alpine mountains')),
      picture('nature3', text('Mountain valley')),
      picture('nature4', text('Misty hills')),
    ],
  },
  {
    id: 'abstract',
    label: text('Abstract'),
    items: [
      picture('abstract1', text('Soft gradient')),
      picture('abstract2', text('Color flow')),
      picture('abstract3', text('Abstract texture')),
      picture('abstract4', text('Neon glow')),
    ],
  },
  {
    id: 'animated',
    label: text('Animated'),
    items: [
      clip('animated1', text('Animated flower'), 'flower.mp4', 'flower'),
      clip('animated2', text('Animated rabbit'), 'rabbit.mp4', 'rabbit'),
      clip('animated3', text('Animated Big Buck Bunny'), 'big-buck-bunny.mp4', 'big-buck-bunny'),
      clip('animated4', text('Animated flower (WebM)'), 'flower.webm', 'flower-webm'),
    ],
  },
] as const

/**
 * The first swatch also stands in for a room's solid background that names no color, so the order
 * matters.
 */
export const BACKGROUND_SWATCHES = [
  { mode: 'color', name: text('Midnight'), color: '#020817' },
  { mode: 'color', name: text('Violet'), color: '#6a1fbf' },
  { mode: 'color', name: text('Forest'), color: '#147d64' },
] as const satisfies readonly BackgroundChoice[]

/** The built-in background that a record means: by its id or, when it has none, by its address. */
export function findCatalogItem(record: AnyRecord): BackgroundChoice | undefined {
  const id = idText(record.id)
  // An id decides alone: a record with an unknown id is not found even if its address is a
  // built-in one.
  return BACKGROUND_COLLECTIONS.flatMap(({ items }) => items).find((item) =>
    id ? item.id === id : item.url === record.url,
  )
}
