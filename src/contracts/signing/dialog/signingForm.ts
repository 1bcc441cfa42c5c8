import type { ContractViewField, SignatureMethod } from '@protocol/contracts/records'
import { isValidContractEmail } from '../../core/document/isValidContractEmail'
import type { SignatureInputValue, SignatureKind } from '../../core/signature/SignatureInput'
import {
  type EnteredValue,
  fitsField,
  NAME_MAX_LENGTH,
  type SigningDetails,
} from '../session/readSigningDetails'

/** What the signing dialog holds. One signature serves all of a signer's signature fields; initials likewise. */
export interface SigningForm {
  legalName: string
  email: string
  marks: Partial<Record<SignatureKind, SignatureInputValue | null>>
  /** By `entryKeyOf` their field; one that was never touched has no entry. */
  entries: Record<string, string | boolean>
  consent: boolean
}

interface Start {
  recipient?: { name?: string; email?: string | null }
  signatureMethod: SignatureMethod
  emailLocked?: boolean
  /** What the signer had entered when the dialog last closed. */
  entered?: SigningForm | null
}

/** What the dialog opens with. A signer who had to read a changed contract writes nothing twice, but agrees anew. */
export function startForm({ recipient, signatureMethod, emailLocked, entered }: Start): SigningForm {
  const [legalName, email] = [recipient?.name ?? '', recipient?.email ?? '']
  if (!entered) return { legalName, email, marks: {}, entries: {}, consent: false }
  const marks = Object.entries(entered.marks).filter(
    ([, mark]) => signatureMethod === 'either' || mark?.method === signatureMethod,
  )
  return {
    ...entered,
    email: emailLocked ? email : entered.email,
    marks: Object.fromEntries(marks),
    consent: false,
  }
}

type Fields = readonly ContractViewField[]

const KINDS: readonly SignatureKind[] = ['signature', 'initials']

/** The kinds of mark that these fields ask for. */
export const kindsOf = (fields: Fields) => KINDS.filter((kind) => fields.some(({ type }) => type === kind))

const isGiven = (mark: SignatureInputValue | null | undefined) =>
  mark?.method === 'typed' ? mark.text.trim() !== '' : Boolean(mark?.blob.size)

/** Names a field as the signer saw it: what they entered must not stand under other words, or elsewhere on the page. */
export const entryKeyOf = (field: ContractViewField) => JSON.stringify(field)

/** What a text, email or checkbox field shows: an untouched email field follows the signer's address. */
export function entryOf(field: ContractViewField, form: SigningForm): string | boolean | undefined {
  const key = entryKeyOf(field)
  if (Object.hasOwn(form.entries, key)) return form.entries[key]
  return field.type === 'email' ? form.email : undefined
}

/** What is sent for a field; nothing for one that is empty, and for dates, which the server fills. */
function valueOf(field: ContractViewField, form: SigningForm): EnteredValue | undefined {
  const { type } = field
  if (type === 'signature' || type === 'initials')
    return (isGiven(form.marks[type]) && form.marks[type]) || undefined
  const entry = entryOf(field, form)
  const value = type === 'email' && typeof entry === 'string' ? entry.trim() : entry
  return value === '' ? undefined : value
}

/** The first thing that keeps the form from being signed; null when it is ready. */
export function findGap(fields: Fields, form: SigningForm): SignatureKind | 'details' | null {
  const missing = KINDS.find(
    (kind) => !isGiven(form.marks[kind]) && fields.some((field) => field.type === kind && field.required),
  )
  const name = form.legalName.trim()
  const isSigner = name !== '' && name.length <= NAME_MAX_LENGTH && isValidContractEmail(form.email.trim())
  const areFilled = fields.every((field) => {
    const value = valueOf(field, form)
    if (value === undefined) return !field.required || field.type === 'date'
    return typeof value === 'object' || fitsField(value, field)
  })
  return missing ?? (isSigner && areFilled && form.consent ? null : 'details')
}

const drawingsOf = ({ values }: SigningDetails) =>
  Object.values(values).map((value) => typeof value === 'object' && value.method === 'drawn' && value.blob)

/** The details to sign with. They keep the request key of the last attempt exactly when nothing has changed since. */
export function prepareDetails(
  fields: Fields,
  form: SigningForm,
  timeZone: string,
  last: SigningDetails | null,
): SigningDetails {
  const values = fields.flatMap((field) => {
    const value = valueOf(field, form)
    return value === undefined ? [] : [[field.id, value] as const]
  })
  const details = {
    legalName: form.legalName.trim(),
    signerEmail: form.email.trim(),
    timeZone,
    consent: true,
    values: Object.fromEntries(values),
    requestKey: last?.requestKey ?? '',
  }
  const isRepeat =
    last &&
    JSON.stringify(details) === JSON.stringify(last) &&
    drawingsOf(details).every((drawing, index) => drawing === drawingsOf(last)[index])
  return isRepeat ? last : { ...details, requestKey: crypto.randomUUID() }
}
