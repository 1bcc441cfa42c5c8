import {
  type AnyRecord,
  choiceOf,
  firstField,
  isRecord,
  recordOf,
  textOf,
  trimmedTextOf,
} from '@protocol/fields'
import { normalizeWebAddress } from '@/lib/forms/fieldChecks'
import { parseUrl } from '@/lib/links/parseUrl'

const QR_POSITIONS = [
  'top-left',
  'top-center',
  'top-right',
  'middle-left',
  'middle-right',
  'bottom-left',
  'bottom-center',
  'bottom-right',
] as const

export type QrPosition = (typeof QR_POSITIONS)[number]
export type QrSize = 'small' | 'medium' | 'large'

/** The data of a QR code. Link, logo, size and position have two names each, which always agree. */
export interface QrCodePayload {
  name: string
  url: string
  qrUrl: string
  label: string
  qrColor: string
  qrBgColor: string
  logoUrl: string
  qrLogo: string
  size: QrSize
  qrSize: QrSize
  position: QrPosition
  qrPosition: QrPosition
  showLabel: boolean
  frameStyle: 'glass' | 'flat'
}

const LINK = /https?:\/\/\S+|www\.\S+|[a-z\d][a-z\d.-]{0,252}\.[a-z]{2,}\S*/i

/** The first link in free text as a web address; empty when there is none. */
export function firstLinkInText(words: string): string {
  const link = LINK.exec(words)?.[0].replace(/[),.;]+$/, '')
  if (!link) return ''
  return parseUrl(/^https?:\/\//i.test(link) ? link : `https://${link}`)?.href ?? ''
}

/** A typed link as the address that a code may hold; null for one that no phone could open. */
export function normalizeQrDestination(typed: string): string | null {
  const address = normalizeWebAddress(typed)
  return address.ok ? address.url : null
}

/** Six hexadecimal digits, so that an alpha pair can follow. */
function hexColor(value: string, fallback: string): string {
  const digits = /^#?([\da-f]{3}|[\da-f]{6})$/i.exec(value)?.[1]
  if (!digits) return fallback
  return `#${digits.length === 3 ? digits.replaceAll(/./g, '$&$&') : digits}`
}

/** Reads a QR code from its element or its data, under every name that its fields have had. */
export function normalizeQrCodeConfig(input: unknown = {}): QrCodePayload & AnyRecord {
  const outer = recordOf(input)
  const data = isRecord(outer.data) ? outer.data : outer
  const first = (...names: string[]) => names.map((name) => trimmedTextOf(data[name])).find(Boolean) ?? ''
  const link = first('url', 'qrUrl', 'link')
  // A whole address stays as it is. Only in free text do marks at the end of a link belong to the sentence.
  const url = (/^https?:/i.test(link) && normalizeQrDestination(link)) || firstLinkInText(link) || link
  // An empty logo counts: it was removed, and an older name must not bring it back.
  const logoUrl = trimmedTextOf(firstField(data, 'logoUrl', 'qrLogo', 'logo'))
  const size = choiceOf(first('size', 'qrSize'), ['small', 'large'], 'medium')
  const position = choiceOf(first('position', 'qrPosition').replace('_', '-'), QR_POSITIONS, 'bottom-right')
  return {
    ...data,
    name: first('name') || textOf(outer.name).trim() || 'QR Code',
    url,
    qrUrl: url,
    label: first('label', 'headline') || 'Scan me',
    qrColor: hexColor(first('qrColor', 'codeColor', 'foregroundColor'), '#001233'),
    qrBgColor: hexColor(first('qrBgColor', 'backgroundColor', 'bgColor'), '#ffffff'),
    logoUrl,
    qrLogo: logoUrl,
    size,
    qrSize: size,
    position,
    qrPosition: position,
    showLabel: firstField(data, 'showLabel', 'show_label') !== false,
    frameStyle: first('frameStyle', 'frame_style') === 'flat' ? 'flat' : 'glass',
  }
}

/** What the editor holds: one name for each field, and texts as they are typed. */
export type QrCodeDraft = Omit<QrCodePayload, 'qrUrl' | 'qrLogo' | 'qrSize' | 'qrPosition'>

/** The record to store; null while the link is not acceptable. */
export function buildQrCodePayload(draft: QrCodeDraft): QrCodePayload | null {
  const url = normalizeQrDestination(draft.url)
  if (!url) return null
  return {
    ...draft,
    url,
    qrUrl: url,
    name: draft.name.trim() || 'QR Code',
    label: draft.label.trim() || 'Scan me',
    qrColor: draft.qrColor || '#001233',
    qrBgColor: draft.qrBgColor || '#ffffff',
    qrLogo: draft.logoUrl,
    qrSize: draft.size,
    qrPosition: draft.position,
  }
}
