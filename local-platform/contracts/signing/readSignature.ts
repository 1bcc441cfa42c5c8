/*
 * Turns what a signer sends into the signature that is kept with the copy. readSignature first
 * checks the personal details, then goes through the fields of the signer's role and reads each
 * given value by its type, with readMark for signatures and initials. The time, role, road and
 * address come from the caller's Signing and not from the sent data. Anything that doesn't fit is
 * refused as a whole, so no partly read signature is returned.
 */
import { TZDate } from '@date-fns/tz'
import * as read from '@protocol/contracts/readers'
import { type ContractFieldValue, type ContractViewField, SIGNATURE_FONTS } from '@protocol/contracts/records'
import { isRecord } from '@protocol/fields'
import { isValidContractEmail } from '@/contracts/core/document/isValidContractEmail'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { type Copy, drawingsIn, type Signature } from '../copies/copyRecord'
import { readSent, refuseUnless } from '../refusals'
import { isVisibleText } from './isVisible'

const visibleText = read.suchThat(read.filledText(200), isVisibleText)

/**
 * An offset such as "+02:00" is refused as a time zone, because it doesn't name a place whose
 * clock can change. Consent must be exactly true. The values are only known to be a record here;
 * each is read later by its field's type.
 */
const DETAILS = read.shape({
  legalName: visibleText,
  signerEmail: read.suchThat(read.anyText(), isValidContractEmail),
  timeZone: read.suchThat(read.anyText(100), (zone) => !/^\s*[+-]/.test(zone) && resolveTimeZoneName(zone)),
  consent: read.exactly(true),
  values: read.passing(isRecord),
})
const TYPED = read.shape({
  method: read.exactly('typed'),
  text: visibleText,
  font: read.choice(SIGNATURE_FONTS),
})
/**
 * The command carries only the picture's digest, so the picture has to be uploaded before.
 */
const DRAWN = read.shape({
  method: read.exactly('drawn'),
  sha256: read.digest,
  mimeType: read.exactly('image/png'),
})

/** A signature and initials: with others on each page, two signers could make the signed PDF too large to be kept. */
const MAX_DRAWINGS = 2

/** Who signs, and what the platform itself knows of the moment. */
export interface Signing extends Pick<Signature, 'roleId' | 'road' | 'accountEmail' | 'address'> {
  /**
   * Milliseconds. The date fields and signedAt both come from this one number, so they can't name
   * different moments.
   */
  now: number
  /** Whether this signer has uploaded the picture with that digest. */
  hasUploaded: (sha256: string) => boolean
}

/**
 * Whatever doesn't say "drawn" is read as typed, so an unknown method fails there. Then the copy's
 * setting decides: "typed" allows only typed marks, "either" allows both.
 */
function readMark(sent: unknown, { settings }: Copy, { hasUploaded }: Signing) {
  const mark =
    isRecord(sent) && sent.method === 'drawn'
      ? readSent(
          read.suchThat(DRAWN, ({ sha256 }) => hasUploaded(sha256)),
          sent,
          'invalid_signature',
        )
      : readSent(TYPED, sent, 'invalid_signature')
  refuseUnless([mark.method, 'either'].includes(settings.signatureMethod), 'invalid_signature')
  return mark
}

function readValue({ type, required }: ContractViewField, sent: unknown, copy: Copy, signing: Signing) {
  if (type === 'signature' || type === 'initials') return readMark(sent, copy, signing)
  // A required checkbox must be ticked; an optional one can be sent as true or false.
  if (type === 'checkbox')
    return readSent(required ? read.exactly(true) : read.flag, sent, 'invalid_field_value')
  // Trimmed before the check, so three spaces don't fill a required field. An optional email may
  // stay empty, but whatever is entered must be valid.
  const text = readSent(read.anyText(4000), sent, 'invalid_field_value').trim()
  refuseUnless(text || !required, 'required_field_missing')
  refuseUnless(type !== 'email' || !text || isValidContractEmail(text), 'invalid_field_value')
  return text
}

/** The signature that a sign command makes: a value for the signer's own fields only, and dates from the platform's clock. */
export function readSignature(sent: unknown, copy: Copy, signing: Signing): Signature {
  const {
    legalName,
    signerEmail,
    timeZone,
    values: given,
  } = readSent(DETAILS, sent, 'invalid_signing_details')
  const { roleId, road, accountEmail, address, now } = signing
  const zone = resolveTimeZoneName(timeZone) ?? timeZone
  const fields = copy.fields.filter((field) => field.roleId === roleId)
  const isFillable = (id: string) => fields.some((field) => field.id === id && field.type !== 'date')
  // One key for another role's field, an unknown field or a date refuses the whole command, so a
  // signer can't write in somebody else's name or choose their own date.
  refuseUnless(Object.keys(given).every(isFillable), 'invalid_field_value')
  const values: Record<string, ContractFieldValue> = {}
  for (const field of fields) {
    // The day is the one in the signer's zone: 23:30 UTC on 31 May is already 1 June in Berlin.
    // toISOString of a TZDate keeps the zone's local time, so the first ten characters are that
    // day.
    if (field.type === 'date') values[field.id] = new TZDate(now, zone).toISOString().slice(0, 10)
    else if (Object.hasOwn(given, field.id))
      values[field.id] = readValue(field, given[field.id], copy, signing)
    else refuseUnless(!field.required, 'required_field_missing')
  }
  // Has to wait until all values are read. The set counts repeats once.
  refuseUnless(new Set(drawingsIn({ values })).size <= MAX_DRAWINGS, 'invalid_signature')
  const signedAt = new Date(now).toISOString()
  // Without an account email the key is left out altogether.
  const proof = { road, ...(accountEmail && { accountEmail }), address }
  return {
    roleId,
    legalName: legalName.trim().replace(/\s+/g, ' '),
    signerEmail,
    timeZone: zone,
    signedAt,
    values,
    ...proof,
  }
}
