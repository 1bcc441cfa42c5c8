/*
 * Turns loose data about a poll or a lead form into the record of that kind. Texts, fields and
 * colors are first gathered from their possible places, with the brand kit supplying the primary
 * color, and the record's own reader then completes the result. A lead form's fields also get
 * distinct keys on the way.
 */
import { idText, listOf, recordOf, textOf, type AnyRecord, firstFilled } from '@protocol/fields'
import { text, translate } from '@/lib/language/translate'
import { loadLeadCaptureRecord } from '../../records/lead-form/leadCapture'
import { readPoll } from '../../records/poll'
import { wordsOf } from '../reading/requestWords'
import { resolveWendroBrandColors } from './brandColors'

export const buildWendroPoll = (data: AnyRecord, name: string, kit: unknown) =>
  readPoll(
    { ...data, question: wordsOf(data.question) || wordsOf(data.headline) },
    { name, accentColor: resolveWendroBrandColors(kit).primary },
  )

/**
 * Translated only when a field is built, together with labels that came in the data.
 */
const CONTACT_LABELS = { email: text('Email Address'), phone: text('Phone Number') }

function contactKindOf({ type }: AnyRecord) {
  if (type === 'tel' || type === 'phone') return 'phone'
  return type === 'email' ? 'email' : null
}

/** Gives each field its own key. The first email and phone fields get the keys that leads need. */
function withUniqueKeys(fields: readonly AnyRecord[]) {
  // The contact kinds are reserved before any key is given out. A plain field named "email" that
  // stands ahead of the real email field thus becomes email_2 and cannot take its key.
  const contacts = fields.map(contactKindOf)
  const used = new Set<string | null>(contacts)
  function freeKey(base: string): string {
    let key = base
    for (let count = 2; used.has(key); count++) key = `${base}_${count}`
    used.add(key)
    return key
  }
  return fields.map((field, index) => {
    const contact = contacts[index]
    // Only the first field of a contact kind sits at its own indexOf. Fields of email, email, tel
    // and an empty one, the first two named "email", get email, email_2, phone and field_4.
    const isPrimary = contact && contacts.indexOf(contact) === index
    const key = isPrimary
      ? contact
      : freeKey(idText(field.name) || idText(field.key) || idText(field.id) || `field_${index + 1}`)
    return {
      id: key,
      name: key,
      // The usual names of fields are known in the host's language.
      label: translate(
        wordsOf(
          firstFilled(field.label, field.name, contact ? CONTACT_LABELS[contact] : `Field ${index + 1}`),
        ),
      ),
      type: contact ?? field.type,
      required: field.required ?? true,
      placeholder: field.placeholder,
      options: field.type === 'select' ? field.options : [],
      displayOrder: field.displayOrder ?? index,
    }
  })
}

export function buildWendroLeadCapture(data: AnyRecord, name: string, kit: unknown) {
  const form = recordOf(data.formConfig)
  const consent = recordOf(data.consent)
  const first = (...values: unknown[]) => values.map(wordsOf).find(Boolean)
  // An empty list counts as none, so the form's fields give way to the top-level ones, and those
  // to a single email field.
  const fields = [form.fields, data.fields].map(listOf).find((list) => list.length > 0) ?? [{ type: 'email' }]
  const button = first(form.buttonText, data.submitButton, data.buttonText)
  const { primary } = resolveWendroBrandColors(kit)
  // Spreads come after the defaults, so the data's own values win: consentText switches consent
  // on, but an explicit enabled: false in data.consent switches it off again.
  return loadLeadCaptureRecord({
    name: textOf(data.name) || name,
    type: data.type,
    formConfig: {
      headline: first(form.headline, data.headline),
      subheadline: first(form.subheadline, data.subheadline, translate('Share your details to continue.')),
      buttonText: button && translate(button),
      fields: withUniqueKeys(fields.map(recordOf)),
    },
    branding: { primaryColor: primary, buttonColor: primary, ...recordOf(data.branding) },
    consent: {
      enabled: !!textOf(data.consentText),
      text: textOf(data.consentText) || translate('I agree to receive updates.'),
      ...consent,
    },
    submitBehavior: {
      successMessage: translate('Thanks! You are on the list.'),
      ...recordOf(data.submitBehavior),
    },
  })
}
