/*
 * Turns the host's form into a checked plan for signing: trimmed values by field id, the drawings
 * to upload, and a string of the terms they were given under. `signCopies.ts` compares that string
 * with the terms of every further copy it reads, so one plan can serve a whole group. Nothing is
 * sent from here; a wrong form ends in a rejected promise with an error code.
 */
import type { ContractHostSignView, ContractViewField } from '@protocol/contracts/records'
import { resolveTimeZoneName } from '@/lib/time/timeZones'
import { refuseUnless } from '../core/client/errors'
import { isValidContractEmail } from '../core/document/isValidContractEmail'
import { entryOf } from '../signing/dialog/signingForm'
import {
  type EnteredValue,
  fitsField,
  NAME_MAX_LENGTH,
  readMark,
} from '../signing/session/readSigningDetails'
import type { HostSignForm, HostSignPlan } from './hostSignAttempt'
import { hostFieldsOf } from './prefill'

/**
 * Field types without an entry here fail with `invalid_field_text`.
 */
const MISFITS: Partial<Record<ContractViewField['type'], string>> = {
  checkbox: 'invalid_checkbox',
  email: 'invalid_email',
}

/** Equal for copies under which one signature means the same. */
export const termsOf = (view: ContractHostSignView): string =>
  JSON.stringify([
    view.document.sha256,
    view.amendments,
    view.consentText,
    view.signatureMethod,
    hostFieldsOf(view),
  ])

/** What the form holds for a field, trimmed; nothing where it is empty. */
export function enteredIn(field: ContractViewField, form: HostSignForm): EnteredValue | undefined {
  // Only strings are trimmed. A checkbox entry passes as it is, so `false` stays a value and does
  // not count as empty.
  if (field.type !== 'signature' && field.type !== 'initials') {
    const entry = entryOf(field, form)
    return typeof entry === 'string' ? entry.trim() || undefined : entry
  }
  // A drawn mark is returned untouched. A typed one of ' Hana ' becomes 'Hana', and one of blanks
  // alone counts as empty.
  const mark = form.marks[field.type] ?? undefined
  if (mark?.method !== 'typed') return mark
  return mark.text.trim() ? { ...mark, text: mark.text.trim() } : undefined
}

/** Checks the form against the copy's fields. It fails with the code of the first thing that is wrong. */
export async function planSignature(form: HostSignForm, view: ContractHostSignView): Promise<HostSignPlan> {
  const legalName = form.legalName.trim()
  const signerEmail = form.email.trim()
  // Over-long input is turned away before it is resolved. The result is checked only after name
  // and address, which keeps the order of the error codes.
  const timeZone = form.timeZone.length <= 100 && resolveTimeZoneName(form.timeZone)
  refuseUnless(legalName && legalName.length <= NAME_MAX_LENGTH, 'invalid_name')
  refuseUnless(isValidContractEmail(signerEmail), 'invalid_email')
  refuseUnless(timeZone, 'invalid_timezone')

  const values: HostSignPlan['value']['values'] = {}
  const drawings = new Map<string, Blob>()
  // Date fields are never taken from the form, so a required one cannot block the signing here.
  for (const field of hostFieldsOf(view).filter(({ type }) => type !== 'date')) {
    const entered = enteredIn(field, form)
    if (entered === undefined) {
      // An optional field left empty gets no key in `values` at all.
      refuseUnless(!field.required, 'required_field_missing')
    } else if (typeof entered === 'object') {
      // `readMark` is handed the shared map, from which the upload step later takes each picture
      // by its digest.
      values[field.id] = await readMark(entered, view.signatureMethod, drawings)
    } else {
      refuseUnless(fitsField(entered, field), MISFITS[field.type] ?? 'invalid_field_text')
      values[field.id] = entered
    }
  }
  refuseUnless(form.consent, 'invalid_signing_details')
  return {
    value: { legalName, signerEmail, timeZone, consent: true, values },
    drawings,
    terms: termsOf(view),
  }
}
