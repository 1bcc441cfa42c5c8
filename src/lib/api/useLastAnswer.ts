import { useState } from 'react'

/**
 * The last answer about a subject. Unlike `keepPreviousData`, it also stays when the next page or
 * search fails.
 */
export function useLastAnswer<Answer>(
  answer: Answer | undefined,
  subject: unknown = null,
): Answer | undefined {
  const [last, setLast] = useState({ answer, subject })
  const isOfAnother = subject !== last.subject
  if (isOfAnother || (answer !== undefined && answer !== last.answer)) setLast({ answer, subject })
  return isOfAnother ? answer : (answer ?? last.answer)
}
