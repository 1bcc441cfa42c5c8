import {
  fieldKeyOf,
  isLockedField,
  normalizeRegistrationField,
  type RegistrationField,
} from '@/public/model/webinar/registrationFields'

type Questions = readonly RegistrationField[]

/** The list with a question of the host's own words, unless the words are blank or it has that question. */
export function addCustomQuestion(questions: Questions, typed: string): RegistrationField[] {
  const label = typed.trim()
  const id = fieldKeyOf(label, `custom_${Date.now()}`)
  const isNew = label !== '' && !questions.some((question) => question.id === id)
  return isNew ? [...questions, normalizeRegistrationField({ id, label }, questions.length)] : [...questions]
}

/** The list with one question changed. A locked one stays asked and required. */
export const changeQuestion = (questions: Questions, id: string, changes: Partial<RegistrationField>) =>
  questions.map((question, index) =>
    question.id === id ? normalizeRegistrationField({ ...question, ...changes }, index) : question,
  )

/** The list without one question, unless that is locked. */
export const removeQuestion = (questions: Questions, id: string) =>
  questions.filter((question) => question.id !== id || isLockedField(question))
