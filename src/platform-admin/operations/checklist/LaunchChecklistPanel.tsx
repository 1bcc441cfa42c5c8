/*
 * Shows the server's launch checklist: an overall verdict with counts, the deployed revision, and
 * the items grouped by category. One query supplies the whole page, and its refresh button repeats
 * it. Statuses and verdicts are turned into icons, colours and labels through two lookup tables,
 * both with a fallback, so a value unknown to this page still gets a visible card. Texts from the
 * server pass through the translator, and detail lines also through the backtick formatter.
 */
import { useQuery } from '@tanstack/react-query'
import { CircleCheck, CircleX, Info, TriangleAlert } from 'lucide-react'
import type { LaunchChecklist, LaunchChecklistItem } from '@protocol/staffOperations'
import { Badge } from '@/components/ui/Badge'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { platformAdminApi } from '../../client'
import { PlatformMetricCard, ICON_TINTS } from '../../kit/cards'
import { formatAdminDateTime, formatAdminNumber } from '../../kit/formats'
import { AdminPageHeader, RefreshButton } from '../../kit/headers'
import { AdminErrorState, AdminLoadingState } from '../../kit/states'
import { ChecklistRichText } from './ChecklistRichText'

/**
 * The ids are compared with the checklist's overall value. Tones and icons go straight to the
 * first metric card.
 */
const VERDICTS = [
  { id: 'ready', label: text('READY'), tone: 'green', icon: CircleCheck },
  { id: 'warnings', label: text('CHECK FIRST'), tone: 'amber', icon: TriangleAlert },
  { id: 'blocked', label: text('BLOCKED'), tone: 'red', icon: CircleX },
] as const

/**
 * Shared by the info status and by statuses that the table below does not know.
 */
const INFO_ACCENT = 'border-cyan-500/50'

/**
 * One row per item status. The tint colours the icon and the badge, and the accent colours the bar
 * to the left of the detail lines.
 */
const STATUS_LOOKS = [
  {
    id: 'pass',
    label: text('Passed'),
    Icon: CircleCheck,
    tint: ICON_TINTS.green,
    accent: 'border-success/50',
  },
  {
    id: 'warn',
    label: text('Warning'),
    Icon: TriangleAlert,
    tint: ICON_TINTS.amber,
    accent: 'border-warning/50',
  },
  {
    id: 'fail',
    label: text('Blocking'),
    Icon: CircleX,
    tint: ICON_TINTS.red,
    accent: 'border-destructive/60',
  },
  { id: 'info', label: text('To check'), Icon: Info, tint: ICON_TINTS.cyan, accent: INFO_ACCENT },
]

/**
 * Falls back to a full look, so callers can take it apart without checking. A status such as
 * "skipped" would show that word as its label, with a red triangle and the cyan bar of info items,
 * so that it stands out and doesn't pass for a success.
 */
const lookOf = (status: string) =>
  STATUS_LOOKS.find(({ id }) => id === status) ?? {
    label: status,
    Icon: TriangleAlert,
    tint: ICON_TINTS.red,
    accent: INFO_ACCENT,
  }

/**
 * Prefers the structured lines and falls back to the detail text when they are missing or empty.
 * The text is cut at both kinds of line break and blank lines are dropped: "a", a blank line and
 * "b" give two list entries. With neither source the list is empty.
 */
function ChecklistDetailLines({
  checkItem: { status, lines, detail = '' },
}: {
  checkItem: LaunchChecklistItem
}) {
  const t = useTranslation()
  // A line is either a plain string or a text with variables to fill in, and each form needs its
  // own call to t. Position serves as the key because two lines may read the same.
  return (
    <ul className="flex flex-col gap-1.5 text-sm leading-6 text-muted-foreground">
      {(lines?.length ? lines : detail.split(/\r?\n/).filter(Boolean)).map((line, index) => (
        <li key={index} className={cn('border-l-2 pl-3 wrap-anywhere', lookOf(status).accent)}>
          <ChecklistRichText text={typeof line === 'string' ? t(line) : t(line.text, line.vars)} />
        </li>
      ))}
    </ul>
  )
}

function ItemCard({ item }: { item: LaunchChecklistItem }) {
  const t = useTranslation()
  // The badge and the icon share the tint, but bg-transparent is added for the icon alone. The
  // detail lines look the status up again by themselves to get the accent.
  const { label, Icon, tint } = lookOf(item.status)
  return (
    <li className="flex min-w-0 flex-col gap-3 rounded-xl border bg-card p-4">
      <p className="flex items-center gap-2 text-sm font-semibold">
        <Icon aria-hidden className={cn('size-4 shrink-0', tint, 'bg-transparent')} />
        <span className="flex-1">{t(item.label)}</span>
        <Badge variant="secondary" className={tint}>
          {t(label)}
        </Badge>
      </p>
      <ChecklistDetailLines checkItem={item} />
    </li>
  )
}

/**
 * The verdict has two separate fallbacks. A missing overall value counts as blocked, so silence
 * from the server doesn't look like readiness. A value that is present but matches no verdict
 * finds no row, and the defaults below show it as UNKNOWN in amber.
 */
function Counts({ checklist: { overall = 'blocked', counts } }: { checklist: LaunchChecklist }) {
  const t = useTranslation()
  const {
    label = text('UNKNOWN'),
    tone = 'amber',
    icon = TriangleAlert,
  } = VERDICTS.find(({ id }) => id === overall) ?? {}
  // Counts may be missing or null as a whole, or lack single figures, and each gap becomes zero.
  // That matters below: a fail count of 0 turns the blocking card green, 1 or more turns it red,
  // and the info card appears from 1 upwards.
  const { pass = 0, warn = 0, fail = 0, info = 0 } = counts ?? {}
  return (
    <div className="flex flex-wrap gap-4 *:grow *:basis-40 *:first:basis-full @7xl:*:first:basis-56">
      <PlatformMetricCard icon={icon} tone={tone} label={t('Overall')} value={t(label)} />
      <PlatformMetricCard
        icon={CircleCheck}
        tone="green"
        label={t('Passed{#many}')}
        value={formatAdminNumber(pass)}
      />
      <PlatformMetricCard
        icon={TriangleAlert}
        tone="amber"
        label={t('Warnings')}
        value={formatAdminNumber(warn)}
      />
      <PlatformMetricCard
        icon={CircleX}
        tone={fail ? 'red' : 'green'}
        label={t('Blocking{#many}')}
        value={formatAdminNumber(fail)}
      />
      {info > 0 && (
        <PlatformMetricCard
          icon={Info}
          tone="cyan"
          label={t('To set up or check')}
          value={formatAdminNumber(info)}
        />
      )}
    </div>
  )
}

/** The server's own review of whether it is ready for customers. */
export default function LaunchChecklistPanel() {
  const t = useTranslation()
  // No refresh interval is set here, unlike on the dashboard and health pages. The button in the
  // heading repeats the check on demand.
  const query = useQuery({
    queryKey: ['platform-admin', 'launch-checklist'],
    queryFn: platformAdminApi.launchChecklist,
  })
  if (query.isPending) return <AdminLoadingState label={t('Loading launch checklist')} />
  // Pending and failed states have to be handled before the data is taken apart below, since until
  // then it may be undefined.
  if (query.isError)
    return <AdminErrorState label={t('Launch checklist failed to load')} onRetry={query.refetch} />

  // A reply without categories shows the verdict and counts with no sections beneath. The deploy
  // line needs a revision to appear at all, and its empty parts are skipped: a revision "abc" with
  // no environment and the branch "main" reads "abc · main".
  const { checkedAt, deploy, categories = [] } = query.data
  return (
    <>
      <AdminPageHeader
        title={t('Production Launch Checklist')}
        subtitle={t('Last checked {value}', { value: formatAdminDateTime(checkedAt) })}
        actions={<RefreshButton size="sm" query={query} />}
      />
      <Counts checklist={query.data} />
      {deploy?.sha && (
        <p className="text-xs text-muted-foreground wrap-anywhere">
          <b className="font-semibold text-foreground">{t('Deploy:')}</b>{' '}
          {[deploy.sha, deploy.environment, deploy.branch].filter(Boolean).join(' · ')}
        </p>
      )}
      {categories.map(({ category, items }) => (
        <section key={category} className="mt-2 flex flex-col gap-3">
          <h2 className="font-semibold tracking-tight">{t(category)}</h2>
          <ul className="grid gap-4 @2xl:grid-cols-2">
            {items.map((item) => (
              <ItemCard key={item.id} item={item} />
            ))}
          </ul>
        </section>
      ))}
    </>
  )
}
