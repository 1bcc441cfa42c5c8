import { useEffect, useState, useSyncExternalStore } from 'react'
import type { Question, QuestionQueue } from '@/lib/dialogs/questionQueue'

interface ShownQuestion<Config, Answer> {
  question?: Question<Config, Answer>
  /** False while the answered question's dialog closes. */
  isOpen: boolean
}

/**
 * The first question of a queue. A step in the browser's history leaves the page that asked, so all
 * open questions then get the answer `whenLeft`.
 */
export function useQuestion<Config, Answer>(
  queue: QuestionQueue<Config, Answer>,
  whenLeft: Answer,
): ShownQuestion<Config, Answer> {
  const head = useSyncExternalStore(queue.subscribe, queue.getHead, () => undefined)
  const [latest, setLatest] = useState(head)
  if (head && head !== latest) setLatest(head)

  useEffect(() => {
    const onHistoryStep = (): void => queue.answerAll(whenLeft)
    window.addEventListener('popstate', onHistoryStep)
    return () => window.removeEventListener('popstate', onHistoryStep)
  }, [queue, whenLeft])

  return { question: head ?? latest, isOpen: head !== undefined }
}
