import { isEmailAddress, HANDOFF_EMAIL_PATTERN } from '@protocol/emailAddress'
import { choiceOf, trimmedTextOf } from '@protocol/fields'
import {
  AGENCY_FONTS,
  type AgencyColors,
  type AgencyFont,
  type AgencyHandoff,
} from '@protocol/partners/agency'
import { text } from '../language/text'

export const AGENCY_BRAND_COLOR_DEFAULTS: Readonly<AgencyColors> = {
  primary: '#6a1fbf',
  accent: '#00c853',
  sidebarBg: '#001233',
}

/** Three or six hexadecimal digits as "#rrggbb"; the fallback for anything else. */
export function normalizeAgencyColor(value: unknown, fallback = ''): string {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/.exec(trimmedTextOf(value).toLowerCase())?.[1]
  if (!digits) return fallback
  return `#${digits.length === 3 ? digits.replace(/./g, '$&$&') : digits}`
}

export const normalizeAgencyFont = (value: unknown): AgencyFont => choiceOf(value, AGENCY_FONTS, 'Inter')

/** True for exactly one address. */
export const isAgencyEmail = (address: string): boolean =>
  address.length <= 254 && isEmailAddress(address) && HANDOFF_EMAIL_PATTERN.test(address)

/** True for a host name of two labels or more, in lower case. */
export const isPortalDomain = (domain: string): boolean =>
  domain.length <= 253 && /^([a-z0-9]([a-z0-9-]{0,61}[a-z0-9])?\.)+[a-z][a-z0-9-]{1,62}$/.test(domain)

/** A typed address without its scheme and path. */
export const hostPartOf = (address: string): string =>
  address
    .trim()
    .replace(/^https?:\/\//i, '')
    .replace(/\/.*/s, '')
    .trim()

/** Why a form cannot be saved, and which field says so. Portal and platform share these checks. */
export interface BrandFault<Field extends string = string> {
  field: Field
  message: string
}

export const AGENCY_FAULTS = {
  companyName: text('Company name is required.'),
  supportEmail: text('Enter a valid support email address.'),
  colors: text('Brand colors must be valid hex values.'),
  domain: text('Enter a valid portal domain, such as portal.example.com.'),
} as const

/** The first fault of a company's name and support address. */
export function findCompanyFault(company: { companyName: string; supportEmail: string }): BrandFault | null {
  if (!company.companyName.trim()) return { field: 'companyName', message: AGENCY_FAULTS.companyName }
  if (isAgencyEmail(company.supportEmail.trim())) return null
  return { field: 'supportEmail', message: AGENCY_FAULTS.supportEmail }
}

const isBadAddress = (typed: string) => typed.trim() !== '' && !isAgencyEmail(typed.trim())
const isBadSenderName = (typed: string) =>
  typed.trim().length > 120 || /[\p{Cc}\p{Cf}\p{Zl}\p{Zp}<>@,;]/u.test(typed)

const HANDOFF_CHECKS = [
  ['defaultEmail', isBadAddress, text('Enter one valid handoff email address.')],
  [
    'senderName',
    isBadSenderName,
    text('Sender name must be 120 characters or fewer, without control characters or < > @ , ;.'),
  ],
  [
    'senderEmail',
    isBadAddress,
    text('Enter one valid sender email address, or leave it blank for the default.'),
  ],
  [
    'replyToEmail',
    isBadAddress,
    text('Enter one valid reply-to email address, or leave it blank for the default.'),
  ],
] as const

/** The first fault of the hand-off settings, as they were typed. */
export function findHandoffFault(typed: AgencyHandoff): BrandFault | null {
  const failed = HANDOFF_CHECKS.find(([field, isBad]) => isBad(typed[field]))
  return failed ? { field: failed[0], message: failed[2] } : null
}

export type BrandAssetKind = 'logo' | 'favicon'

const KB = 1024
export const LARGEST_LOGO_BYTES = 2 * KB * KB
const ASSET_TYPE = /^image\/(png|jpe?g|gif|webp|svg\+xml|x-icon|vnd\.microsoft\.icon)$/

/** Why a file cannot be a logo or an icon; empty when it can. */
export function validateAgencyBrandAsset(
  file: { name: string; type: string; size: number } | null | undefined,
  kind: string,
): string {
  if (!file) return text('Choose an image file to upload.')
  const { type, size } = file
  const name = file.name.toLowerCase()
  const isIcon = kind === 'favicon'
  if (isIcon && !ASSET_TYPE.test(type) && !name.endsWith('.ico'))
    return text('Upload a PNG, JPG, GIF, WebP, SVG, or ICO file.')
  if (!isIcon && (!ASSET_TYPE.test(type) || name.endsWith('.ico') || type.includes('icon')))
    return text('Upload a PNG, JPG, GIF, WebP, or SVG file.')
  if ((type === 'image/svg+xml' || name.endsWith('.svg')) && size > 512 * KB)
    return text('SVG images must be 512KB or smaller.')
  if (isIcon) return size > 500 * KB ? text('Company icon must be 500KB or smaller.') : ''
  return size > LARGEST_LOGO_BYTES ? text('Company logo must be 2MB or smaller.') : ''
}
