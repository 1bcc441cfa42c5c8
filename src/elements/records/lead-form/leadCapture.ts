import { listOf, numberOf, recordOf, textOf } from '@protocol/fields'
import { overDefaults } from '../overDefaults'
import {
  createLeadCaptureField,
  type LeadCaptureField,
  type LeadFormConfig,
  leadTemplateOf,
} from './leadCaptureTemplates'

const BRANDING = {
  primaryColor: '#8B5CF6',
  /** Empty: the primary color. */
  buttonColor: '',
  backgroundColor: '#1F2937',
  logoUrl: '',
  imageUrl: '',
}
const CONSENT = { enabled: false, required: false, text: '', privacyPolicyUrl: '' }
const SUBMIT_BEHAVIOR = {
  successMessage: '',
  showInlineMessage: true,
  /** Only the server and those who run the room know it. */
  webhookUrl: '',
  redirectUrl: '',
  /** In seconds. */
  redirectDelay: 2,
  downloadTrigger: false,
  closeFormOnSubmit: false,
}
const DISPLAY = {
  size: 'medium',
  fieldSize: 'comfortable',
  buttonSize: 'comfortable',
  cornerRadius: 24,
  imageHeight: 192,
}

/** The data of a classic lead form. */
export interface LeadCapturePayload {
  name: string
  /** The key of its template. */
  type: string
  formConfig: LeadFormConfig
  branding: typeof BRANDING
  consent: typeof CONSENT
  submitBehavior: typeof SUBMIT_BEHAVIOR
  display: typeof DISPLAY
}

/** What somebody has answered to the form's request for their consent. */
export interface LeadConsent {
  consentGiven: boolean
  /** The words that they have read. */
  consentText: string
}

function readField(stored: unknown): LeadCaptureField {
  const { id, name, label, type, required, placeholder, options, displayOrder } = recordOf(stored)
  return createLeadCaptureField({
    id: textOf(id),
    name: textOf(name),
    label: textOf(label),
    type: textOf(type),
    required: required === true,
    placeholder: textOf(placeholder),
    options: listOf(options).map(textOf).filter(Boolean),
    displayOrder: numberOf(displayOrder),
  })
}

/** A lead form as the stage shows it and the server checks it. Its fields stand in the order of display. */
export function readLeadCapture(data?: unknown): LeadCapturePayload {
  const stored = recordOf(data)
  const form = recordOf(stored.formConfig)
  const fields = listOf(form.fields).map(readField)
  return {
    ...stored,
    name: textOf(stored.name),
    type: textOf(stored.type) || 'lead_capture',
    formConfig: {
      ...overDefaults({ headline: '', subheadline: '', buttonText: '' }, form),
      fields: fields.toSorted((one, other) => one.displayOrder - other.displayOrder),
    },
    branding: overDefaults(BRANDING, stored.branding),
    consent: overDefaults(CONSENT, stored.consent),
    submitBehavior: overDefaults(SUBMIT_BEHAVIOR, stored.submitBehavior),
    display: overDefaults(DISPLAY, stored.display),
  }
}

/**
 * Reads a form for its editor, also one in older spellings. The template fills gaps. Without data
 * the form is new. `words` translates the template's texts.
 */
export function loadLeadCaptureRecord(
  data?: unknown,
  words?: (sentence: string) => string,
): LeadCapturePayload {
  const { config, title, description, button_text, fields, ...stored } = recordOf(data)
  const [form, older] = [recordOf(stored.formConfig), recordOf(config)]
  const type = textOf(stored.type) || textOf(older.type) || 'email_capture'
  const template = leadTemplateOf(type, words)
  const formConfig = {
    ...template,
    ...older,
    ...form,
    headline: form.headline ?? older.headline ?? title ?? older.title ?? template.headline,
    subheadline:
      form.subheadline ?? older.subheadline ?? description ?? older.description ?? template.subheadline,
    buttonText:
      form.buttonText ?? older.buttonText ?? button_text ?? older.button_text ?? template.buttonText,
    fields: [form.fields, fields, older.fields, template.fields].find((list) => listOf(list).length > 0),
  }
  return readLeadCapture({ ...stored, type, formConfig })
}

/** An answer key from a label, "Work email" → "work_email"; the index tells equal and empty labels apart. */
function nameFor(label: string, at: number, fields: readonly LeadCaptureField[]): string {
  const words = label.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []
  const name = words.join('_').slice(0, 60)
  const isFree = name && !fields.some((other, index) => index !== at && other.name === name)
  return isFree ? name : `${name || 'field'}_${at + 1}`
}

/** One change to a field: which key, and its new value. */
export type FieldEdit =
  | [key: 'label' | 'type' | 'options' | 'placeholder', value: string]
  | ['required', boolean]

/** The fields after one edit. A label also names the answer; options are typed with commas between them. */
export function updateLeadCaptureField(
  fields: readonly LeadCaptureField[],
  at: number,
  ...[key, value]: FieldEdit
): LeadCaptureField[] {
  function edit(field: LeadCaptureField): LeadCaptureField {
    if (key === 'label') return { ...field, label: value, name: nameFor(value, at, fields) }
    if (key === 'options') return { ...field, options: value.split(',').flatMap((one) => one.trim() || []) }
    const needsOptions = key === 'type' && value === 'select' && field.options.length === 0
    return { ...field, [key]: value, ...(needsOptions && { options: ['Option 1', 'Option 2'] }) }
  }
  return fields.map((field, index) => (index === at ? edit(field) : field))
}
