import { firstField, numberOf, recordOf, textOf, type AnyRecord } from '@protocol/fields'
import { toIdOrNull, type FolderMarks } from '@/lib/elements/elementFolders'
import { ELEMENT_KINDS, type ElementKind } from '@/lib/elements/elementKinds'

/** An element as the library stores it. A draft has no id yet, and older records lack other fields. */
export interface LibraryElement {
  id?: string
  _id?: string
  room_id?: string | null
  folder_id?: string | null
  folderId?: string | null
  type: string
  name?: string
  /** The kind's content; keys that begin with "_" hold what runs on stage. */
  data?: AnyRecord
  brand_kit_id?: string | null
  pollId?: string | null
  sound_type?: string
  displayStyle?: string
  order?: number
  is_favorite?: boolean
  readOnly?: boolean
  shared?: boolean
  sharedLibraryId?: string | null
  sharedSourceElementId?: string
  fileAccessUnavailable?: boolean
  [field: string]: unknown
}

/** A folder of the element library. */
export interface ElementFolder extends FolderMarks {
  room_id?: string | null
  /** The room that it was made in, only beside a folder of the same name. */
  room_name?: string
  color?: string
  order?: number
  is_favorite?: boolean
}

/** The keys of `data` that hold the live state of an element on stage. */
export const ELEMENT_RUNTIME_SLOTS = [
  '_presentationRuntime',
  '_videoRuntime',
  '_audioRuntime',
  '_timerRuntime',
  '_timerPosition',
  '_auctionSession',
  '_clickStats',
  '_clickCount',
  '_clickedBy',
  '_spinState',
  '_approvedSpinId',
  '_wonCode',
  '_webProxyToken',
] as const

/** The group of elements that lie in no known folder. */
export const UNGROUPED_FOLDER_KEY = '__ungrouped__'

/** Slots of the stage that hold no element of the library. */
export const NON_ELEMENT_ACTIVE_SLOTS: ReadonlySet<string> = new Set(['qa_question', 'stream_overlays'])

const VARIANTS: Partial<Record<ElementKind, readonly string[]>> = {
  talking_point: ['talkingPoint', 'talkingpoint'],
  qr_code: ['qr', 'qrcode', 'qrCode', 'qr_code'],
  web_overlay: ['webOverlay', 'weboverlay', 'website', 'web_page', 'webpage'],
  lead_capture: ['leadCapture', 'leadcapture'],
  spin_wheel: ['spinWheel', 'spinwheel', 'wheel'],
  product_showcase: ['productShowcase', 'productshowcase', 'product'],
  crypto_ticker: ['cryptoTicker', 'cryptoticker', 'ticker'],
  presentation: ['slides'],
  sound_effect: ['sound', 'sfx', 'soundEffect', 'soundeffect'],
}

/** The other names under which a stored record may know its kind. */
const ELEMENT_TYPE_ALIASES: ReadonlyMap<string, string> = new Map(
  Object.entries(VARIANTS).flatMap(([kind, variants]) => variants.map((variant) => [variant, kind] as const)),
)

/** The kind that a stored type stands for; a type that is no alias comes back as it is. */
export function resolveElementTypeAlias(type: unknown): string {
  const name = textOf(type)
  return ELEMENT_TYPE_ALIASES.get(name.trim()) ?? name
}

/** Whether the text is one of the twenty kinds, in its canonical spelling. */
export const isElementKind = (type: unknown): type is ElementKind =>
  ELEMENT_KINDS.includes(type as ElementKind)

/** A record's `id`, else its `_id`. Unlike `elementRecordIdOrNull` it counts an empty text. */
const recordIdOf = (record: unknown): unknown => firstField(recordOf(record), 'id', '_id') ?? null

/** The id of an element or a folder as text; null for a draft. */
export function elementRecordIdOrNull(record: unknown): string | null {
  const { id, _id } = recordOf(record)
  return toIdOrNull(id) ?? toIdOrNull(_id)
}

/** Whether both are ids, and the same one. */
const sameIdText = (id: unknown, other: unknown): boolean =>
  toIdOrNull(id) !== null && toIdOrNull(id) === toIdOrNull(other)

/** Whether both records have an id, and the same one. */
export const sameElementRecord = (element: unknown, other: unknown): boolean =>
  sameIdText(recordIdOf(element), recordIdOf(other))

/** Names an element in a list. */
export const elementKey = (element: unknown, fallback = ''): string =>
  toIdOrNull(recordIdOf(element)) ?? fallback

/** Names a folder in a list. */
export const folderKey = elementKey

function folderFieldsOf(element: unknown): unknown[] {
  const record = recordOf(element)
  const data = recordOf(record.data)
  return [record.folder_id, record.folderId, data.folder_id, data.folderId]
}

/** The folder that an element is filed in, wherever the record names it. */
export const elementFolderIdOrNull = (element: unknown): string | null =>
  folderFieldsOf(element).map(toIdOrNull).find(Boolean) ?? null

/** The place of an element or a folder among its neighbors; 0 when it has none. */
export const elementOrderOf = (record: unknown): number =>
  numberOf(firstField(recordOf(record), 'order', 'sortorder'))

/** The address of the file that an element's data or a library asset names; empty for none. */
export function fileAddressOf(record: unknown): string {
  const { file_url: stored, fileUrl, url, metadata } = recordOf(record)
  return [stored, fileUrl, url, recordOf(metadata).url].map(textOf).find(Boolean) ?? ''
}

/** An address as a CSS `url(…)`, whatever characters it holds. */
export const cssUrl = (address: string): string =>
  `url(${address.replace(/[\s"'()\\]/g, (mark) => (/["'()]/.test(mark) ? `%${mark.charCodeAt(0).toString(16)}` : encodeURIComponent(mark)))})`
