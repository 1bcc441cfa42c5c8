/*
 * Shows a plan as a timeline or, where its dates do not allow one, as a numbered list.
 * `planTimelineRows` makes that choice by returning null, and both forms receive the same `big`
 * and the same `formatDay`, which writes days in the interface language. A plan that is missing or
 * has no items gives a hint instead.
 */
import { Flag } from 'lucide-react'
import type { OxaPlan, OxaPlanItem } from '@protocol/oxa/workspace'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { formatShortDay } from '@/lib/time/formats'
import { EmptyViewHint } from '../controls/workspaceParts'
import { OxaPlanTimeline } from './OxaPlanTimeline'
import { parsePlanDate, planTimelineRows } from './planTimeline'

const STAGGER_MS = 30

interface OxaPlanListProps {
  items: readonly OxaPlanItem[]
  big: boolean
  formatDay: (day: number) => string
}

function OxaPlanList({ items, big, formatDay }: OxaPlanListProps) {
  const t = useTranslation()
  function describe({ owner, start, end, dependsOn = [] }: OxaPlanItem): string {
    // The set merges equal start and end dates, so a one-day step shows one date, and the filter
    // drops missing ones. Text that is not a real date, such as "soon", is shown as written.
    const dates = [...new Set([start, end])].filter(Boolean).map((written) => {
      const day = parsePlanDate(written)
      return day === null ? written : formatDay(day)
    })
    // When two items share an id the last one wins, as it does for the timeline's arrows. An id
    // that matches no item is left out.
    const steps = dependsOn.flatMap((id) => items.findLast((item) => item.id === id)?.title ?? []).join(', ')
    return [owner, dates.join(' – '), steps && t('after {steps}', { steps })].filter(Boolean).join(' · ')
  }
  return (
    <ol className="flex flex-col gap-1.5">
      {items.map((item, index) => (
        <li
          key={index}
          className="flex items-center gap-3 rounded-xl border bg-foreground/3 px-3 py-2.5 motion-safe:animate-rise"
          style={{ animationDelay: `${index * STAGGER_MS}ms` }}
        >
          <span
            className={cn(
              'grid size-7 shrink-0 place-items-center rounded-full text-xs font-semibold',
              item.milestone ? 'bg-warning/15 text-warning' : 'bg-primary/20 text-primary',
            )}
          >
            {item.milestone ? (
              <Flag role="img" aria-label={t('Milestone')} className="size-3.5" />
            ) : (
              index + 1
            )}
          </span>
          <div className="min-w-0 wrap-anywhere">
            <p className={cn('font-medium', big ? 'text-lg' : 'text-sm')}>{item.title}</p>
            <p className={cn('text-muted-foreground', big ? 'text-sm' : 'text-xs')}>{describe(item)}</p>
          </div>
        </li>
      ))}
    </ol>
  )
}

/** The plan: a timeline when every step has a date, else a numbered list. `big` is for everyone's screen. */
export function OxaPlanView({ plan, big = false }: { plan?: OxaPlan | null; big?: boolean }) {
  const t = useTranslation()
  const locale = useUiLocale()
  if (!plan?.items.length)
    return (
      <EmptyViewHint view="plan">
        {t('Ask Oxa to “turn this into a plan” and she lays out the steps, owners and dates.')}
      </EmptyViewHint>
    )
  // Null if an item has no readable date, but also for a plan of one item, so a single dated step
  // is shown as a list.
  const timeline = planTimelineRows(plan.items)
  const shared = { big, formatDay: (day: number) => formatShortDay(day, { locale }) }
  return (
    <div className="flex flex-col gap-3">
      {plan.title && (
        <h4 className={cn('font-semibold tracking-tight wrap-anywhere', big && 'text-2xl')}>{plan.title}</h4>
      )}
      {timeline ? (
        <OxaPlanTimeline timeline={timeline} {...shared} />
      ) : (
        <OxaPlanList items={plan.items} {...shared} />
      )}
    </div>
  )
}
