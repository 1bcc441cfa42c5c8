/*
 * Draws a summary as foldable cards: an executive card with overview, takeaways, topics and next
 * steps, then one card for each list that has items. Every card is a SummarySection that keeps its
 * own open state, so folding one leaves the others alone. The content comes from the already
 * cleaned summary and is only laid out here, with strings and small fragments passing through the
 * same bullet list.
 */
import { Brain, ChevronRight, CircleHelp, Gavel, ListChecks, type LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import type { Summary } from './readSummary'

export interface SummarySectionProps {
  title: string
  icon: LucideIcon
  /** The text class that colors the icon. */
  color: string
  /**
   * Undefined hides the badge, while 0 would still be shown.
   */
  badge?: number
  /**
   * Sets only the first state; a later change of this prop neither folds nor unfolds the card.
   */
  defaultOpen?: boolean
  children: ReactNode
}

/** A card that folds. */
export function SummarySection({
  title,
  icon: Icon,
  color,
  badge,
  defaultOpen = true,
  children,
}: SummarySectionProps) {
  // While folded, the children are not rendered at all, so any state inside them is lost on
  // closing.
  const [isOpen, setIsOpen] = useState(defaultOpen)
  return (
    <section className="rounded-lg border bg-muted/40">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          className="focus-ring flex min-h-11 w-full items-center gap-2 rounded-lg px-3 text-left text-sm font-semibold"
          onClick={() => setIsOpen(!isOpen)}
        >
          <Icon aria-hidden className={cn('size-4 shrink-0', color)} />
          {title}
          {badge !== undefined && <Badge variant="secondary">{badge}</Badge>}
          <ChevronRight
            aria-hidden
            className={cn('ml-auto size-4 text-muted-foreground transition-transform', isOpen && 'rotate-90')}
          />
        </button>
      </h3>
      {isOpen && (
        <div className="flex flex-col gap-3 px-3 pb-3 text-sm leading-relaxed text-foreground/85 wrap-anywhere">
          {children}
        </div>
      )}
    </section>
  )
}

/**
 * Line breaks inside an item are kept, because the extraction can return one item of several
 * lines. The items have no ids, so their place serves as the key, which suits a list without state
 * of its own.
 */
const Bullets = ({ items }: { items: readonly ReactNode[] }) => (
  <ul className="flex list-disc flex-col gap-1.5 pl-5 whitespace-pre-line marker:text-muted-foreground">
    {items.map((item, index) => (
      <li key={index}>{item}</li>
    ))}
  </ul>
)

/**
 * The negative margin takes back half of the card's gap, so that a heading sits closer to what it
 * introduces than to what precedes it.
 */
const Heading = ({ children }: { children: ReactNode }) => (
  <h4 className="-mb-1.5 text-xs font-semibold text-muted-foreground">{children}</h4>
)

function ExecutiveSummary({ summary: { overview, takeaways, topics, nextSteps } }: { summary: Summary }) {
  const t = useTranslation()
  // The takeaways heading stays even without takeaways, and a sentence says that there are none.
  // The topics row is always rendered but hidden by CSS when empty, so it leaves no double gap.
  return (
    <SummarySection title={t('Executive Summary')} icon={Brain} color="text-primary">
      {overview && <p className="whitespace-pre-line">{overview}</p>}
      <Heading>{t('Key Takeaways')}</Heading>
      {takeaways.length > 0 ? (
        <Bullets items={takeaways} />
      ) : (
        <p className="text-muted-foreground">{t('No key takeaways were generated for this recording.')}</p>
      )}
      <div className="flex flex-wrap gap-1.5 empty:hidden">
        {topics.map((topic, index) => (
          <Badge key={index} variant="outline">
            {topic}
          </Badge>
        ))}
      </div>
      {nextSteps.length > 0 && (
        <>
          <Heading>{t('Next Steps')}</Heading>
          <Bullets items={nextSteps} />
        </>
      )}
    </SummarySection>
  )
}

/** The sections of a summary that have something to say. */
export function SummarySections({ summary }: { summary: Summary }) {
  const t = useTranslation()
  // These fragments need no keys of their own, as Bullets wraps each in a keyed list item.
  const actions = summary.actionItems.map(({ task, assignee, context }) => (
    <>
      {task} {assignee && <Badge variant="secondary">{assignee}</Badge>}
      {context && <span className="block text-xs text-muted-foreground">{context}</span>}
    </>
  ))
  // Empty lists are filtered out before drawing, so a badge here is at least 1.
  const lists = [
    { title: t('Action Items'), icon: ListChecks, color: 'text-success', items: actions },
    { title: t('Key Decisions'), icon: Gavel, color: 'text-primary', items: summary.decisions },
    { title: t('Questions Raised'), icon: CircleHelp, color: 'text-warning', items: summary.questions },
  ].filter(({ items }) => items.length > 0)
  // The executive card also appears for takeaways alone, which can come from the notes without any
  // summary record. In the list cards, items is split off before the spread because SummarySection
  // has no such prop, and the translated title is the key, so titles must differ.
  return (
    <>
      {(summary.hasSummary || summary.takeaways.length > 0) && <ExecutiveSummary summary={summary} />}
      {lists.map(({ items, ...section }) => (
        <SummarySection key={section.title} {...section} badge={items.length}>
          <Bullets items={items} />
        </SummarySection>
      ))}
    </>
  )
}
