/*
 * Turns a stored session into form values, checks the edited values and builds the update from
 * them. checkSessionForm first looks for a fault, then moves half-typed entries into their lists,
 * so buildSessionUpdate needs the values it returns; from the raw form those entries would be
 * missing. EditContext carries the stored record and the form as last saved. Comparing with the
 * latter decides whether the registration deadline is checked and sent at all. Replay passcode,
 * reply and host addresses, and the webinar settings matter only while session_type is 'webinar'.
 */
import { isEmailAddress } from '@protocol/emailAddress'
import type { AnyRecord } from '@protocol/fields'
import type { FormFault } from '@/components/forms/useForm'
import type { Room } from '@/dashboard/rooms/room'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { text } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { isoToZonedLocal, zonedLocalToIsoLenient } from '@/lib/time/wallClock'
import { leadingWholeNumber } from '@/public/model/webinar/settingReaders'
import { buildWebinarSettingsPatch, normalizeWebinarSettings } from '@/public/model/webinar/webinarSettings'
import type { MeetingDraft } from '../../schedule/fields/meetingFields'
import { addInvitee, INVALID_ADDRESS, NO_INVITEE } from '../../schedule/form/addresses'
import { meetingFormFromSession, startInstantOf } from '../../schedule/form/meetingForm'
import {
  findSeriesFault,
  finishSessionPayload,
  isValidDuration,
  sessionFields,
} from '../../schedule/form/meetingPayload'
import { commitTyped, lacksPasscode, NOTHING_TYPED, type WebinarDraft } from '../fields/webinarDraft'

/** A stored session of any type while it is edited in place. */
export interface SessionForm extends MeetingDraft, WebinarDraft {
  /** When registration closes, on the clocks of the form's zone; empty for never. */
  deadline: string
}

export interface EditContext {
  stored: SessionRecord
  rooms: readonly Room[]
  /** The form as it was loaded or last saved. */
  initial: SessionForm
}

/**
 * Keyed by the faulty value that commitTyped returns, so another kind of typed address there needs
 * its message here.
 */
const UNFINISHED = {
  coHost: text('Finish or clear the co-host email before saving.'),
  presenter: text('Finish or clear the presenter email before saving.'),
}

/** The form's values for a stored session. */
export function sessionFormFromSession(session: SessionRecord): SessionForm {
  // The deadline below is read on the meeting's clock, so both parts are needed before it can be
  // converted.
  const [settings, meeting] = [normalizeWebinarSettings(session), meetingFormFromSession(session)]
  const deadline = isoToZonedLocal(settings.registration_closes_at, meeting.timezone)
  // Later spreads win: a key that both sources have takes the meeting's value, and neither source
  // can fill the fields for half-typed entries.
  return { ...settings, ...meeting, ...NOTHING_TYPED, typedInvitee: NO_INVITEE, deadline }
}

/** A deadline that was left as it was is neither checked nor sent, even when it has passed. */
const hasNewDeadline = (form: SessionForm, initial: SessionForm) =>
  form.session_type === 'webinar' &&
  (form.deadline !== initial.deadline || (form.deadline !== '' && form.timezone !== initial.timezone))

/**
 * Changing only the zone also brings a deadline here, because the same clock time then names
 * another instant: 18:00 at UTC+2 and 18:00 at UTC-4 lie six hours apart.
 */
function findDeadlineFault(form: SessionForm, { stored, initial }: EditContext, now: number): string | null {
  // A cleared deadline passes unchecked but still counts as new, so buildSessionUpdate writes the
  // field.
  if (!hasNewDeadline(form, initial) || !form.deadline) return null
  const deadline = Date.parse(zonedLocalToIsoLenient(form.deadline, form.timezone) ?? '')
  const start = Date.parse(startInstantOf(form.scheduled_start, form.timezone, stored) ?? '')
  if (deadline <= now) return text('Registration closes must be in the future.')
  // Registration may stay open while the event runs. With a start at 14:00 and 60 minutes, 15:00
  // is accepted and 15:01 is too late.
  const isLate = deadline > start + leadingWholeNumber(form.duration_minutes) * 60_000
  return isLate ? text('Registration closes must be before the event ends.') : null
}

/**
 * The first fault ends the search, so the order decides what the user reads. The deadline check
 * comes after those for start and duration because it calculates the end from both.
 */
function findFault(form: SessionForm, context: EditContext, now: number): FormFault | null {
  if (!form.title.trim()) return { field: 'title', message: text('Title is required.') }
  if (!form.scheduled_start) return { field: 'start', message: text('Start date and time is required.') }
  // A duration of 0 gets this message about the end time; 3 gets past it and is left to
  // isValidDuration.
  if (leadingWholeNumber(form.duration_minutes) <= 0)
    return { message: text('End time must be after the start time.') }
  const deadlineFault = findDeadlineFault(form, context, now)
  if (deadlineFault) return { message: deadlineFault }
  if (!isValidDuration(form.duration_minutes))
    return { message: text('Duration must be between 5 and 480 minutes.') }
  // Other session types finish with the series check; everything after it concerns webinars.
  if (form.session_type !== 'webinar') return findSeriesFault(form, context.stored)
  if (lacksPasscode(form)) return { message: text('Please enter a 4-digit replay passcode') }
  // Both addresses are optional: blank ones are dropped, and every() is true for an empty list.
  const addresses = [form.emailReplyTo.trim(), form.host_email.trim()].filter(Boolean)
  return addresses.every(isEmailAddress) ? null : { message: INVALID_ADDRESS }
}

/** The form with everything added that was still being typed, or the first thing that keeps it from being saved. */
export function checkSessionForm(
  form: SessionForm,
  context: EditContext,
  now = serverNow(),
): { values: SessionForm } | { fault: FormFault } {
  const fault = findFault(form, context, now)
  if (fault) return { fault }
  const { list: invitees, error } = addInvitee(form.invitees, form.typedInvitee)
  // An invalid address alone stops the save. With any other error the list that addInvitee
  // returned is used as it is.
  if (error === INVALID_ADDRESS) return { fault: { field: 'invitee', message: error } }
  const committed = commitTyped({ ...form, invitees, typedInvitee: NO_INVITEE })
  return 'faulty' in committed ? { fault: { message: UNFINISHED[committed.faulty] } } : committed
}

/** The update of an edited session. */
export function buildSessionUpdate(form: SessionForm, { stored, rooms, initial }: EditContext): AnyRecord {
  const isWebinar = form.session_type === 'webinar'
  // Spreading false adds nothing, so other session types get no webinar fields. The deadline comes
  // last and replaces a value that an earlier part may have set.
  const payload = {
    ...sessionFields(form, { stored, rooms }),
    ...(isWebinar && buildWebinarSettingsPatch(form, stored, initial)),
    ...(hasNewDeadline(form, initial) && {
      registration_closes_at: zonedLocalToIsoLenient(form.deadline, form.timezone),
    }),
  }
  return finishSessionPayload(payload, { isWebinar, stored })
}
