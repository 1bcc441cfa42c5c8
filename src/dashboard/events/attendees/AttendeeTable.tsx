/*
 * Lays out attendees as a table and lets the host set a status by hand. Each row's select writes
 * to the registration and then invalidates the cached registrations, so the new status comes back
 * through the loaded data and not through state kept here. The columns are plain descriptions for
 * the shared table, and only the override column holds a component with its own state.
 */
import { useQueryClient } from '@tanstack/react-query'
import { useAction } from '@/components/actions/useAction'
import { DataTable, type DataTableColumn } from '@/components/tables/DataTable'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import {
  REGISTRATION_STATUS_LOOKS,
  statusLabel,
  withoutContext,
} from '@/dashboard/registrants/model/statusLooks'
import { RegistrationStatusBadge } from '@/dashboard/registrants/RegistrationStatusBadge'
import { apiClient } from '@/lib/api/apiClient'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { formatMoment } from '@/lib/time/formats'
import { type EventAttendee, UNNAMED_ATTENDEE } from './attendee'
import { manualStatusPatch } from './attendeeList'

/**
 * "registered" can't be chosen by hand, so a select for such an attendee needs another value to
 * show.
 */
const OVERRIDE_STATUSES = [...REGISTRATION_STATUS_LOOKS.keys()].filter((status) => status !== 'registered')

/**
 * The part before the bar gives translators the context for a short word; withoutContext takes it
 * off again before display.
 */
const TYPE_LABELS = new Map([
  ['pre', text('registrationType|Pre')],
  ['post', text('registrationType|Post')],
  ['replay', text('Replay')],
])

const Second = ({ children }: { children: string }) => (
  <span className="block text-xs font-normal text-muted-foreground">{children}</span>
)

function OverrideSelect({ attendee: { id, name, status, record } }: { attendee: EventAttendee }) {
  const t = useTranslation()
  const client = useQueryClient()
  // Without an id there is no registration to write to, and an embedded-only one is treated the
  // same way: the select is disabled and a note says why.
  const isSummary = !id || record._embeddedOnly === true
  const override = useAction(
    async (chosen: string) => {
      // The write comes first, since reloading before it would fetch the old status. Waiting for
      // the reload keeps the select busy until the lists have caught up.
      await apiClient.entities.WebinarRegistration.update(id, manualStatusPatch(chosen))
      await client.invalidateQueries({ queryKey: ['registrations'] })
    },
    { done: t('Attendee status updated'), failed: t('Could not update attendee status') },
  )
  // While a change runs, the select shows the chosen status, so it doesn't jump back to the old
  // one. Otherwise it shows the current status, or "approved" if that isn't among the choices, as
  // with "registered".
  return (
    <div className="grid w-40 gap-1">
      <ChoiceSelect
        aria-label={t('Status of {name}', { name })}
        value={override.busyWith?.[0] ?? (OVERRIDE_STATUSES.includes(status) ? status : 'approved')}
        choices={OVERRIDE_STATUSES.map((one) => [one, statusLabel(one)])}
        disabled={isSummary || override.isBusy}
        onChange={(chosen) => void override.run(chosen)}
      />
      {isSummary && <Second>{t('Synced summary only')}</Second>}
    </div>
  )
}

/**
 * Built from t on each render, so the labels follow the language.
 */
const columnsOf = (t: Translate): DataTableColumn<EventAttendee>[] => [
  {
    key: 'attendee',
    label: t('Attendee'),
    kind: 'primary',
    // Only the placeholder name is translated; a real name is shown as it is. Without an email the
    // second line starts with a dash, as in "- · Acme", and a missing company leaves no separator
    // behind.
    render: ({ name, email, company }) => (
      <div className="font-medium">
        {name === UNNAMED_ATTENDEE ? t(name) : name}
        <Second>{[email || '-', company].filter(Boolean).join(' · ')}</Second>
      </div>
    ),
  },
  {
    key: 'registered',
    label: t('Registered{#when}'),
    render: ({ registeredAt }) => formatMoment(registeredAt, { english: 'en-US' }) || '-',
  },
  {
    key: 'type',
    label: t('Type'),
    // A type without a label is shown from its raw value: "walk_in" becomes "walk in", and the
    // class capitalizes it.
    render: ({ type }) => (
      <span className="capitalize">
        {withoutContext(t(TYPE_LABELS.get(type) ?? type.replaceAll('_', ' ')))}
      </span>
    ),
  },
  {
    key: 'status',
    label: t('Status'),
    render: ({ status, isOverridden }) => (
      <div>
        <RegistrationStatusBadge status={status} />
        {isOverridden && <Second>{t('Manual')}</Second>}
      </div>
    ),
  },
  {
    key: 'attendance',
    label: t('Attendance'),
    // Zero minutes show as a dash, but the rejoins are still written out, as "0 rejoins".
    render: ({ minutes, rejoins }) => (
      <div className="tabular-nums">
        {minutes > 0 ? t('{count} min', { count: minutes }) : '-'}
        <Second>{t(rejoins === 1 ? '{count} rejoin' : '{count} rejoins', { count: rejoins })}</Second>
      </div>
    ),
  },
  {
    key: 'override',
    label: t('Manual Override'),
    // Rendered as a component, so each row has its own busy state and one change doesn't disable
    // the other selects.
    render: (attendee) => <OverrideSelect attendee={attendee} />,
  },
]

/** Attendees with their attendance, and a status that the host can set by hand. */
export function AttendeeTable({ attendees }: { attendees: readonly EventAttendee[] }) {
  const t = useTranslation()
  // Rows without an id fall back to their position as the key, which is unique within the page.
  return (
    <DataTable
      keepsHeader
      label={t('Attendees')}
      columns={columnsOf(t)}
      rows={attendees}
      rowKey={({ id }, index) => id || index}
    />
  )
}
