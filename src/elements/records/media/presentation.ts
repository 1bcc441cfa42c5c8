import { firstField, idText, listOf, numberOf, recordOf, textOf, firstText } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { extensionOf, isPdfUrl, pickFileUrl, pickImageUrl } from './files'

export const DECK_MAX_UPLOAD_MB = 100
const DEFAULT_SLIDE_TRANSITION = 'fade'
const IMAGE_TYPES = ['jpg', 'jpeg', 'png', 'gif']
const CONVERTIBLE_TYPES = ['ppt', 'pptx', 'key']
export const DECK_EXTENSIONS = ['pdf', ...CONVERTIBLE_TYPES, ...IMAGE_TYPES]

/** A page of a PDF, whose slides all name the same file, or one image. */
export interface PresentationSlide {
  image_url: string
  imageUrl: string
  url: string
  order: number
  index: number
  notes: string
  originalName: string
  isPDF?: true
  pageNumber?: number
  totalPages?: number
}

/** A deck as its editor holds it. */
export interface PresentationDraft {
  folder_id: string
  name: string
  /** For PowerPoint and Keynote, the PDF made of them. */
  fileUrl: string
  fileType: string
  sourceFileType: string
  originalFileName: string
  convertedFrom: string
  notesStatus: string
  slides: readonly PresentationSlide[]
  notes: readonly string[]
  transition: string
}

export const isConvertibleType = (type: string) => CONVERTIBLE_TYPES.includes(type)

/** The file type in a MIME type, an extension or a file name; empty for what no deck can be. */
export function presentationTypeFromHint(value: unknown): string {
  const hint = textOf(value).trim().toLowerCase()
  if (hint.includes('pdf')) return 'pdf'
  if (/presentationml|pptx/.test(hint)) return 'pptx'
  if (/powerpoint|ppt/.test(hint)) return 'ppt'
  if (hint.includes('keynote')) return 'key'
  if (hint.startsWith('image/')) return hint.slice('image/'.length).replace('jpeg', 'jpg')
  return [hint, extensionOf(hint)].find((type) => DECK_EXTENSIONS.includes(type)) ?? ''
}

const pick = (record: unknown, ...names: string[]) => names.map((name) => recordOf(record)[name])
const pickWithMetadata = (record: unknown, ...names: string[]) => [
  ...pick(record, ...names),
  ...pick(recordOf(record).metadata, ...names),
]
const firstType = (hints: readonly unknown[]) => hints.map(presentationTypeFromHint).find(Boolean) ?? ''
const FILE_NAMES = ['name', 'fileName', 'file_name']

/** All that an asset says about its type, the most reliable first. */
const presentationTypeHints = (asset: unknown): unknown[] =>
  [
    ...pickWithMetadata(asset, 'fileType', 'file_type', 'sourceFileType', 'mimeType', 'mime_type'),
    ...pick(asset, ...FILE_NAMES),
  ].filter(Boolean)

/** The type of the file that a deck was made from. */
export function presentationSourceType(record: unknown, address: string, fileType: string): string {
  const hints = [
    ...pickWithMetadata(
      record,
      'sourceFileType',
      'source_file_type',
      'convertedFrom',
      'converted_from',
      'originalFileName',
      'original_file_name',
    ),
    ...pick(record, ...FILE_NAMES),
    ...pickWithMetadata(record, 'mimeType', 'mime_type'),
    ...pick(record, 'fileType', 'file_type'),
  ]
  return firstType(hints) || extensionOf(address) || fileType
}

/** What a file can be on stage. A "presentation" must be converted first. */
export type DeckFileKind = 'pdf' | 'image' | 'presentation'

export function deckKindOfType(type: string): DeckFileKind | null {
  if (type === 'pdf') return 'pdf'
  if (isConvertibleType(type)) return 'presentation'
  return IMAGE_TYPES.includes(type) ? 'image' : null
}

/** The stored file decides where it can: a name may still say "pptx" after the conversion. */
export const deckKindOfAsset = (asset: unknown, address: string): DeckFileKind | null =>
  deckKindOfType(extensionOf(address)) ?? deckKindOfType(firstType(presentationTypeHints(asset)))

export const UNSUPPORTED_DECK = text(
  'Unsupported file type. Please upload PDF, PowerPoint (.ppt, .pptx), Keynote (.key), JPG, PNG, or GIF.',
)

/** Why the stage cannot show a file of this kind as a deck; empty when it can. */
export function deckFault(kind: DeckFileKind | null): string {
  if (kind === 'presentation')
    return text(
      'Upload PowerPoint or Keynote files from your device so Halvo can convert them for stage playback.',
    )
  return kind ? '' : UNSUPPORTED_DECK
}

export function buildImageSlide(address: string, originalName: string): PresentationSlide {
  return { image_url: address, imageUrl: address, url: address, order: 0, index: 0, notes: '', originalName }
}

/** One slide for each page that the extraction service counted; one when it could not. */
export function buildPdfSlides(address: string, originalName: string, output: unknown): PresentationSlide[] {
  const answer = recordOf(output)
  const entries = listOf(firstField(answer, 'slides', 'pages'))
  const count = numberOf(firstField(answer, 'page_count', 'slide_count') ?? entries.length)
  const totalPages = count > 0 ? Math.ceil(count) : 1
  return Array.from({ length: totalPages }, (_, index) => ({
    ...buildImageSlide(address, originalName),
    order: index,
    index,
    notes: firstText(entries[index], 'notes', 'speaker_notes'),
    isPDF: true,
    pageNumber: index + 1,
    totalPages,
  }))
}

/** Reads any data as a deck to edit. Missing facts about its file are worked out again. */
export function readPresentation(data: unknown): PresentationDraft {
  const record = recordOf(data)
  const fileUrl = firstText(record, 'fileUrl', 'file_url')
  const fileType = textOf(record.fileType) || (deckKindOfAsset(record, fileUrl) ?? '')
  const sourceFileType =
    firstText(record, 'sourceFileType', 'source_file_type') ||
    presentationSourceType(record, fileUrl, fileType)
  const wasConverted = fileType === 'pdf' && isConvertibleType(sourceFileType)
  return {
    folder_id: textOf(record.folder_id),
    name: textOf(record.name),
    fileUrl,
    fileType,
    sourceFileType,
    originalFileName: firstText(
      record,
      'originalFileName',
      'original_file_name',
      'fileName',
      'file_name',
      'name',
    ),
    convertedFrom:
      firstText(record, 'convertedFrom', 'converted_from') || (wasConverted ? sourceFileType : ''),
    notesStatus: textOf(record.notesStatus),
    slides: listOf(record.slides) as readonly PresentationSlide[],
    notes: listOf(record.notes).map(textOf),
    transition: textOf(record.transition) || DEFAULT_SLIDE_TRANSITION,
  }
}

/** A deck as the stage shows it: a PDF page by page, or one image for each slide. */
export interface Deck {
  id: string
  name: string
  /** Empty for a deck of images. */
  pdfUrl: string
  images: readonly string[]
  /** The number of slides in the record. Once a PDF is open, its own number counts. */
  slideCount: number
  transition: string
}

/** Reads a presentation element, or its data with `id` and `name` beside the other fields. */
export function readDeck(presentation: unknown): Deck {
  const outer = recordOf(presentation)
  const record = { ...outer, ...recordOf(outer.data) }
  const slides = listOf(record.slides)
  const address = pickFileUrl(presentation) || pickImageUrl(slides[0])
  const isPdf = record.fileType === 'pdf' || recordOf(slides[0]).isPDF === true || isPdfUrl(address)
  const slideImages = slides.length > 0 ? slides.map(pickImageUrl) : [address]
  return {
    id: idText(firstField(outer, 'id', '_id')),
    name: textOf(outer.name) || textOf(record.name),
    pdfUrl: isPdf ? address : '',
    images: isPdf ? [] : slideImages,
    slideCount: slides.length,
    transition:
      textOf(record.transition) || firstText(record.navigation, 'transition') || DEFAULT_SLIDE_TRANSITION,
  }
}

/** The slot `_presentationRuntime` of a deck on stage. */
export interface PresentationRuntime {
  status: string
  /** Counts from 1. */
  currentSlide: number
}

export const currentSlideOf = (slot: unknown): number =>
  Math.max(1, Math.floor(numberOf(recordOf(slot).currentSlide, 1)))

/** The speaker notes of a deck's data, one text for each page. */
export function speakerNotesOf(data: unknown): string[] {
  const { slides, notes } = recordOf(data)
  const [pages, texts] = [listOf(slides), listOf(notes)]
  return Array.from(
    { length: Math.max(pages.length, texts.length) },
    (_, index) => textOf(texts[index]) || firstText(pages[index], 'notes', 'speaker_notes'),
  )
}

export const NOTES_STATUSES = ['read', 'unread', 'unreadable', 'keynote'] as const
/** Whether a deck's speaker notes could be read, and if not, why. */
export type NotesStatus = (typeof NOTES_STATUSES)[number]

export function notesStatusOf(data: unknown): NotesStatus {
  const { notesStatus, convertedFrom } = readPresentation(data)
  const reported = NOTES_STATUSES.find((status) => status === notesStatus)
  if (reported) return reported
  if (!convertedFrom || speakerNotesOf(data).some(Boolean)) return 'read'
  if (convertedFrom === 'key') return 'keynote'
  if (convertedFrom === 'ppt') return 'unreadable'
  // "none": the file has been read, and its speaker noted nothing.
  return notesStatus === 'none' ? 'read' : 'unread'
}
