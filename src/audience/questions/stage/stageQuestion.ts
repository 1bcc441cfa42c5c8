import { idText, numberOf, textOf } from '@protocol/fields'
import type { QaQuestion } from '@protocol/room/questions'

/** What the stage shows of a question. It never holds the name of somebody who asked anonymously. */
export type StageQuestion = Required<
  Pick<QaQuestion, 'id' | 'question' | 'asker_name' | 'anonymous' | 'votes'>
>

/** Reads it from a question, or from the data of the element that shows one. */
export function toStageQuestion(source: Partial<Record<keyof StageQuestion, unknown>>): StageQuestion {
  const anonymous = source.anonymous === true
  return {
    id: idText(source.id),
    question: textOf(source.question),
    asker_name: anonymous ? 'Anonymous' : textOf(source.asker_name),
    anonymous,
    votes: numberOf(source.votes),
  }
}
