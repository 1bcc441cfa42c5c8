import { type AnyRecord, isRecord } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { safeLink } from '@/lib/safety/safeLink'
import { cleanPersonName } from '../../ground/personName'
import { badRequest } from '../../ground/refusal'

const isText = (longest: number) => (value: unknown) => typeof value === 'string' && value.length <= longest
const isFileAddress = (value: unknown) =>
  isText(2_048)(value) && (value === '' || /^\/(?!\/)/.test(String(value)) || safeLink(value) !== null)
const isPackList = (value: unknown) =>
  Array.isArray(value) && value.length <= 500 && value.every((id) => isText(200)(id) || Number.isFinite(id))

/**
 * The fields that people may change in their own profile, with a check for each. Rights, address
 * and password have their own routes.
 */
const FITS: Readonly<Record<string, (value: unknown) => boolean>> = {
  name: (value) => isText(50)(value) && cleanPersonName(value) !== '',
  username: isText(50),
  phone: isText(40),
  companyName: isText(200),
  logo: isFileAddress,
  avatarUrl: isFileAddress,
  locale: isText(35),
  timezone: isText(64),
  onboardingCompleted: (value) => typeof value === 'boolean',
  installedOverlayPacks: isPackList,
  studioSettings: isRecord,
}

/** The changes that a person makes to their profile; other fields are left out, and values that don't fit refused. */
export function readProfileChanges(sent: AnyRecord): AnyRecord {
  const changes = Object.entries(FITS).flatMap(([field, fits]) => {
    const value = sent[field]
    if (value === undefined) return []
    // Null clears a field; only the name has to stay.
    if (!(value === null && field !== 'name') && !fits(value))
      throw badRequest(text('This cannot be saved in your profile. Please check what you have entered.'))
    return [[field, field === 'name' ? cleanPersonName(value) : value]]
  })
  return Object.fromEntries(changes)
}
