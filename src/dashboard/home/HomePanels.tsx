/*
 * Draws the home screen's figure tiles, its shortcuts to other sections and its short list of
 * leads. The panels load nothing: values, access checks and leads come in as props, and a press on
 * a shortcut goes back out through a callback. Leads arrive either as a list or as a string that
 * names why there is none, and the panel turns both into one heading, one optional note and the
 * rows.
 */
import { CalendarDays, Globe, Palette, Scissors, Users, type LucideIcon } from 'lucide-react'
import { type AnyRecord, firstText, numberOf, recordOf } from '@protocol/fields'
import { AnimatedCounter } from '@/components/charts/AnimatedCounter'
import { Sparkline } from '@/components/charts/Sparkline'
import { Card, CardTitle } from '@/components/ui/Card'
import { readLeadContact } from '@/elements/records/lead-form/readLeadContact'
import { initialsOf } from '@/lib/initials'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { featuredLeads, leadsHeading } from './homeLists'
import type { HomeLeads } from './useHomeRecords'

/**
 * The lowest score in the success colour: 80 gets it, 79 gets the warning colour.
 */
const GREEN_SCORE = 80

/**
 * The texts are only marked here and get translated during rendering, as the translate function
 * comes from a hook. Each `tab` serves as access check, navigation target and React key, so it
 * must be unique.
 */
const DASHBOARD_QUICK_ACTIONS = [
  { label: text('Schedule'), description: text('Plan the next show'), Icon: CalendarDays, tab: 'schedule' },
  { label: text('Invite'), description: text('Bring the crew in'), Icon: Users, tab: 'team-users' },
  { label: text('Brand kit'), description: text('Tune the look'), Icon: Palette, tab: 'brand-kit' },
  { label: text('Clips'), description: text('Find shareable bits'), Icon: Scissors, tab: 'clips' },
  { label: text('Integrations'), description: text('Connect your tools'), Icon: Globe, tab: 'integrations' },
]

/** One figure; a dash while it is not known. `spark` counts its records of each past day. */
export function StatTile({
  icon: Icon,
  label,
  value,
  most = Infinity,
  spark = [],
}: {
  icon: LucideIcon
  label: string
  value?: number
  /** A larger value is shown as "8+". */
  most?: number
  spark?: readonly number[]
}) {
  // The test is for undefined, so a known 0 is drawn as a figure. With `most` at 8, a value of 11
  // counts up to 8 and gets a plus, while exactly 8 stays "8". The default of Infinity never adds
  // a plus.
  return (
    <Card className="p-4">
      <p className="flex items-center gap-2 text-sm text-muted-foreground">
        <Icon aria-hidden className="size-4 text-primary" />
        {label}
      </p>
      <div className="mt-2 flex items-end justify-between gap-3 text-3xl font-semibold">
        {value === undefined ? (
          <span className="text-muted-foreground">–</span>
        ) : (
          <span>
            <AnimatedCounter value={Math.min(value, most)} />
            {value > most && '+'}
          </span>
        )}
        {spark.length > 0 && <Sparkline data={spark} w={88} h={28} />}
      </div>
    </Card>
  )
}

/** Ways into the other sections that the user may open. */
export function QuickActions({
  canAccessTab,
  onNavigate,
}: {
  canAccessTab: (tab: string) => boolean
  onNavigate: (tab: string) => void
}) {
  const t = useTranslation()
  // Entries are filtered before they are drawn, so a section the user may not open leaves no
  // disabled button behind.
  return (
    <div className="grid grid-cols-2 gap-3 @3xl:grid-cols-5">
      {DASHBOARD_QUICK_ACTIONS.filter(({ tab }) => canAccessTab(tab)).map(
        ({ label, description, Icon, tab }) => (
          <button
            key={tab}
            type="button"
            className="focus-ring flex flex-col items-start rounded-xl border bg-card p-4 text-left transition-colors hover:border-primary/50"
            onClick={() => onNavigate(tab)}
          >
            <Icon aria-hidden className="mb-3 size-5 text-primary" />
            <span className="block font-medium">{t(label)}</span>
            <span className="text-xs text-muted-foreground">{t(description)}</span>
          </button>
        ),
      )}
    </div>
  )
}

function LeadRow({ lead }: { lead: AnyRecord }) {
  const t = useTranslation()
  // The lead is spread last, so its own fields win over form answers with the same key. An email
  // found in both places is the lead's.
  const contact = readLeadContact({ ...recordOf(lead.formData), ...lead })
  // `||` also passes over empty texts, so the row falls through to the email and at last to a
  // general word, and the initials have something to work with.
  const name = contact.name || firstText(lead, 'participantName') || contact.email || t('Lead')
  // Colours the score and also the circle, whose background is a tint of the current text colour.
  const ink = numberOf(lead.score) >= GREEN_SCORE ? 'text-success' : 'text-warning'
  return (
    <li className="mt-3 flex items-center gap-3">
      <span
        aria-hidden
        className={cn(
          'grid size-9 shrink-0 place-items-center rounded-full bg-current/12 text-xs font-semibold',
          ink,
        )}
      >
        {initialsOf(name)}
      </span>
      <div className="min-w-0 flex-1">
        <p className="truncate font-medium">{name}</p>
        <p className="truncate text-xs text-muted-foreground">{contact.company || contact.email}</p>
      </div>
      {firstText(lead, 'score') && (
        <p className="text-right text-xs text-muted-foreground">
          <span className={cn('block text-base font-semibold', ink)}>{firstText(lead, 'score')}</span>
          {t('score')}
        </p>
      )}
    </li>
  )
}

/**
 * Its keys must match the strings that can stand in for the list of leads, because the panel looks
 * the note up by that string.
 */
const WITHOUT_LEADS = {
  loading: '',
  failed: text('Could not load your leads.'),
  'left out': text('Leads are left out of this view.'),
}

/** The hottest or newest leads. */
export function LeadsPanel({ leads }: { leads: HomeLeads }) {
  const t = useTranslation()
  // The heading and the rows expect a list, so a state string becomes an empty one here.
  const known = typeof leads === 'string' ? [] : leads
  // A list always selects the hint about sessions, but the note is drawn only when there are no
  // leads, so it never stands above rows.
  const note =
    typeof leads === 'string'
      ? WITHOUT_LEADS[leads]
      : text('People who leave their details in your sessions appear here.')
  return (
    <Card className="flex-1 p-4">
      <CardTitle>{t(leadsHeading(known))}</CardTitle>
      {known.length === 0 && note && <p className="mt-1 text-sm text-muted-foreground">{t(note)}</p>}
      <ul>
        {featuredLeads(known).map((lead) => (
          <LeadRow key={firstText(lead, 'id', '_id', 'email')} lead={lead} />
        ))}
      </ul>
    </Card>
  )
}
