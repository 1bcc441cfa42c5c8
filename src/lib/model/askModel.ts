import { trimmedTextOf } from '@protocol/fields'
import { apiClient } from '@/lib/api/apiClient'
import { TIMED_OUT, withDeadline } from '@/lib/async/withDeadline'

const ANSWER_WITHIN_MS = 45_000

/** The language model's answer in free text; empty when it gave none. It never looks anything up on the internet. */
export async function askModel(prompt: string): Promise<string> {
  const asked = apiClient.integrations.Core.InvokeLLM({ prompt, add_context_from_internet: false })
  const answer = await withDeadline(asked, ANSWER_WITHIN_MS)
  if (answer === TIMED_OUT) throw new Error('The model took too long to respond.')
  return trimmedTextOf(answer.text)
}
