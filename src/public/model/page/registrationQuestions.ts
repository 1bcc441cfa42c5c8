import { firstText, idText, isRecord, listOf } from '@protocol/fields'

/** One of the host's own questions, as the form asks it and the server checks it. */
export interface RegistrationQuestion {
  /** The answer is stored under it. */
  id: string
  label: string
  type: string
  required: boolean
  placeholder: string
  options: string[]
}

/** The form asks for name and email itself; some records also carry them in their list. */
const IDENTITY_KEYS = new Set(['name', 'fullname', 'firstname', 'lastname', 'email', 'emailaddress'])

/** The questions that visitors are asked besides name and email, in the host's order. */
export function readQuestions(list: unknown): RegistrationQuestion[] {
  return listOf(list).flatMap((entry, index) => {
    if (!isRecord(entry) || entry.enabled === false || entry.locked === true) return []
    const id = firstText(entry, 'id', 'field_id') || `field_${index + 1}`
    if (IDENTITY_KEYS.has(id.toLowerCase().replace(/[^\p{L}\p{N}]/gu, ''))) return []
    return {
      id,
      label: firstText(entry, 'label', 'name') || id,
      type: firstText(entry, 'type') || 'text',
      required: entry.required === true,
      placeholder: firstText(entry, 'placeholder'),
      options: listOf(entry.options).map(idText).filter(Boolean),
    }
  })
}
