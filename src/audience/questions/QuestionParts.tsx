/*
 * Draws the pieces that question lists share: a row of choices, a line of facts, the card around a
 * question and the notice for a failed load. None of them holds state: what is pressed, answered
 * or being fetched comes in as props, and clicks go out through callbacks. The card leaves slots
 * for votes, facts and actions, so different lists can fill one layout.
 */
import { Children, type ReactNode } from 'react'
import { Button } from '@/components/ui/Button'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'

/** A row of buttons of which one is pressed. */
export function Segments<Id extends string>({
  label,
  chosen,
  names,
  onChoose,
}: {
  label: string
  chosen: Id
  /**
   * Gives the order as well as the labels, since the buttons follow the object's keys as they were
   * written.
   */
  names: Record<Id, string>
  onChoose: (id: Id) => void
}) {
  return (
    <div role="group" aria-label={label} className="flex shrink-0 gap-0.5 rounded-[10px] bg-foreground/6 p-1">
      {(Object.keys(names) as Id[]).map((id) => (
        <button
          key={id}
          type="button"
          aria-pressed={id === chosen}
          className="focus-ring h-7 flex-auto truncate rounded-md px-2 text-xs font-medium text-muted-foreground tabular-nums transition-colors hover:text-foreground aria-pressed:bg-background aria-pressed:text-foreground aria-pressed:shadow-sm dark:aria-pressed:bg-accent pointer-coarse:h-10 pointer-coarse:text-sm"
          onClick={() => onChoose(id)}
        >
          {names[id]}
        </button>
      ))}
    </div>
  )
}

/** Small facts about a question, with a dot between them. */
export function Facts({ children }: { children: ReactNode }) {
  // Empty facts vanish together with their dot, so callers can write a condition in front of a
  // fact: 'by Ann', false and 'Answered' become 'by Ann • Answered'. A bare 0 is dropped too.
  return (
    <p className="text-xs leading-5 text-muted-foreground wrap-anywhere">
      {Children.toArray(children)
        .filter(Boolean)
        .flatMap((fact, index) => (index > 0 ? [' • ', fact] : [fact]))}
    </p>
  )
}

interface QuestionFrameProps {
  /** The votes, at the left. */
  votes: ReactNode
  question: string
  /**
   * Shown whenever it is not empty, whatever isAnswered says; that flag only colours the card.
   */
  answer?: string
  isAnswered: boolean
  /** What stands between question and answer. */
  children: ReactNode
  actions?: ReactNode
}

/** The card of a question in a list. */
export function QuestionFrame({
  votes,
  question,
  answer,
  isAnswered,
  children,
  actions,
}: QuestionFrameProps) {
  const t = useTranslation()
  return (
    <li
      className={cn(
        'flex flex-col gap-2.5 rounded-xl border bg-card p-3',
        isAnswered && 'border-success/25 bg-success/6',
      )}
    >
      <div className="flex items-start gap-3">
        {votes}
        <div className="flex min-w-0 flex-1 flex-col items-start gap-1">
          <p
            dir="auto"
            className="max-h-[50vh] max-w-full overflow-y-auto text-sm font-medium whitespace-pre-wrap wrap-anywhere"
          >
            {question}
          </p>
          {children}
          {answer && (
            <p className="mt-1 border-l-2 border-success/60 pl-2 text-sm whitespace-pre-wrap wrap-anywhere">
              <span className="font-medium text-success">{t('Answer:')}</span> {answer}
            </p>
          )}
        </div>
      </div>
      {actions}
    </li>
  )
}

/** Says that a list could not be read. */
export function LoadFailure({ isFetching, onRetry }: { isFetching: boolean; onRetry: () => unknown }) {
  // Made of a span because the attendees' list puts it inside a paragraph or another span, where a
  // block element would be invalid. The result of onRetry is ignored, so a refetch that returns a
  // promise can be passed as it is.
  const t = useTranslation()
  return (
    <span className="flex flex-col items-center gap-3">
      {t("We can't load the questions right now. We'll keep trying.")}
      <Button variant="outline" size="sm" disabled={isFetching} onClick={() => void onRetry()}>
        {t('Try again')}
      </Button>
    </span>
  )
}
