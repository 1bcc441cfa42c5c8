/*
 * Shows what the audience has done in one stream as three folding sections: totals, the leading
 * participants and a breakdown in points. The figures are read from the stream during render and
 * passed down as plain props, so nothing here keeps a copy of them. Which sections are open is
 * also held outside: a click builds a new record of open sections and hands it to the parent, and
 * the fold moves once that record comes back as a prop.
 */
import { Activity, ChevronDown, Gem, type LucideIcon, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import type { ParticipantEngagement, ReactionStream } from '../reactions/ReactionStream'

/** Which sections are open. */
export type ExpandedSections = Record<'engagement' | 'actions' | 'value', boolean>

const NOTE = 'text-xs text-muted-foreground'

interface SectionProps {
  icon: LucideIcon
  title: string
  /**
   * Controlled by the parent. The section has no state of its own, so a click changes nothing
   * until this prop changes.
   */
  isOpen: boolean
  onToggle: () => void
  children: ReactNode
}

/**
 * The children stay mounted while the section is closed. `inert` then takes them out of the tab
 * order and also drives the styles: the grid row goes from 1fr to 0fr, which lets the height
 * animate without being measured. The inner box needs its hidden overflow, or the content would
 * stick out of the row as it shrinks.
 */
function EngagementSection({ icon: Icon, title, isOpen, onToggle, children }: SectionProps) {
  return (
    <section className="rounded-xl border bg-card">
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={onToggle}
          className="focus-ring flex min-h-11 w-full items-center gap-2 rounded-xl px-3 text-left text-sm font-semibold"
        >
          <Icon aria-hidden className="size-4 text-highlight" />
          <span className="flex-1">{title}</span>
          <ChevronDown
            aria-hidden
            className={cn('size-4 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
          />
        </button>
      </h3>
      <div
        inert={!isOpen}
        className="grid grid-rows-[1fr] duration-200 inert:invisible inert:grid-rows-[0fr] inert:opacity-0 motion-safe:transition-all"
      >
        <div className="overflow-hidden">
          <div className="flex flex-col gap-2.5 px-3 pb-3 text-sm tabular-nums">{children}</div>
        </div>
      </div>
    </section>
  )
}

/**
 * Renders a dt and dd pair, so it belongs inside a dl. The large form spans three columns and
 * fills a whole row of the three-column grid used below.
 */
function Figure({ label, value, isLarge }: { label: string; value: number; isLarge?: boolean }) {
  return (
    <div className={cn('rounded-lg bg-foreground/5 px-2.5 py-2', isLarge && 'col-span-3')}>
      <dt className={cn(NOTE, 'truncate')}>{label}</dt>
      <dd className={cn('font-semibold', isLarge ? 'text-3xl tracking-tight' : 'text-lg')}>{value}</dd>
    </div>
  )
}

/**
 * Just the count 1 takes the singular: 0 reads "0 pts", 1 reads "1 pt".
 */
function Points({ count, className, children }: { count: number; className?: string; children: ReactNode }) {
  const t = useTranslation()
  return (
    <div className={cn('flex items-center justify-between gap-3', className)}>
      <div className="min-w-0">{children}</div>
      <span className="shrink-0 font-semibold">{count === 1 ? t('1 pt') : t('{count} pts', { count })}</span>
    </div>
  )
}

/**
 * Takes a participant's fields directly as props. A participant with an empty name is shown as
 * Anonymous.
 */
function TopParticipant({ userName, score: count }: ParticipantEngagement) {
  const t = useTranslation()
  return (
    <Points count={count}>
      <p className="truncate font-medium">{userName || t('Anonymous')}</p>
      <p className={NOTE}>
        {count === 1 ? t('{count} engagement point', { count }) : t('{count} engagement points', { count })}
      </p>
    </Points>
  )
}

interface SectionsProps {
  stream: ReactionStream
  expanded: ExpandedSections
  /**
   * Receives the whole record, not just the section that changed.
   */
  onExpandedChange: (expanded: ExpandedSections) => void
}

/** The audience's reactions in three sections that fold. */
export function EngagementSections({ stream, expanded, onExpandedChange }: SectionsProps) {
  const t = useTranslation()
  useLive(stream)
  const score = stream.getTotalScore()
  // These two add up to the Total Value line: 12 reactions and 3 boosted ones give 15 points
  // there, whatever the score is.
  const [reactions, boosted] = [stream.getTotalReactions(), stream.getTotalBoostedReactions()]
  // The full list is kept for its length. With 7 participants the Active figure says 7, while the
  // actions section lists the first 3 in the order the stream gives them.
  const active = stream.getTopParticipants()
  const top = active.slice(0, 3)
  // True when the three totals and the list of participants are all empty. It brings up the
  // explaining notes in the first and last sections; the middle one goes by the list alone.
  const isQuiet = score + reactions + boosted + top.length === 0
  // Makes the two props that tie a section to its key in the record.
  const folding = (key: keyof ExpandedSections) => ({
    isOpen: expanded[key],
    // Copies the record and flips one key, so the other sections stay as they are. With engagement
    // and actions open and value closed, a click on value leaves all three open.
    onToggle: () => onExpandedChange({ ...expanded, [key]: !expanded[key] }),
  })
  return (
    <div className="flex flex-col gap-2">
      <EngagementSection icon={Activity} title={t('Engagement Summary')} {...folding('engagement')}>
        <dl className="grid grid-cols-3 gap-1.5">
          <Figure isLarge label={t('Live Engagement Score')} value={score} />
          <Figure label={t('Reactions')} value={reactions} />
          <Figure label={t('Boosted')} value={boosted} />
          <Figure label={t('Active{#many}')} value={active.length} />
        </dl>
        {isQuiet && (
          <p className={NOTE}>
            {t(
              'Tracks all audience engagement: Quick Reactions, Send-with-Effect reactions, and Raise Hand events all bump the totals here.',
            )}
          </p>
        )}
      </EngagementSection>
      <EngagementSection icon={Users} title={t('Participant Actions')} {...folding('actions')}>
        {top.map((person) => (
          <TopParticipant key={person.senderKey} {...person} />
        ))}
        {top.length === 0 && <p className={NOTE}>{t('No participant actions yet.')}</p>}
      </EngagementSection>
      <EngagementSection icon={Gem} title={t('Your Value Today')} {...folding('value')}>
        {/* The score counts the same reactions in its own way. The line keeps it out of the sum below. */}
        <Points count={score} className="border-b pb-2.5">
          {t('Engagement Value')}
        </Points>
        <Points count={reactions}>{t('Reaction Value')}</Points>
        <Points count={boosted}>{t('Boosted Value')}</Points>
        <Points count={reactions + boosted} className="border-t pt-2.5 font-semibold">
          {t('Total Value')}
        </Points>
        {isQuiet && (
          <p className={NOTE}>
            {t(
              'Value updates automatically once your audience reacts. Effects and Raise Hand events are included.',
            )}
          </p>
        )}
      </EngagementSection>
    </div>
  )
}
