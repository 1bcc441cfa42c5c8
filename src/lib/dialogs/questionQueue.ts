import { createSignal } from '../live/Live'
import { callForQuestions } from './overlays'

/** Something the page asks, waiting for its turn or for its answer. */
export interface Question<Config, Answer> {
  readonly id: string
  readonly config: Config
  readonly answer: Promise<Answer>
}

interface QueuedQuestion<Config, Answer> extends Question<Config, Answer> {
  readonly dedupKey: string
  readonly settle: (answer: Answer) => void
}

export interface QuestionQueue<Config, Answer> {
  ask: (config: Config, dedupKey: string) => Promise<Answer>
  /** The question on screen. */
  getHead: () => Question<Config, Answer> | undefined
  subscribe: (onChange: () => void) => () => void
  /** Answers a question once; the next one comes up. */
  answer: (id: string, answer: Answer) => void
  answerAll: (answer: Answer) => void
}

const onNextFrame = (task: () => void): void => {
  if (typeof requestAnimationFrame === 'function') requestAnimationFrame(task)
  else task()
}

/** A dialog would be invisible behind an element that fills the screen. */
function leaveFullscreen(): void {
  if (document.fullscreenElement) document.exitFullscreen().catch(() => {})
}

/** Questions that come up one at a time, in the order they were asked. The same question asked again shares its answer. */
export function createQuestionQueue<Config, Answer>(idPrefix: string): QuestionQueue<Config, Answer> {
  const changed = createSignal()
  let queue: readonly QueuedQuestion<Config, Answer>[] = []
  let head: QueuedQuestion<Config, Answer> | undefined

  const showHead = (): void => {
    if (head === queue[0]) return
    head = queue[0]
    changed.emit()
  }

  return {
    ask(config, dedupKey) {
      const same = queue.find((question) => question.dedupKey === dedupKey)
      if (same) return same.answer
      leaveFullscreen()
      callForQuestions()
      let settle: (answer: Answer) => void = () => {}
      const answer = new Promise<Answer>((resolve) => (settle = resolve))
      const id = `${idPrefix}_${Date.now()}_${Math.random().toString(36).slice(2, 7)}`
      queue = [...queue, { id, config, dedupKey, answer, settle }]
      onNextFrame(showHead)
      return answer
    },
    getHead: () => head,
    subscribe: changed.subscribe,
    answer(id, answer) {
      const question = queue.find((queued) => queued.id === id)
      queue = queue.filter((queued) => queued !== question)
      showHead()
      question?.settle(answer)
    },
    answerAll(answer) {
      const unanswered = queue
      queue = []
      showHead()
      for (const question of unanswered) question.settle(answer)
    },
  }
}
