import { HOUR_MS } from '@protocol/durations'
import { recordOf, firstText } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { serverNow } from '@/lib/time/serverNow'
import { presentationTypeFromHint } from '../records/media/presentation'

const PICTURE_TYPES = ['jpg', 'jpeg', 'png', 'gif', 'image']

/** Files of these types are converted to PDF when they are uploaded. */
const CONVERTED_DECK_TYPES = ['ppt', 'pptx', 'key']

/** How long a link may last. */
export const SHARE_EXPIRY_OPTIONS = [
  { value: 'never', label: text('Never') },
  { value: '1h', label: text('1 hour'), hours: 1 },
  { value: '24h', label: text('24 hours'), hours: 24 },
  { value: '7d', label: text('7 days'), hours: 168 },
  { value: '30d', label: text('30 days'), hours: 720 },
  { value: 'custom', label: text('Custom date') },
] as const

export type ShareExpiry = (typeof SHARE_EXPIRY_OPTIONS)[number]['value']

/** When a link runs out. Null for "never", and for a custom moment that is missing or has passed. */
export function shareExpiryDate(choice: ShareExpiry, customMoment: string, now = serverNow()): Date | null {
  const option = SHARE_EXPIRY_OPTIONS.find(({ value }) => value === choice)
  if (option && 'hours' in option) return new Date(now + option.hours * HOUR_MS)
  const moment = new Date(customMoment)
  return choice === 'custom' && moment.getTime() > now ? moment : null
}

/** 128 random bits: without a password the code is a link's only lock. */
export const generateShareCode = (): string =>
  Array.from(crypto.getRandomValues(new Uint8Array(16)), (byte) => byte.toString(16).padStart(2, '0')).join(
    '',
  )

/** A presentation's fields may stand on its record, in its data, or in the data of that. */
export function depthsOf(presentation: unknown) {
  const record = recordOf(presentation)
  const data = recordOf(record.data)
  return [record, data, recordOf(data.data)]
}

const textsAtAllDepths = (presentation: unknown, ...names: string[]) =>
  depthsOf(presentation)
    .map((depth) => firstText(depth, ...names))
    .filter(Boolean)

export const presentationFileUrl = (presentation: unknown): string =>
  textsAtAllDepths(presentation, 'fileUrl', 'file_url')[0] ?? ''

export const presentationRecordId = (presentation: unknown): string =>
  textsAtAllDepths(presentation, 'id', '_id')[0] ?? ''

/** Empty for a presentation without a name. */
export const presentationName = (presentation: unknown): string =>
  textsAtAllDepths(presentation, 'name')[0] ?? ''

/** The short name of the type that an address, a MIME type or an extension stands for. */
function normalizePresentationFileType(value: string): string {
  const hint = value.trim().toLowerCase()
  if (hint.startsWith('image/')) return hint.slice('image/'.length).replace('jpeg', 'jpg') || 'image'
  if (hint.includes('pdf')) return 'pdf'
  if (PICTURE_TYPES.includes(hint)) return hint
  if (/powerpoint|presentationml|ppt/.test(hint)) return 'ppt'
  return presentationTypeFromHint(hint) || hint
}

/** The type of the file that a link shows. The address decides where it names one. */
export function presentationShareFileType(presentation: unknown, fileUrl: string): string {
  const typesOf = (...names: string[]) =>
    textsAtAllDepths(presentation, ...names).map(normalizePresentationFileType)
  if (presentationTypeFromHint(fileUrl)) return normalizePresentationFileType(fileUrl)
  if (typesOf('convertedFrom', 'converted_from').some((type) => CONVERTED_DECK_TYPES.includes(type)))
    return 'pdf'
  return typesOf('fileType', 'file_type')[0] ?? typesOf('sourceFileType', 'source_file_type')[0] ?? ''
}

/** Why no link can be made; empty when one can. */
export function presentationShareBlockReason(
  presentation: unknown,
  fileUrl: string,
  fileType: string,
): string {
  if (!presentationRecordId(presentation)) return text('Save this presentation before sharing it.')
  if (!fileUrl) return text('This presentation has no file yet.')
  return fileType === 'pdf' || PICTURE_TYPES.includes(fileType)
    ? ''
    : text('Only PDFs and pictures can be shared. Upload this deck again to convert it.')
}
