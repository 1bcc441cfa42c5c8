/*
 * Renders the four panels of the co-host page from the result of `useCoHostRooms`, which each
 * panel takes as its props; nothing here fetches or keeps state. Entries and figures are empty or
 * zero until the attribution has loaded, so the panels ask `isKnown` before they claim that there
 * is nothing. The rows and cards share their helpers for names and counts, which keeps the wording
 * alike.
 */
import { Activity, ChartColumn, Link2, Users } from 'lucide-react'
import type { ReactNode } from 'react'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Card, CardContent, CardHeader, CardTitle } from '@/components/ui/Card'
import { EmptyState } from '@/components/ui/EmptyState'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { ROOM_TYPE_LABELS, roomTypeOfRecord } from '@/lib/rooms/roomTypes'
import { CoHostAchievements } from './CoHostAchievements'
import { type CoHostAttribution, type CoHostRooms, conversionRate } from './coHostRooms'
import { SmartAttributionLinkCard } from './SmartAttributionLinkCard'

/**
 * `||` rather than `??`, so that an empty name is replaced too.
 */
const nameOf = (t: Translate, { room }: CoHostAttribution) => room.name || t('Untitled Room')

/**
 * Singular and plural are whole phrases of their own, so that each can be translated as one. One
 * click and no conversions give '1 click' and '0 conversions'.
 */
const countsOf = (t: Translate, { clicks, conversions }: CoHostAttribution) => [
  clicks === 1 ? t('{count} click', { count: 1 }) : t('{count} clicks', { count: clicks }),
  conversions === 1
    ? t('{count} conversion', { count: 1 })
    : t('{count} conversions', { count: conversions }),
]

const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <Card>
    <CardHeader>
      <CardTitle headingTag="h2">{title}</CardTitle>
    </CardHeader>
    <CardContent className="text-sm">{children}</CardContent>
  </Card>
)

/**
 * The caller chooses the facts of a row, which are joined with ' | '. No entries leave an empty
 * list, so callers show their own empty state.
 */
function RoomRows({
  entries,
  factsOf,
}: {
  entries: CoHostAttribution[]
  factsOf: (entry: CoHostAttribution) => string[]
}) {
  const t = useTranslation()
  return (
    <ul className="divide-y">
      {entries.map((entry) => (
        <li key={entry.room.id} className="flex flex-wrap justify-between gap-x-4 gap-y-1 py-3">
          <span className="font-medium wrap-anywhere">{nameOf(t, entry)}</span>
          <span className="text-muted-foreground tabular-nums">{factsOf(entry).join(' | ')}</span>
        </li>
      ))}
    </ul>
  )
}

/**
 * The achievements wait for `isKnown`, since the zeros before that would be judged as real
 * results. The list goes by `entries`, so a room appears only together with its attribution.
 */
export function OverviewTab({ rooms, entries, figures, isLoading, isKnown }: CoHostRooms) {
  const t = useTranslation()
  return (
    <>
      {isKnown && <CoHostAchievements {...figures} />}
      <Section title={t('Assigned Rooms')}>
        {isLoading && <LoaderScene variant="compact" label={t('Loading co-host rooms...')} />}
        {isKnown && rooms.length === 0 && (
          <EmptyState
            icon={Users}
            title={t('No rooms yet')}
            message={t('Rooms will appear here once a host adds you as a co-host.')}
          />
        )}
        <ul className="grid gap-3 md:grid-cols-3">
          {entries.map((entry) => (
            <li key={entry.room.id} className="rounded-xl border p-3">
              <p className="font-medium wrap-anywhere">{nameOf(t, entry)}</p>
              <p className="text-xs text-muted-foreground">
                {entry.room.roomType ? t(ROOM_TYPE_LABELS[roomTypeOfRecord(entry.room)]) : t('Room')}
              </p>
              <p className="mt-3 tabular-nums">{countsOf(t, entry).join(' · ')}</p>
            </li>
          ))}
        </ul>
      </Section>
    </>
  )
}

/**
 * The order of the checks matters. `hasLinks` is also false while nothing has loaded or after a
 * failure, so loading and `isKnown` must be settled before either empty state may speak.
 */
export function SmartLinksTab({ rooms, entries, figures, isLoading, isKnown }: CoHostRooms) {
  const t = useTranslation()
  if (isLoading) return <LoaderScene variant="compact" label={t('Loading smart links...')} />
  if (!isKnown) return null
  if (rooms.length === 0)
    return (
      <EmptyState
        icon={Users}
        title={t('No rooms yet')}
        message={t("You'll see your smart links here once you're invited as a co-host.")}
      />
    )
  if (!figures.hasLinks)
    return (
      <EmptyState
        icon={Link2}
        title={t('No attribution links for your rooms yet')}
        message={t('Open a room that you co-host while you are signed in, and your link shows here.')}
      />
    )
  // One card for each link, so a room with two links gives two cards. Clicks belong to the link,
  // while conversions are known only for the room, and both cards carry the same number.
  return (
    <div className="grid gap-4 md:grid-cols-2">
      {entries.flatMap((entry) =>
        entry.links.map(({ id, token, url, clickCount }) => (
          <SmartAttributionLinkCard
            key={id}
            attributionCode={token}
            explicitUrl={url}
            meetingId={entry.room.roomId}
            meetingName={nameOf(t, entry)}
            stats={{ clicks: clickCount, conversions: entry.conversions }}
          />
        )),
      )}
    </div>
  )
}

/**
 * The rows are totals in the order of the room list, not events in order of time. Once `isKnown`
 * holds, there is one entry for each room, so no entries means no rooms.
 */
export function ActivityTab({ entries, isKnown }: CoHostRooms) {
  const t = useTranslation()
  const linksOf = ({ links: { length: count } }: CoHostAttribution) =>
    count === 1 ? t('{count} active link', { count }) : t('{count} active links', { count })
  return (
    <Section title={t('Recent Activity')}>
      {isKnown && entries.length === 0 && <EmptyState icon={Activity} title={t('No activity yet')} />}
      <RoomRows entries={entries} factsOf={(entry) => [linksOf(entry), ...countsOf(t, entry)]} />
    </Section>
  )
}

/**
 * With 40 clicks and 3 conversions the rate is 7.5 percent; without clicks `conversionRate` gives
 * '0' instead of dividing by zero.
 */
export function AnalyticsTab({ entries, isKnown }: CoHostRooms) {
  const t = useTranslation()
  return (
    <>
      <Section title={t('Performance by Room')}>
        {isKnown && entries.length === 0 && (
          <EmptyState icon={ChartColumn} title={t('No room performance yet')} />
        )}
        <RoomRows
          entries={entries}
          factsOf={(entry) => [
            ...countsOf(t, entry),
            t('{rate}% rate', { rate: conversionRate(entry.conversions, entry.clicks) }),
          ]}
        />
      </Section>
      <Section title={t('Trend Detail')}>
        <p className="text-muted-foreground">
          {t(
            'Daily click and conversion trends require timestamped click/conversion rows from the backend. Current verified aggregate totals are shown in the room summaries.',
          )}
        </p>
      </Section>
    </>
  )
}
