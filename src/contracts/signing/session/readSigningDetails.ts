import { CONTRACT_SIGNATURE_PNG_MAX_BYTES } from '@protocol/contracts/formats'
import {
  type ContractRecipientView,
  type ContractSignValue,
  type ContractViewField,
  SIGNATURE_FONTS,
  type SignatureMethod,
  type TypedMark,
} from '@protocol/contracts/records'
import { isRecord } from '@protocol/fields'
import { dateFormatOf } from '@protocol/timeForms'
import { sha256Hex } from '../../core/client/bytes'
import { isValidContractEmail } from '../../core/document/isValidContractEmail'
import type { SignatureInputValue } from '../../core/signature/SignatureInput'
import { insist } from './signingApi'
import { ownFieldsOf } from './viewRules'

export const NAME_MAX_LENGTH = 200
export const TEXT_VALUE_MAX_LENGTH = 4000

export type EnteredValue = string | boolean | SignatureInputValue

/** All that a signer enters. `values` go by the ids of the signer's own fields, without the dates. */
export interface SigningDetails {
  legalName: string
  signerEmail: string
  timeZone: string
  consent: boolean
  values: Record<string, EnteredValue>
  /** The same for every retry of these details. */
  requestKey: string
}

/** A field's value before the uploads: a drawing is known by its digest. */
export type CheckedValue = string | boolean | TypedMark | { method: 'drawn'; sha256: string }

export interface CheckedDetails {
  signer: Omit<ContractSignValue, 'values'>
  values: Map<string, CheckedValue>
  /** By digest, in the order of the fields. */
  drawings: Map<string, Blob>
}

const isName = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' && value.length <= NAME_MAX_LENGTH

/** An offset such as "+02:00" is no zone: it knows no summer time. */
function isTimeZoneName(timeZone: unknown): boolean {
  if (typeof timeZone !== 'string' || timeZone.length > 100 || /^[+-]/.test(timeZone)) return false
  try {
    return Boolean(dateFormatOf('en', { timeZone }))
  } catch {
    return false
  }
}

/** Checks a signature or initials. A drawing is added to `drawings` under its digest. */
export async function readMark(
  mark: EnteredValue,
  allowed: SignatureMethod,
  drawings: Map<string, Blob>,
): Promise<CheckedValue> {
  insist(mark && typeof mark === 'object', 'invalid_signature')
  insist(allowed === 'either' || allowed === mark.method, 'invalid_signature')
  if (mark.method === 'typed') {
    insist(isName(mark.text) && SIGNATURE_FONTS.includes(mark.font), 'invalid_signature')
    return { method: 'typed', text: mark.text, font: mark.font }
  }
  const { method, blob } = mark
  insist(method === 'drawn' && blob instanceof Blob && blob.type === 'image/png', 'invalid_signature')
  insist(blob.size > 0 && blob.size <= CONTRACT_SIGNATURE_PNG_MAX_BYTES, 'invalid_signature')
  const sha256 = await sha256Hex(await blob.arrayBuffer())
  drawings.set(sha256, blob)
  return { method, sha256 }
}

/** Whether a value may stand in a checkbox, text or email field. */
export function fitsField(value: unknown, { type, required }: ContractViewField): value is string | boolean {
  if (type === 'checkbox') return value === true || (value === false && !required)
  if (typeof value !== 'string' || (required && !value.trim())) return false
  return type === 'email'
    ? value === '' || isValidContractEmail(value)
    : value.length <= TEXT_VALUE_MAX_LENGTH
}

/** Checks what a signer entered against the fields of the view. */
export async function readSigningDetails(
  details: SigningDetails,
  view: ContractRecipientView,
): Promise<CheckedDetails> {
  insist(isRecord(details) && isRecord(details.values), 'invalid_signing_details')
  const { legalName, signerEmail, timeZone, consent } = details
  const isSigner = isName(legalName) && isValidContractEmail(signerEmail) && isTimeZoneName(timeZone)
  insist(isSigner && consent, 'invalid_signing_details')

  const entered = new Map(Object.entries(details.values))
  const fields = ownFieldsOf(view).filter(({ type }) => type !== 'date')
  for (const id of entered.keys())
    insist(
      fields.some((field) => field.id === id),
      'invalid_field_value',
    )

  const values = new Map<string, CheckedValue>()
  const drawings = new Map<string, Blob>()
  for (const field of fields) {
    const value = entered.get(field.id)
    if (value === undefined) {
      insist(!field.required, 'required_field_missing')
    } else if (field.type === 'signature' || field.type === 'initials') {
      values.set(field.id, await readMark(value, view.signatureMethod, drawings))
    } else {
      insist(fitsField(value, field), 'invalid_field_value')
      values.set(field.id, value)
    }
  }
  return { signer: { legalName, signerEmail, timeZone, consent }, values, drawings }
}
