/*
 * Lists a meeting's questions in the order given, each with its asker, its state, its votes and
 * any written answer.
 */
import { ArrowUp, CircleCheck, CircleDashed } from 'lucide-react'
import { type AnyRecord, idText, numberOf, textOf } from '@protocol/fields'
import { useTranslation } from '@/lib/language/translate'

function Question({ asked }: { asked: AnyRecord }) {
  const t = useTranslation()
  // The anonymous flag wins over a name that the record still carries, so the name must not be
  // shown elsewhere in the row. A missing name gets the same label.
  const name = (!asked.anonymous && textOf(asked.askerName)) || t('Anonymous')
  // The answer's text is separate from the `answered` flag: a question marked as answered may have
  // no text, and then shows only the tick and the label. Votes are shown only above zero.
  const [votes, answer] = [numberOf(asked.votes), textOf(asked.answer)]
  return (
    <li className="flex gap-2.5">
      {asked.answered ? (
        <CircleCheck aria-hidden className="mt-1 size-4 shrink-0 text-success" />
      ) : (
        <CircleDashed aria-hidden className="mt-1 size-4 shrink-0 text-muted-foreground" />
      )}
      <div className="min-w-0">
        <p className="font-medium text-foreground">{textOf(asked.question)}</p>
        <p className="flex flex-wrap items-center gap-x-3 text-xs text-muted-foreground">
          <span>{t('Asked by {name}', { name })}</span>
          <span>{asked.answered ? t('Answered') : t('Unanswered')}</span>
          {votes > 0 && (
            <span className="flex items-center gap-0.5 tabular-nums">
              <ArrowUp aria-hidden className="size-3" />
              {votes}
            </span>
          )}
        </p>
        {answer && <p className="mt-2 border-l-2 border-success/50 pl-3 whitespace-pre-line">{answer}</p>}
      </div>
    </li>
  )
}

/** What was asked in a meeting, and what was answered. */
export function QaQuestionList({ questions }: { questions: readonly AnyRecord[] }) {
  const t = useTranslation()
  // Renders nothing at all, so a caller that wants a message for no questions has to bring its
  // own.
  if (questions.length === 0) return null
  return (
    <ol aria-label={t('Q&A Questions')} className="flex flex-col gap-4">
      {questions.map((asked, index) => (
        <Question key={idText(asked.id) || index} asked={asked} />
      ))}
    </ol>
  )
}
