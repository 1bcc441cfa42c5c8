import { CONTRACT_SIGNATURE_PNG_MAX_BYTES } from '@protocol/contracts/formats'
import type {
  ContractFieldMetadata,
  ContractHostSignView,
  ContractViewField,
  HostDetail,
  SignatureMethod,
} from '@protocol/contracts/records'
import {
  type ContractSignatureProfile,
  type HostSigningDefaults,
  SAVED_SIGNATURE_KINDS,
  type SavedSignatureEntry,
  type SavedSignatureKind,
} from '@protocol/contracts/savedSignatures'
import { cutText, textOf, trimmedTextOf } from '@protocol/fields'
import { normalizeTimeZone } from '@/lib/time/timeZones'
import { contractsError } from '../core/client/errors'
import { drawAsPng, pngFromBase64 } from '../core/signature/pngText'
import type { SignatureInputValue } from '../core/signature/SignatureInput'
import { fitOnPad, PAD } from '../core/signature/trimDrawing'
import { entryKeyOf } from '../signing/dialog/signingForm'
import { TEXT_VALUE_MAX_LENGTH } from '../signing/session/readSigningDetails'
import type { HostSignForm } from './hostSignAttempt'

type Terms = Pick<ContractHostSignView, 'fields' | 'recipientRoleId' | 'signatureMethod'>

/** The fields that the host fills. */
export const hostFieldsOf = ({ fields, recipientRoleId }: Terms): ContractViewField[] =>
  fields.filter(({ roleId }) => roleId === recipientRoleId)

const allows = (method: SignatureMethod, mark: SignatureInputValue) =>
  method === 'either' || method === mark.method

/** By `entryKeyOf` their fields: the details of the host's profile that text fields are linked to. */
function resolveHostDetailValues(
  fields: readonly ContractViewField[],
  metadata: ContractFieldMetadata,
  details: Record<HostDetail, string>,
): Record<string, string> {
  const linked = fields.flatMap((field) => {
    const detail = metadata[field.id]?.hostDetail
    const value = field.type === 'text' && detail ? textOf(details[detail]) : ''
    return value ? [[entryKeyOf(field), cutText(value, TEXT_VALUE_MAX_LENGTH)] as const] : []
  })
  return Object.fromEntries(linked)
}

/** A saved signature as the signature input holds it. */
const profileEntryToSignature = (entry: SavedSignatureEntry): SignatureInputValue =>
  entry.method === 'typed'
    ? { method: 'typed', text: entry.text, font: entry.font }
    : { method: 'drawn', blob: pngFromBase64(entry.image) }

/** The default of a kind, else the first that the contract allows. */
function pickMark(profile: ContractSignatureProfile, kind: SavedSignatureKind, method: SignatureMethod) {
  const defaultId = kind === 'signature' ? profile.defaultSignatureId : profile.defaultInitialsId
  return profile.entries
    .filter((entry) => entry.kind === kind)
    .toSorted((one, other) => Number(other.id === defaultId) - Number(one.id === defaultId))
    .map(profileEntryToSignature)
    .find((mark) => allows(method, mark))
}

export const emptyHostForm = (timeZone: string): HostSignForm => ({
  legalName: '',
  email: '',
  timeZone,
  marks: {},
  entries: {},
  consent: false,
})

/** The form as the account fills it. Its email fields follow the signer's address by themselves. */
export function buildHostSigningPrefill(
  { user, profile, fieldMetadata }: HostSigningDefaults,
  terms: Terms,
  browserZone: string,
): HostSignForm {
  const signer = {
    legalName: trimmedTextOf(user.name),
    email: trimmedTextOf(user.email),
    timeZone: normalizeTimeZone(user.timezone, browserZone),
  }
  const details = { ...signer, phone: trimmedTextOf(user.phone), company: trimmedTextOf(user.companyName) }
  return {
    ...signer,
    marks: Object.fromEntries(
      SAVED_SIGNATURE_KINDS.map((kind) => [kind, pickMark(profile, kind, terms.signatureMethod)]),
    ),
    entries: resolveHostDetailValues(hostFieldsOf(terms), fieldMetadata, details),
    consent: false,
  }
}

/** A saved picture of any size, centered on the pad as a drawing would be. */
export async function normalizeDrawnSignature(mark: SignatureInputValue | null | undefined) {
  if (mark?.method !== 'drawn') return mark
  const picture = await createImageBitmap(mark.blob)
  const blob = await drawAsPng(picture, PAD, fitOnPad(picture, 0, Infinity)).finally(() => picture.close())
  if (!blob?.size || blob.size > CONTRACT_SIGNATURE_PNG_MAX_BYTES)
    throw contractsError('invalid_signature_png', 400)
  return { method: 'drawn', blob } as const
}

/** What the last signer on this page entered. It is never stored, and never offered to another. */
let memory: { owner: string; marks: HostSignForm['marks']; texts: Map<string, string> } | undefined

const keyOf = ({ type, label }: ContractViewField) => `${type}:${trimmedTextOf(label).toLowerCase()}`

export function rememberForm(owner: string, terms: Terms, form: HostSignForm): void {
  if (!owner) return
  if (memory?.owner !== owner) memory = { owner, marks: {}, texts: new Map() }
  for (const kind of SAVED_SIGNATURE_KINDS) memory.marks[kind] = form.marks[kind] ?? memory.marks[kind]
  const fields = hostFieldsOf(terms)
  for (const field of fields) {
    const entry = textOf(form.entries[entryKeyOf(field)])
    // Of two fields with one label, nobody could tell which a remembered text was for.
    const isNamed = fields.every((other) => other === field || keyOf(other) !== keyOf(field))
    if (entry && isNamed) memory.texts.set(keyOf(field), entry)
  }
}

/** Fills what the account left empty with what its owner entered last time. */
export function withRemembered(owner: string, terms: Terms, form: HostSignForm): HostSignForm {
  if (memory?.owner !== owner) return form
  const filled = { ...form, marks: { ...form.marks }, entries: { ...form.entries } }
  for (const kind of SAVED_SIGNATURE_KINDS) {
    const mark = memory.marks[kind]
    if (mark && allows(terms.signatureMethod, mark)) filled.marks[kind] ??= mark
  }
  for (const field of hostFieldsOf(terms)) {
    const remembered = memory.texts.get(keyOf(field))
    if (remembered && field.type === 'text') filled.entries[entryKeyOf(field)] ??= remembered
  }
  return filled
}
