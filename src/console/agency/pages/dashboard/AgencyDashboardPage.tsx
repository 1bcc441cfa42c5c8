/*
 * Shows the agency's address, member count and room status from an overview that has already been
 * loaded. The page derives a storage key from that overview and hands it to the inner dashboard,
 * which reads the stored widget layout once and keeps it as state. Each change from the customizer
 * goes to the state and to storage together. The address card always stands first, and the widgets
 * follow in the order of the layout, each fed with the whole overview.
 */
import { Globe, Plus, ShieldCheck, SlidersHorizontal, Upload, Users } from 'lucide-react'
import { useState } from 'react'
import type { AgencyPortalOverview } from '@protocol/partners/agency'
import { CopyButton } from '@/components/clipboard/CopyButton'
import { Card } from '@/components/ui/Card'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import type { AgencyPageProps } from '../../agencyTabs'
import {
  AgencyButton,
  AgencyMetricCard,
  AgencyPageHeader,
  AgencySection,
  EmptyLine,
  TwoLines,
} from '../../shell/pageParts'
import { DashboardWidgetCustomizer } from './DashboardWidgetCustomizer'
import {
  type DashboardWidget,
  dashboardLayoutKey,
  loadDashboardWidgets,
  saveDashboardWidgets,
} from './dashboardWidgets'

/**
 * Caps the room tiles on the card; the counts above them come from the overview's totals, not from
 * this list.
 */
const ROOMS_SHOWN = 6

/**
 * The empty default covers an overview without an agency, which then reads as having no domain.
 */
function AgencyLiveUrlCard({ agency: { customUrl, domainVerified, sslActive } = {} }: AgencyPortalOverview) {
  const t = useTranslation()
  // All three are needed: a domain that is verified but has no active SSL still counts as not
  // live.
  const isLive = Boolean(customUrl && domainVerified && sslActive)
  const Icon = isLive ? ShieldCheck : Globe
  // Shown just when the address is live. The word "secure" depends on the address itself starting
  // with https:, not on the SSL flag.
  const invitation = customUrl?.startsWith('https:')
    ? t('Share this secure URL with your clients:')
    : t('Share this URL with your clients:')
  // Shown while not live: an existing domain needs verifying, a missing one needs connecting.
  const nextStep = customUrl
    ? t('Not live yet. Verify it in Settings.')
    : t('Connect a branded domain when you are ready.')
  return (
    <Card
      className={cn(
        'flex flex-wrap items-center gap-4 p-4 @3xl:p-6',
        isLive && 'border-success/30 bg-success/8',
      )}
    >
      <span
        className={cn(
          'grid size-11 place-items-center rounded-xl',
          isLive ? 'bg-success/15 text-success' : 'bg-muted text-muted-foreground',
        )}
      >
        <Icon aria-hidden className="size-5" />
      </span>
      <div className="min-w-48 flex-1">
        <h2 className="text-base font-semibold">
          {isLive ? t('Your Whitelabel URL is Live!') : t('White-label URL')}
        </h2>
        <p className="text-sm text-muted-foreground">{isLive ? invitation : nextStep}</p>
      </div>
      <div className="flex min-h-11 w-full items-center justify-between gap-3 rounded-lg border bg-background py-1 pr-1.5 pl-3 text-sm @3xl:w-auto">
        <span className={customUrl ? 'font-mono wrap-anywhere' : 'pr-1.5 text-muted-foreground'}>
          {customUrl || t('No custom domain connected')}
        </span>
        {customUrl && <CopyButton size="sm" value={customUrl} />}
      </div>
    </Card>
  )
}

/**
 * Missing counts read as 0. The totals are renamed here to match the placeholders in the
 * translated note.
 */
function MemberCountCard({
  counts: { activeMembers = 0, roomsTotal: total = 0, roomsUnassigned: unassigned = 0 } = {},
}: AgencyPortalOverview) {
  const t = useRoomTranslation()
  // One room has a sentence of its own. With 1 room and 0 unassigned it reads "1 room total - 0
  // unassigned"; with 12 and 3, "12 rooms total - 3 unassigned".
  const note =
    total === 1
      ? t('1 room total - {unassigned} unassigned', { unassigned })
      : t('{total} rooms total - {unassigned} unassigned', { total, unassigned })
  return (
    <AgencyMetricCard
      label={t('Active Members')}
      value={activeMembers}
      note={note}
      tone="purple"
      icon={Users}
    />
  )
}

/**
 * Both defaults matter: without them an overview lacking rooms or counts would throw here instead
 * of showing zeros and the empty line.
 */
function AgencyRoomStatusCard({ rooms = [], counts = {} }: AgencyPortalOverview) {
  const t = useRoomTranslation()
  const { roomsAssigned = 0, roomsTotal = 0, roomsUnassigned = 0, roomsFlagged: count = 0 } = counts
  // The label serves as the React key. A line without ink keeps the normal text color.
  const lines = [
    { label: t('Assigned Rooms'), dot: 'bg-success', value: `${roomsAssigned} / ${roomsTotal}` },
    { label: t('Unassigned'), dot: 'bg-control', value: roomsUnassigned },
    {
      label: t('Usage Alert'),
      dot: 'bg-destructive',
      value: count === 1 ? t('1 room flagged') : t('{count} rooms flagged', { count }),
      ink: 'text-destructive',
    },
  ]
  // The list is empty when there are no rooms, and its empty:hidden class then keeps it from
  // leaving a gap under the message. With 9 rooms, the first 6 are shown.
  return (
    <AgencySection title={t('Room Status')}>
      <dl className="grid gap-x-3 gap-y-2 text-sm @3xl:grid-cols-3">
        {lines.map(({ label, dot, value, ink }) => (
          <div
            key={label}
            className="flex items-center justify-between gap-3 rounded-lg bg-muted px-3 py-2.5"
          >
            <dt className="flex items-center gap-2 text-muted-foreground">
              <span aria-hidden className={cn('size-2 rounded-full', dot)} />
              {label}
            </dt>
            <dd className={cn('font-semibold tabular-nums', ink)}>{value}</dd>
          </div>
        ))}
      </dl>
      {rooms.length === 0 && <EmptyLine>{t('No rooms found.')}</EmptyLine>}
      <ul className="grid gap-3 text-sm empty:hidden @xl:grid-cols-2 @3xl:grid-cols-3">
        {rooms.slice(0, ROOMS_SHOWN).map(({ id, name, assignedMember }) => (
          <li key={id} className="rounded-lg border p-3">
            <TwoLines first={name} second={assignedMember?.name || t('Unassigned')} />
          </li>
        ))}
      </ul>
    </AgencySection>
  )
}

/**
 * Needs an entry for each widget id, since the dashboard looks components up by the id of a stored
 * widget.
 */
const WIDGETS = { metrics: MemberCountCard, rooms: AgencyRoomStatusCard }

function Dashboard({ overview, onTabChange, layoutKey }: AgencyPageProps & { layoutKey: string }) {
  const t = useTranslation()
  // Passed as a function so that storage is read on mount and not on every render. A later change
  // of layoutKey alone would not reload it, which is why the page also uses it as the React key.
  const [widgets, setWidgets] = useState<readonly DashboardWidget[]>(() => loadDashboardWidgets(layoutKey))
  const [isCustomizing, setIsCustomizing] = useState(false)
  // Takes the full new list, not a change to it. Writing both places keeps the screen and the next
  // visit alike.
  function update(next: readonly DashboardWidget[]) {
    setWidgets(next)
    saveDashboardWidgets(layoutKey, next)
  }
  return (
    <>
      <AgencyPageHeader
        eyebrow={t('Overview')}
        title={t('Dashboard')}
        subtitle={t("Welcome back. Here's how {value} is performing.", {
          value: overview.agency?.name || t('your agency'),
        })}
        actions={
          <>
            <AgencyButton icon={SlidersHorizontal} onClick={() => setIsCustomizing(true)}>
              {t('Customize')}
            </AgencyButton>
            <AgencyButton icon={Upload} onClick={() => onTabChange('bulk-onboard')}>
              {t('Bulk Onboard')}
            </AgencyButton>
            <AgencyButton icon={Plus} variant="default" onClick={() => onTabChange('members')}>
              {t('Add Member')}
            </AgencyButton>
          </>
        }
      />
      <AgencyLiveUrlCard {...overview} />
      {widgets.map(({ id, enabled }) => {
        // JSX treats a lowercase tag as an HTML element, so the component needs a capitalized
        // name.
        const Widget = WIDGETS[id]
        // A disabled widget gives false, which React draws as nothing, while it keeps its place in
        // the list.
        return enabled && <Widget key={id} {...overview} />
      })}
      {isCustomizing && (
        <DashboardWidgetCustomizer
          widgets={widgets}
          onUpdate={update}
          onClose={() => setIsCustomizing(false)}
        />
      )}
    </>
  )
}

/** The page that the portal opens on. It asks for nothing beyond the overview. */
export function AgencyDashboardPage(props: AgencyPageProps) {
  // As the React key, it remounts the dashboard when the account, user or agency changes.
  // Otherwise the old layout would stay on screen and the next change would be stored under the
  // new key.
  const layoutKey = dashboardLayoutKey(props.overview)
  return <Dashboard key={layoutKey} layoutKey={layoutKey} {...props} />
}
