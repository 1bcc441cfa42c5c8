import { text } from '@/lib/language/text'

/** One question of a lead form. */
export interface LeadCaptureField {
  id: string
  /** The key of its answer. A field without one is neither shown nor checked. */
  name: string
  label: string
  /** "email", "phone", "text", "textarea", "checkbox", "select", or any type of an input. */
  type: string
  required: boolean
  placeholder: string
  options: string[]
  displayOrder: number
}

/** The texts and fields of a lead form. */
export interface LeadFormConfig {
  headline: string
  subheadline: string
  buttonText: string
  fields: LeadCaptureField[]
  downloadUrl?: string
  calendar_source?: string
  calendarUrl?: string
}

/** A field with defaults for what is not given. */
export const createLeadCaptureField = (given: Partial<LeadCaptureField> = {}): LeadCaptureField => ({
  id: given.id || `${Date.now()}-${Math.random().toString(36).slice(2, 8)}`,
  name: given.name ?? '',
  label: given.label ?? '',
  type: given.type || 'text',
  required: given.required ?? false,
  placeholder: given.placeholder ?? '',
  options: given.options ?? [],
  displayOrder: given.displayOrder ?? 0,
})

/** The fields, numbered in the order in which they stand. */
export const inListOrder = (fields: readonly LeadCaptureField[]): LeadCaptureField[] =>
  fields.map((field, displayOrder) => ({ ...field, displayOrder }))

const requiredField = (name: string, label: string, type: string, placeholder: string) =>
  createLeadCaptureField({ id: name, name, label, type, placeholder, required: true })
const optional = (field: LeadCaptureField) => ({ ...field, required: false })

const EMAIL = requiredField('email', text('Email Address'), 'email', 'you@example.com')
const NAME = requiredField('name', text('Name'), 'text', text('Your name'))
const PHONE = requiredField('phone', text('Phone Number'), 'phone', '(555) 123-4567')

/** What each type of lead form starts with. */
export const LEAD_CAPTURE_FORM_TEMPLATES = {
  email_capture: {
    headline: text('Get Instant Access'),
    subheadline: text('Enter your email to receive the free guide.'),
    buttonText: text('Get Access'),
    fields: [EMAIL],
  },
  lead_magnet: {
    headline: text('Download the Free Guide'),
    subheadline: text('Tell us where to send the resource.'),
    buttonText: text('Send Me the Guide'),
    fields: inListOrder([NAME, EMAIL]),
    downloadUrl: '',
  },
  calendar_booking: {
    headline: text('Book a Strategy Call'),
    subheadline: text('Share your details and choose a time that works.'),
    buttonText: text('Book My Call'),
    fields: inListOrder([NAME, EMAIL, optional(PHONE)]),
    calendar_source: 'external_url',
    calendarUrl: '',
  },
  replay_upsell: {
    headline: text('Watch the Replay'),
    subheadline: text('Get access to the replay and follow-up resources.'),
    buttonText: text('Unlock Replay'),
    fields: [EMAIL],
  },
  sms_optin: {
    headline: text('Get Text Updates'),
    subheadline: text('Enter your number to receive reminders and next steps.'),
    buttonText: text('Text Me Updates'),
    fields: [PHONE],
  },
  custom_form: {
    headline: text('Custom Lead Capture'),
    subheadline: text('Create the exact form you need for this moment.'),
    buttonText: text('Submit'),
    fields: inListOrder([optional(NAME), EMAIL]),
  },
} satisfies Record<string, LeadFormConfig>

const TEMPLATES = new Map<string, LeadFormConfig>(Object.entries(LEAD_CAPTURE_FORM_TEMPLATES))

type Words = (sentence: string) => string
const inEnglish: Words = (sentence) => sentence

const fieldIn = (words: Words) => (field: LeadCaptureField) => ({
  ...field,
  label: words(field.label),
  placeholder: words(field.placeholder),
})

/** The template of a type, with its texts in the host's language; the custom form's for a type that has none. */
export function leadTemplateOf(type: string, words = inEnglish): LeadFormConfig {
  const template = TEMPLATES.get(type) ?? LEAD_CAPTURE_FORM_TEMPLATES.custom_form
  return {
    ...template,
    headline: words(template.headline),
    subheadline: words(template.subheadline),
    buttonText: words(template.buttonText),
    fields: template.fields.map(fieldIn(words)),
  }
}

const signatureOf = ({ type, name, label, required, placeholder, options }: LeadCaptureField) =>
  [type || 'text', name, label, required ? '1' : '0', placeholder, options.join('|')].join('::')

/** Fields of the old template that the host left alone follow the new one; the host's own stay. */
function switchFields(
  own: LeadCaptureField[],
  source: LeadCaptureField[],
  target: LeadCaptureField[],
  words: Words,
) {
  const signatureIn = (field: LeadCaptureField) => signatureOf(fieldIn(words)(field))
  const untouched = source.map(signatureOf)
  if (own.map(signatureIn).join('\n') === untouched.join('\n')) return target
  const kept = own.flatMap((field) =>
    untouched.includes(signatureIn(field)) ? (target.find(({ name }) => name === field.name) ?? []) : field,
  )
  return [...kept, ...target.filter(({ name }) => !kept.some((field) => field.name === name))]
}

/**
 * A form after a change of its type. What the host has written or added is kept. A template's own
 * texts count as left alone in English, too: a colleague may have created the form.
 */
export function applyLeadCaptureTemplate(
  form: Partial<LeadFormConfig>,
  oldType: string,
  newType: string,
  words = inEnglish,
): LeadFormConfig {
  const source = TEMPLATES.has(oldType) ? leadTemplateOf(oldType, words) : undefined
  const target = leadTemplateOf(newType, words)
  const textFor = (key: 'headline' | 'subheadline' | 'buttonText') => {
    const own = form[key]
    return own === undefined || words(own) === source?.[key] ? target[key] : own
  }
  return {
    ...target,
    ...form,
    headline: textFor('headline'),
    subheadline: textFor('subheadline'),
    buttonText: textFor('buttonText'),
    fields: inListOrder(switchFields(form.fields ?? [], source?.fields ?? [], target.fields, words)),
    ...(newType === 'calendar_booking' && { calendar_source: form.calendar_source || 'external_url' }),
  }
}
