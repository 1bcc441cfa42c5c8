/*
 * Checks the edited form and turns it into stored records. A new event is stored step by step: its
 * destinations, the event that refers to them, the recurrence rule that refers to the event, and
 * last a mail that nobody waits for. An edit reads the newest version, lays the user's changes
 * over it and updates that one record. saveNewEvent does not call findEventFault itself, so the
 * caller has to do so first: the records need a date and a time. Callbacks carry the progress of a
 * failed try into the next one.
 */
import { type AnyRecord, idText, recordOf, textOf } from '@protocol/fields'
import type { useDeletedRecord } from '@/components/forms/useDeletedRecord'
import type { FormFault } from '@/components/forms/useForm'
import {
  type SavedDestination,
  saveStreamDestinations,
  type StreamDestination,
} from '@/dashboard/schedule/streaming/streamDestinations'
import { layoutChoiceOf } from '@/dashboard/webinars/fields/LandingLayoutChooser'
import { apiClient } from '@/lib/api/apiClient'
import { integrationsApi } from '@/lib/api/resources/integrationsApi'
import { PRODUCT_NAME } from '@/lib/branding/productBrand'
import { layEditsOver } from '@/lib/forms/layEditsOver'
import { text } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { normalizeZoneName } from '@/lib/time/wallClock'
import { leadingWholeNumber } from '@/public/model/webinar/settingReaders'
import { eventToForm, type NewEventFormState, zonedTimeToInstant } from './eventFormState'

export interface SaveOptions {
  /** The event that is edited; null for a new one. */
  event: AnyRecord | null
  /** The new event, if an earlier try stored it but not its recurrence rule. */
  created: AnyRecord | null
  /**
   * Its role goes into the event's record, its email and full_name into the confirmation.
   */
  user: object | null
  /**
   * Takes the id and the running request for the event. When it yields null or undefined,
   * changeEvent goes on with the event as it was opened.
   */
  find: ReturnType<typeof useDeletedRecord>['find']
  /** These report what the server has stored so far, so that a second try creates nothing twice. */
  onCreated: (event: AnyRecord) => void
  /**
   * The caller must put these into the form before another try, since that try starts from the
   * form's list.
   */
  onDestinations: (destinations: readonly StreamDestination[]) => void
}

/**
 * NaN stands for a text without a number; it is stored as null.
 */
const wholeNumberOrNull = (typed: string) =>
  Number.isNaN(leadingWholeNumber(typed)) ? null : leadingWholeNumber(typed)
/**
 * Needs both a date and a time, which is why findEventFault looks for them before it asks for the
 * start.
 */
const startOf = (form: NewEventFormState) => zonedTimeToInstant(form.date, form.start_time, form.timezone)
const idsOf = (saved: readonly SavedDestination[]) => saved.map(({ destinationId }) => destinationId)

/** The first thing that keeps an event from being saved. */
export function findEventFault(
  form: NewEventFormState,
  { isNew }: { isNew: boolean },
  now = serverNow(),
): FormFault | null {
  if (!form.name.trim()) return { field: 'title', message: text('Please enter an event title.') }
  if (!form.date || !form.start_time)
    return { field: 'start', message: text('Please choose a date and start time.') }
  // A start equal to the current millisecond is already too late. Events that are edited may lie
  // in the past.
  if (isNew && Number(startOf(form)) <= now)
    return { field: 'start', message: text('Start date and time must be in the future.') }
  // Written as a negation so that NaN is caught too: NaN >= 5 is false, and so is NaN < 5. A typed
  // "4" is refused and "5" passes.
  if (!(leadingWholeNumber(form.duration) >= 5))
    return { field: 'duration', message: text('Custom duration must be at least 5 minutes.') }
  // Matters only for a new event, because an edit never stores a rule. The fault names no field.
  const lacksDays =
    isNew && form.is_recurring && form.frequency === 'weekly' && form.days_of_week.length === 0
  return lacksDays ? { message: text('Select at least one day of the week') } : null
}

/** The record to store, without the remaining seats: only the server knows how many are taken. */
function eventRecordOf(
  form: NewEventFormState,
  saved: readonly SavedDestination[],
  { event, user }: SaveOptions,
) {
  const { description, event_type, cover_image_url, timezone, require_registration, visibility } = form
  const [name, layout, isStream] = [
    form.name.trim(),
    layoutChoiceOf(form.layout_type).id,
    event_type === 'live_stream',
  ]
  // Type and event_type spell a live stream differently, "livestream" and "live_stream". The
  // event's own settings are spread first: entries unknown to the form, such as an agenda,
  // survive, while the layout and the destinations set below replace the old ones.
  return {
    name,
    title: name,
    description,
    type: isStream ? 'livestream' : event_type,
    event_type,
    cover_image_url,
    date_time_start: startOf(form).toISOString(),
    duration_minutes: leadingWholeNumber(form.duration),
    timezone,
    capacity_total: isStream ? null : wholeNumberOrNull(form.capacity_total),
    require_registration,
    visibility,
    attribution_enabled: false,
    created_by_role: textOf(recordOf(user).role) || 'user',
    layout_type: layout,
    settings: {
      ...recordOf(event?.settings),
      preferred_layout_type: layout,
      stream_destination_ids: idsOf(saved),
      stream_destinations: saved,
    },
    format: 'live',
  }
}

/**
 * The form keeps its weekdays when the frequency changes, so they are dropped here unless the
 * series is weekly: a monthly one with [2, 4] stores []. An empty last day becomes null.
 */
const ruleRecordOf = (form: NewEventFormState, eventId: string, saved: readonly SavedDestination[]) => ({
  template_event_id: eventId,
  template_event_name: form.name,
  title: form.name,
  frequency: form.frequency,
  days_of_week: form.frequency === 'weekly' ? form.days_of_week : [],
  time_of_day: form.start_time,
  timezone: form.timezone,
  starts_on: form.date,
  ends_on: form.ends_on || null,
  max_occurrences: wholeNumberOrNull(form.max_occurrences),
  status: 'active',
  stream_destination_ids: idsOf(saved),
})

function mailConfirmation(form: NewEventFormState, { email, full_name }: AnyRecord) {
  // The time is given as the clocks in the event's zone show it, with the zone's short name,
  // whatever zone the browser is in.
  const when = startOf(form).toLocaleString('en-US', {
    timeZone: normalizeZoneName(form.timezone),
    weekday: 'short',
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  })
  const lines = [
    `Hi ${textOf(full_name) || 'there'},`,
    `Your event "${form.name}" has been scheduled for ${when}.`,
    PRODUCT_NAME,
  ]
  return integrationsApi.Core.SendEmail({
    to: textOf(email),
    subject: `Event Scheduled: ${form.name}`,
    body: lines.join('\n\n'),
  })
}

/**
 * The destinations go first because the event's record holds their ids. If one of them fails, the
 * error ends the save before the event is written.
 */
async function recordToStore(form: NewEventFormState, options: SaveOptions) {
  // Destinations picked before the kind was changed to something else are neither saved nor
  // linked.
  const destinations = form.event_type === 'live_stream' ? form.stream_destinations : []
  const opened = options.event ? eventToForm(options.event).stream_destinations : []
  const saved = await saveStreamDestinations(destinations, options.onDestinations, opened)
  return { saved, record: eventRecordOf(form, saved, options) }
}

/** Saves what was edited since the event was opened, over whatever a colleague has changed in it meanwhile. */
async function changeEvent(form: NewEventFormState, opened: AnyRecord, options: SaveOptions) {
  const { Event } = apiClient.entities
  const id = idText(opened.id)
  const event: AnyRecord = (await options.find(id, Event.get(id))) ?? opened
  // Compares the form with the event as opened to find the edits, and lays those over the newest
  // version. If "Tour" was renamed "Grand tour" here while a colleague moved the start to the 7th,
  // the result has both.
  const current = layEditsOver(eventToForm(event), form, eventToForm(opened))
  // The newest event replaces the opened one in the options too, so that its settings are the ones
  // carried over.
  const { record } = await recordToStore(current, { ...options, event })
  return Event.update<AnyRecord>(id, record)
}

/** Stores the destinations, the event and, for a new one, its rule; returns the event. */
export async function saveNewEvent(form: NewEventFormState, options: SaveOptions): Promise<AnyRecord> {
  if (options.event) return changeEvent(form, options.event, options)

  const { Event, RecurringEventRule } = apiClient.entities
  const { saved, record } = await recordToStore(form, options)
  // An event left by an earlier try is updated, which also stores what was changed in the form
  // since. Status and countdown are set only on creation, so that no update resets them.
  const created = await (options.created
    ? Event.update(idText(options.created.id), record)
    : Event.create({ ...record, status: 'scheduled', show_countdown: true }))
  // Has to come before the rule: if storing the rule fails, the next try must already know the
  // event.
  options.onCreated(created)
  if (form.is_recurring) await RecurringEventRule.create(ruleRecordOf(form, created.id, saved))
  // The event stands, whether or not the mail arrives.
  mailConfirmation(form, recordOf(options.user)).catch(() => {})
  return created
}
