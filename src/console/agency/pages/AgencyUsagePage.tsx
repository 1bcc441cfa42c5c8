/*
 * Shows how much storage an agency's rooms use, with summary cards, a growth chart, a table of
 * rooms and a table of recent recordings. The usage query is the main source. Until it has data,
 * the rooms come from the overview and the summary is worked out from them, so the cards and the
 * room table are filled early. The chart stays empty and the recordings section is left out until
 * the report is there.
 */
import { Database, Flag, HardDrive } from 'lucide-react'
import {
  type AgencyPortalOverview,
  type AgencyRecording,
  type AgencyRoom,
  type AgencyUsageReport,
  type AgencyUsageSummary,
  DEFAULT_STORAGE_LIMIT_GB,
} from '@protocol/partners/agency'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { Badge, type BadgeProps } from '@/components/ui/Badge'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { useRoomTranslation } from '@/lib/rooms/useRoomTranslation'
import { useAgencyQuery } from '../agencyQueries'
import type { AgencyPageProps } from '../agencyTabs'
import {
  formatAgencyDate,
  formatAgencyDuration,
  formatAgencyStorage,
  formatStatus,
} from '../records/agencyFormats'
import {
  AgencyMetricCard,
  AgencyMetrics,
  AgencyPageHeader,
  AgencySection,
  EmptyLine,
  QueryNotice,
  TwoLines,
} from '../shell/pageParts'

/**
 * Keeps a visible stub for a month or other period with next to no storage, whose bar would
 * otherwise have no height.
 */
const LOWEST_BAR_PERCENT = 3
/**
 * Covers the statuses of rooms and recordings together, as both tables use the same badge.
 */
const TONES: Record<string, BadgeProps['variant']> = {
  active: 'success',
  completed: 'success',
  flagged: 'destructive',
  failed: 'destructive',
}

/**
 * A status without a tone gets the warning colour, so an unfamiliar value still shows as a badge
 * with its formatted text.
 */
const statusBadge = (t: Translate, status: string) => (
  <Badge variant={TONES[status] ?? 'warning'}>{formatStatus(t, status)}</Badge>
)

/** What can be said of the storage without the report. */
function summarizeRooms(
  rooms: readonly AgencyRoom[],
  { agency, counts }: AgencyPortalOverview,
): AgencyUsageSummary {
  // No rooms gives 0, which then reads as 0 percent used and the full limit available.
  const totalStorageGb = rooms.reduce((sum, room) => sum + room.storageUsedGb, 0)
  // Only a null or undefined limit takes the default.
  const storageLimitGb = agency?.storageLimitGb ?? DEFAULT_STORAGE_LIMIT_GB
  // The percentage may pass 100, but the free space stops at 0: with a limit of 100 GB, 80 GB used
  // gives 80 percent and 20 GB free, while 130 GB gives 130 percent and 0 GB free. The recording
  // figures are not derived from the rooms; the card prints them only when the query has data.
  return {
    totalStorageGb,
    storageLimitGb,
    storagePercent: Math.round((100 * totalStorageGb) / storageLimitGb),
    availableStorageGb: Math.max(0, storageLimitGb - totalStorageGb),
    roomsFlagged: counts?.roomsFlagged ?? 0,
    recordingCount: 0,
    recordingDurationSeconds: 0,
  }
}

/**
 * Draws one bar per history entry, scaled to the largest. Without a history the section keeps its
 * title over an empty list. The label is also the React key, so it must be unique within the
 * history.
 */
function StorageGrowth({ history = [] }: AgencyUsageReport) {
  const t = useTranslation()
  // The 1 prevents a division by zero and covers an empty list. Entries of 10 and 40 GB become 25
  // and 100 percent; when all are below 1 GB, the scale stays at 1 GB, so 0.5 GB fills half the
  // height.
  const tallest = Math.max(1, ...history.map(({ storageGb }) => storageGb))
  return (
    <AgencySection title={t('Storage Growth')}>
      <ol className="flex gap-2 text-center text-xs @xl:gap-6">
        {history.map(({ label, storageGb }) => (
          <li key={label} className="min-w-0 flex-1">
            <div className="mt-5 flex h-36 items-end justify-center border-b">
              <div
                className="relative w-full max-w-20 rounded-t-md bg-primary"
                style={{ height: `${Math.max(LOWEST_BAR_PERCENT, (storageGb / tallest) * 100)}%` }}
              >
                <span className="absolute -inset-x-2 -top-5 font-medium tabular-nums">
                  {formatAgencyStorage(storageGb)}
                </span>
              </div>
            </div>
            <p className="mt-2 text-muted-foreground">{t(label)}</p>
          </li>
        ))}
      </ol>
    </AgencySection>
  )
}

/**
 * A room whose member is missing or has an empty name is shown as unassigned.
 */
const roomColumns = (t: Translate): DataTableColumn<AgencyRoom>[] => [
  { key: 'room', label: t('Room'), kind: 'primary', render: ({ name }) => <TwoLines first={name} /> },
  { key: 'member', label: t('Member'), render: (room) => room.assignedMember?.name || t('- Unassigned -') },
  {
    key: 'storage',
    label: t('Storage Used'),
    // The percentage is the room's own value from its record, not its share of the agency total.
    render: (room) => `${formatAgencyStorage(room.storageUsedGb)} · ${room.storagePercent}%`,
  },
  { key: 'status', label: t('Status'), render: (room) => statusBadge(t, room.storageStatus) },
]

/**
 * Recordings use the same formatters and badge as the rooms, so sizes and statuses read alike in
 * both tables.
 */
const recordingColumns = (t: Translate): DataTableColumn<AgencyRecording>[] => [
  {
    key: 'name',
    label: t('Recording'),
    kind: 'primary',
    render: ({ name, createdAt }) => <TwoLines first={name} second={formatAgencyDate(createdAt)} />,
  },
  { key: 'room', label: t('Room'), render: ({ roomName }) => roomName },
  { key: 'storage', label: t('Storage'), render: ({ storageGb }) => formatAgencyStorage(storageGb) },
  { key: 'duration', label: t('Duration'), render: (row) => formatAgencyDuration(row.durationSeconds) },
  { key: 'status', label: t('Status'), render: ({ status }) => statusBadge(t, status) },
]

/**
 * Joins the report and the overview into one set of values, so the markup below rarely needs to
 * know which of them it draws.
 */
export default function AgencyUsagePage({ overview }: AgencyPageProps) {
  const t = useRoomTranslation()
  const query = useAgencyQuery('usage')
  // The order matters: the default for summary reads rooms, which must be settled first. Each
  // default applies on its own, so a report without a summary still gets one worked out from its
  // own rooms.
  const {
    rooms = overview.rooms ?? [],
    summary = summarizeRooms(rooms, overview),
    history,
    recentRecordings = [],
  } = query.data ?? {}
  // The recordings section and the note on the flagged card wait for query.data. Otherwise the
  // page would claim that there are no recordings while the report is still loading or has failed.
  return (
    <>
      <AgencyPageHeader title={t('Usage')} subtitle={t('Monitor storage consumption across all rooms')} />
      <QueryNotice
        query={query}
        loading={{ title: t('Loading usage'), message: t('Aggregating room storage and recordings.') }}
        failed={{ title: t('Usage unavailable'), message: t('Could not load usage data.') }}
      />
      <AgencyMetrics>
        <AgencyMetricCard
          icon={Database}
          label={t('Total Storage Used')}
          value={formatAgencyStorage(summary.totalStorageGb)}
          note={t('{percent}% of {limit}', {
            percent: summary.storagePercent ?? 0,
            limit: formatAgencyStorage(summary.storageLimitGb),
          })}
        />
        <AgencyMetricCard
          icon={HardDrive}
          tone="green"
          label={t('Storage Available')}
          value={formatAgencyStorage(summary.availableStorageGb)}
          note={t('Across provisioned rooms')}
        />
        <AgencyMetricCard
          icon={Flag}
          tone="red"
          label={t('Rooms Flagged')}
          value={summary.roomsFlagged}
          note={
            query.data &&
            t(summary.recordingCount === 1 ? '1 recording - {duration}' : '{count} recordings - {duration}', {
              count: summary.recordingCount,
              duration: formatAgencyDuration(summary.recordingDurationSeconds),
            })
          }
        />
      </AgencyMetrics>
      <StorageGrowth history={history} />
      <AgencySection title={t('Room Storage Details')}>
        {rooms.length > 0 ? (
          <DataTable
            label={t('Room Storage Details')}
            columns={roomColumns(t)}
            rows={rooms}
            rowKey={({ id }) => id}
          />
        ) : (
          <EmptyLine>{t('No rooms found.')}</EmptyLine>
        )}
      </AgencySection>
      {query.data && (
        <AgencySection title={t('Recent Recordings')}>
          {recentRecordings.length > 0 ? (
            <DataTable
              label={t('Recent Recordings')}
              columns={recordingColumns(t)}
              rows={recentRecordings}
              rowKey={({ id }) => id}
            />
          ) : (
            <EmptyLine>{t('No recordings found for agency rooms yet.')}</EmptyLine>
          )}
        </AgencySection>
      )}
    </>
  )
}
