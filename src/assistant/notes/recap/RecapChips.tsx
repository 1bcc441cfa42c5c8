/*
 * Turns the counts of a recap into a wrapping row of small badges. The finished count gets no
 * badge of its own but changes the wording of the one for action items. The class string for the
 * tinted surface of assistant-written content is kept here too.
 */
import { CircleCheck, CircleHelp, ListChecks } from 'lucide-react'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { pluralText } from './recapTexts'

interface RecapChipsProps {
  decisions?: number
  /**
   * Without a count here `done` has no effect, as one badge serves both. With 5 and `done` 2 it
   * reads "2 of 5 action items done"; with `done` 0 it reads "5 action items".
   */
  actionItems?: number
  /** How many of the action items are done. */
  done?: number
  openQuestions?: number
}

/** What a recap holds, in numbers. Zeros are left out. */
export function RecapChips({ decisions = 0, actionItems = 0, done = 0, openQuestions = 0 }: RecapChipsProps) {
  const t = useTranslation()
  // A false condition renders no node, so with every count at zero the span has no children and
  // `empty:hidden` takes it out of the layout.
  return (
    <span className="flex flex-wrap gap-1.5 empty:hidden">
      {decisions > 0 && (
        <Badge variant="secondary">
          <CircleCheck aria-hidden className="text-success" />
          {pluralText(t, decisions, text('1 decision'), text('{count} decisions'))}
        </Badge>
      )}
      {actionItems > 0 && (
        <Badge variant="secondary">
          <ListChecks aria-hidden className="text-primary" />
          {done > 0
            ? t('{done} of {count} action items done', { done, count: actionItems })
            : pluralText(t, actionItems, text('1 action item'), text('{count} action items'))}
        </Badge>
      )}
      {openQuestions > 0 && (
        <Badge variant="secondary">
          <CircleHelp aria-hidden className="text-warning" />
          {pluralText(t, openQuestions, text('1 open question'), text('{count} open questions'))}
        </Badge>
      )}
    </span>
  )
}

/** The violet light in the corner of everything that the assistant wrote. */
export const RECAP_SURFACE =
  'border border-highlight/25 bg-card bg-radial-[at_0%_0%] from-highlight/15 to-transparent to-60% bg-origin-border'
