import { idText, isRecord, listOf, recordOf, trimmedTextOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { readFlag } from './settingReaders'

/** One question of the registration form. Its answer is stored under its id. */
export interface RegistrationField {
  id: string
  field_id: string
  name: string
  label: string
  type: string
  required: boolean
  enabled: boolean
  placeholder?: string
  options?: readonly string[]
}

const LOCKED_KEYS = ['name', 'full_name', 'first_name', 'last_name', 'email', 'email_address']

const DEFAULT_FIELDS = [
  { id: 'name', label: text('Name') },
  { id: 'email', label: text('Email'), type: 'email' },
]

/** Whether a question asks who registers: hosts can't remove it or make it optional. */
export const isLockedField = ({ id }: Pick<RegistrationField, 'id'>): boolean => LOCKED_KEYS.includes(id)

/** "Job Title" becomes "job_title"; a label without letters or digits gets the fallback. */
export const fieldKeyOf = (label: string, fallback: string): string =>
  label
    .toLowerCase()
    .match(/[\p{L}\p{N}]+/gu)
    ?.join('_') ?? fallback

/** A stored question, which may be just its label, with every member filled in. */
export function normalizeRegistrationField(entry: unknown, index: number): RegistrationField {
  const given = typeof entry === 'string' ? { label: entry } : recordOf(entry)
  const name = trimmedTextOf(given.name)
  const label = trimmedTextOf(given.label) || name || idText(given.id) || `Field ${index + 1}`
  const id = fieldKeyOf(idText(given.id) || idText(given.field_id) || name || label, `field_${index}`)
  const isLocked = isLockedField({ id })
  return {
    ...given,
    id,
    field_id: idText(given.field_id) || id,
    name: name || label,
    label,
    type: trimmedTextOf(given.type) || 'text',
    required: isLocked || readFlag(given.required, false),
    enabled: isLocked || readFlag(given.enabled, true),
  }
}

/** The questions of a record in form order, each key once; name and email for a record that has none. */
export function normalizeRegistrationFields(list: unknown): RegistrationField[] {
  const entries = listOf(list).filter((entry) => isRecord(entry) || trimmedTextOf(entry))
  const byKey = new Map<string, RegistrationField>()
  for (const field of (entries.length > 0 ? entries : DEFAULT_FIELDS).map(normalizeRegistrationField)) {
    if (!byKey.has(field.id)) byKey.set(field.id, field)
  }
  return [...byKey.values()]
}

/** The questions that the public form asks besides its own for name and email. */
export const customRegistrationFields = (fields: readonly RegistrationField[]): RegistrationField[] =>
  fields.filter((field) => field.enabled && !isLockedField(field))

/** Questions that many hosts ask, ready to add. */
export const SUGGESTED_REGISTRATION_FIELDS = [
  { id: 'company', label: text('Company') },
  { id: 'job_title', label: text('Job Title') },
  { id: 'phone', label: text('Phone Number'), type: 'tel' },
  { id: 'linkedin', label: text('LinkedIn Profile'), type: 'url' },
  { id: 'questions', label: text('Questions/Comments'), type: 'textarea' },
].map(normalizeRegistrationField)

/** Whether a question still has its suggested text: then visitors read it in their own language. */
export const isSuggestedQuestion = (question: Pick<RegistrationField, 'id' | 'label'>): boolean =>
  SUGGESTED_REGISTRATION_FIELDS.some(({ id, label }) => id === question.id && label === question.label)
