import { textOf } from '@protocol/fields'
import { text, translate } from '@/lib/language/translate'
import type { Registrant } from './registrant'

/** A question of the host's forms. People's answers are stored under its id. */
export interface AskedQuestion {
  id: string
  label: string
}

interface Answer extends AskedQuestion {
  value: string
}

/** What some forms ask besides the host's questions. */
const OWN_QUESTIONS: readonly AskedQuestion[] = [
  { id: 'company', label: text('Company') },
  { id: 'selected_time', label: text('Chosen time') },
]

/** What somebody has answered, in the order of the form; what is no longer asked comes last, under its id. */
export function answersOf(
  { customFields = {} }: Registrant,
  questions: readonly AskedQuestion[],
): readonly Answer[] {
  const own = OWN_QUESTIONS.map(({ id, label }) => ({ id, label: translate(label) }))
  const labels = new Map([...questions, ...own].toReversed().map(({ id, label }) => [id, label]))
  const order = [...labels.keys()].toReversed()
  const others = Object.keys(customFields).filter((id) => id !== 'host_note' && !labels.has(id))
  return [...order, ...others].flatMap((id) => {
    const value = textOf(customFields[id]).trim()
    return value ? { id, label: labels.get(id) ?? id, value } : []
  })
}
