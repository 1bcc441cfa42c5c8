/*
 * Shows everybody who registered for an event in a dialog, with counts, filters, pages and a CSV
 * export. The outer component decides whether there is a dialog at all, the next one loads the
 * registrations and handles waiting, failure and an empty list, and the inner one holds the
 * filters. The filtered list feeds the table, the footer and the export, while the counters work
 * on the full list and don't move when a filter changes.
 */
import { useQuery } from '@tanstack/react-query'
import { Download, SearchX, Users } from 'lucide-react'
import { useState } from 'react'
import type { AnyRecord } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { LoaderScene } from '@/components/loading/LoaderScene'
import { Pager, usePage } from '@/components/tables/listPages'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Dialog, DialogContent, DialogHeader, DialogTitle } from '@/components/ui/Dialog'
import { EmptyState } from '@/components/ui/EmptyState'
import { NoticePanel } from '@/components/ui/NoticePanel'
import { SearchField } from '@/components/ui/SearchField'
import { groupOfStatus } from '@/dashboard/registrants/model/registrant'
import { REGISTRATION_STATUS_LOOKS, statusLabel } from '@/dashboard/registrants/model/statusLooks'
import { textField } from '@/lib/api/answers'
import { saveCsv } from '@/lib/csv/writeCsv'
import { text, useTranslation } from '@/lib/language/translate'
import { type EventAttendee, readAttendees } from './attendee'
import { attendeeCsvFileName, attendeesCsv } from './attendeeCsv'
import { type AttendeeFilters, filterAttendees, NO_FILTERS } from './attendeeList'
import { AttendeeTable } from './AttendeeTable'
import { eventRegistrationKeys, loadEventRegistrations } from './loadEventRegistrations'

/** As in other lists, people who wait or were turned away don't count as registered. */
const hasSeat = ({ status }: EventAttendee) => ['in', 'other'].includes(groupOfStatus(status))

/**
 * An attendee is counted in every row whose test it passes, so the numbers needn't add up to the
 * total. Where English uses the same words for one and for many, {#one} keeps the singular text
 * distinct, so that a translation can differ.
 */
const COUNTERS: readonly (readonly [
  many: string,
  one: string,
  counts: (attendee: EventAttendee) => boolean,
])[] = [
  [text('{count} registered'), text('{count} registered{#one}'), hasSeat],
  [text('{count} attended'), text('{count} attended{#one}'), (one) => one.hasAttended],
  [text('{count} pending'), text('{count} pending{#one}'), (one) => one.status === 'pending_approval'],
  [text('{count} no show'), text('{count} no show{#one}'), (one) => one.isNoShow],
  [text('{count} overrides'), text('{count} override'), (one) => one.isOverridden],
]

export interface AttendeeDashboardDialogProps {
  /** An event page or a session; the dialog is open while there is one. */
  event: Readonly<AnyRecord> | null
  /**
   * Has to clear the event. The dialog is rendered with open fixed to true, so it goes away only
   * when event becomes null.
   */
  onClose: () => void
}

/** Everybody who registered for an event: counted, searched, set by hand and exported. */
export function AttendeeDashboardDialog({ event, onClose }: AttendeeDashboardDialogProps) {
  const t = useTranslation()
  // Removes everything below from the tree, so the filters start afresh the next time the dialog
  // opens.
  if (!event) return null
  // Used for the heading and for the name of the exported file, so the fallback covers both.
  const title = textField(event, 'name', 'title', 'roomName') || t('Untitled webinar')
  return (
    <Dialog open onOpenChange={onClose}>
      <DialogContent
        aria-describedby={undefined}
        className="flex h-208 max-w-6xl flex-col max-sm:gap-3 max-sm:p-4"
      >
        <DialogHeader>
          <DialogTitle className="line-clamp-2">{t('{title} - Attendees', { title })}</DialogTitle>
        </DialogHeader>
        <Attendees event={event} title={title} />
      </DialogContent>
    </Dialog>
  )
}

function Attendees({ event, title }: { event: Readonly<AnyRecord>; title: string }) {
  const t = useTranslation()
  const keys = eventRegistrationKeys(event)
  // The key starts with "registrations", which lets the status change in the table refresh this
  // list by invalidating that prefix. The cache keeps the loaded answer as it came, and select
  // turns it into attendees. Each opening loads again, even if the cached answer still counts as
  // fresh.
  const { data, isLoading, isLoadingError, refetch } = useQuery({
    queryKey: ['registrations', 'attendee-dashboard', ...keys],
    // The event itself isn't part of the query key; the keys read from it have to tell one event
    // from another. Without any keys the query stays off.
    queryFn: () => loadEventRegistrations(event),
    select: readAttendees,
    enabled: keys.length > 0,
    refetchOnMount: 'always',
  })
  if (isLoading) return <LoaderScene variant="panel" label={t('Loading attendees...')} />
  // True only if the very first load failed. When a later refresh fails, the attendees already
  // loaded stay on screen.
  if (isLoadingError) {
    return (
      <NoticePanel
        severity="error"
        title={t('Could not load attendees')}
        message={t('Please try again in a moment.')}
      >
        <Button variant="outline" onClick={() => void refetch()}>
          {t('Try again')}
        </Button>
      </NoticePanel>
    )
  }
  if (!data?.length) return <EmptyState icon={Users} title={t('No registrations yet')} className="my-auto" />
  return <AttendeeList attendees={data} title={title} />
}

function AttendeeList({ attendees, title }: { attendees: readonly EventAttendee[]; title: string }) {
  const t = useTranslation()
  const [filters, setFilters] = useState(NO_FILTERS)
  // Filtering comes before paging, so a search covers all attendees and not just the page in view.
  const shown = filterAttendees(attendees, filters)
  // The filters are passed as a string because the object is a new one after each change; as text,
  // equal filters compare as equal.
  const page = usePage(shown, JSON.stringify(filters))
  // Exports every attendee that matches the filters, on all pages. With 120 registered and 30
  // matching, the file gets 30 and the message says 30.
  const exporting = useAction(() => saveCsv(attendeesCsv(shown), attendeeCsvFileName(title)), {
    done: t(shown.length === 1 ? 'Exported {count} attendee' : 'Exported {count} attendees', {
      count: shown.length,
    }),
  })
  // The page index is the key of the scrolling box, so turning the page mounts a new box that
  // starts at the top. Filter changes arrive as single fields and are merged here, so setting one
  // keeps the others.
  return (
    <>
      <Counters attendees={attendees} />
      <FilterBar filters={filters} onChange={(changes) => setFilters({ ...filters, ...changes })} />
      <div key={page.index} className="min-h-40 flex-1 overflow-y-auto">
        {shown.length > 0 ? (
          <AttendeeTable attendees={page.rows} />
        ) : (
          <EmptyState icon={SearchX} title={t('No attendees match these filters')} />
        )}
      </div>
      <footer className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2">
        <p className="text-sm text-muted-foreground tabular-nums sm:mr-auto">
          {t(
            attendees.length === 1
              ? 'Showing {shown} of {count} attendee'
              : 'Showing {shown} of {count} attendees',
            {
              shown: shown.length,
              count: attendees.length,
            },
          )}
        </p>
        {/* The pager scrolls to the element before it. In a div of its own it has none: the
            list above returns to its top by itself. */}
        <div>
          <Pager {...page} />
        </div>
        <Button variant="outline" disabled={shown.length === 0} onClick={() => void exporting.run()}>
          <Download aria-hidden />
          {t('Export CSV')}
        </Button>
      </footer>
    </>
  )
}

function Counters({ attendees }: { attendees: readonly EventAttendee[] }) {
  const t = useTranslation()
  return (
    <ul className="flex flex-wrap gap-x-6 gap-y-1 text-sm text-muted-foreground">
      {COUNTERS.map(([many, one, counts]) => {
        // Counts over the full list, in one pass per counter.
        const count = attendees.filter(counts).length
        // Puts "#" where the number goes and splits there, so the number can be bold wherever a
        // translation places it. "# attended" gives an empty start and " attended" as the end. The
        // translated text must hold no other "#", because anything behind a second one would be
        // dropped.
        const [before, after] = t(count === 1 ? one : many, { count: '#' }).split('#')
        return (
          <li key={many}>
            {before}
            <b className="font-semibold text-foreground tabular-nums sm:text-xl">{count}</b>
            {after}
          </li>
        )
      })}
    </ul>
  )
}

function FilterBar({
  filters,
  onChange,
}: {
  filters: AttendeeFilters
  /**
   * Gets only the field that changed; the owner of the filters merges it into the rest.
   */
  onChange: (changes: Partial<AttendeeFilters>) => void
}) {
  const t = useTranslation()
  // The status choices follow the shared map of looks, in its order, so a status added there shows
  // up here too. "all" and "manual_override" are added by hand around them. On small screens the
  // search takes a full line and the two selects share the next.
  return (
    <div className="grid grid-cols-2 gap-2 sm:grid-cols-[1fr_11rem_9rem]">
      <SearchField
        className="max-sm:col-span-2"
        label={t('Search attendees')}
        placeholder={t('Search name, email, company, or field...')}
        value={filters.search}
        onChange={(search) => onChange({ search })}
      />
      <ChoiceSelect
        aria-label={t('Filter by status')}
        value={filters.status}
        onChange={(status) => onChange({ status })}
        choices={[
          ['all', t('All statuses')],
          ...[...REGISTRATION_STATUS_LOOKS.keys()].map((status) => [status, statusLabel(status)] as const),
          ['manual_override', t('Manual overrides')],
        ]}
      />
      <ChoiceSelect
        aria-label={t('Filter by type')}
        value={filters.type}
        onChange={(type) => onChange({ type })}
        choices={[
          ['all', t('All types')],
          ['pre', t('Pre-event')],
          ['post', t('Post-event')],
          ['replay', t('Replay')],
        ]}
      />
    </div>
  )
}
