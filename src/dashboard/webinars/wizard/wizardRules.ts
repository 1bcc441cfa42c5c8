/*
 * Decides whether the state of the webinar wizard can be saved, and turns it into the record to
 * store. A caller first asks for the first fault, which names the step to go back to, and builds
 * the payload once there is none, since building checks nothing itself. Both take the same context
 * and target status, and both treat a published webinar differently from a draft. The start
 * instant is worked out in one place for the checks, the reminders and the payload, so the three
 * can't disagree.
 */
import { DAY_MS, HOUR_MS } from '@protocol/durations'
import { isEmailAddress } from '@protocol/emailAddress'
import { type AnyRecord, firstText } from '@protocol/fields'
import type { Room } from '@/dashboard/rooms/room'
import type { SessionRecord } from '@/dashboard/sessions/sessionRecord'
import { findSessionRoom } from '@/dashboard/sessions/sessionRooms'
import { text } from '@/lib/language/translate'
import { serverNow } from '@/lib/time/serverNow'
import { normalizeZoneName } from '@/lib/time/wallClock'
import { layOverBlock, writeWebinarSettings } from '@/public/model/webinar/settingCopies'
import { settleWebinarSettings } from '@/public/model/webinar/webinarSettings'
import type { WebinarWizardState } from '@/public/model/webinar/wizardState'
import { INVALID_ADDRESS } from '../../schedule/form/addresses'
import { startInstantOf } from '../../schedule/form/meetingForm'
import {
  finishSessionPayload,
  isValidDuration,
  meetingLinkOf,
  timeFields,
} from '../../schedule/form/meetingPayload'
import { lacksPasscode } from '../fields/webinarDraft'

/**
 * The wizard's steps by number. Faults carry these numbers, so they must match the order in which
 * the wizard shows its steps.
 */
export const STEP = { details: 1, registration: 2, landing: 3, emails: 4, review: 5 } as const

export type TargetStatus = 'scheduled' | 'draft'

export interface WizardContext {
  /** Null for a new one. */
  webinar: SessionRecord | null
  /**
   * Used for the meeting link of the payload, not for the room check.
   */
  rooms: readonly Room[]
  /**
   * The rooms among which a user must choose when a dedicated room is not allowed.
   */
  delegatedRooms: readonly Room[]
  allowDedicatedRoom: boolean
}

export interface WizardFault {
  /**
   * One of the numbers in STEP.
   */
  step: number
  message: string
}

const FORM_TITLE = 'Save your spot'

/** Whether people can find the webinar already. */
export const isPublished = (webinar: SessionRecord | null): boolean =>
  webinar !== null &&
  firstText(webinar, 'status', 'current_status', 'currentStatus').toLowerCase() !== 'draft'

/** The instant at which the webinar starts; null while day or time is missing. */
export const wizardStartOf = (state: WebinarWizardState, webinar: SessionRecord | null): string | null =>
  state.scheduled_start && state.scheduled_time
    ? startInstantOf(`${state.scheduled_start}T${state.scheduled_time}`, state.timezone, webinar)
    : null

/** The chosen reminders whose moment is still ahead, to be translated. */
export function remindersToCome(
  state: WebinarWizardState,
  webinar: SessionRecord | null,
  now = serverNow(),
): string[] {
  // Without a start the distance is infinite, so each chosen reminder counts as still ahead. The
  // comparisons below are strict: a start exactly 24 hours away no longer gets the one-day
  // reminder.
  const start = wizardStartOf(state, webinar)
  const msAhead = start ? Date.parse(start) - now : Infinity
  return [
    ...(state.reminderEmail24h && msAhead > DAY_MS ? [text('One day before')] : []),
    ...(state.reminderEmail1h && msAhead > HOUR_MS ? [text('One hour before')] : []),
  ]
}

/** The first thing that is missing, and the step that asks for it. A draft needs little more than a title. */
export function findWizardFault(
  state: WebinarWizardState,
  status: TargetStatus,
  { webinar, delegatedRooms, allowDedicatedRoom }: WizardContext,
  now = serverNow(),
): WizardFault | null {
  const inDetails = (message: string) => ({ step: STEP.details, message })
  // A title of spaces counts as missing.
  if (!state.title.trim()) return inDetails(text('Please enter a webinar title'))
  // Asked only for a new webinar; an existing one is not stopped here, even if its room is not
  // among the delegated ones.
  if (!webinar && !allowDedicatedRoom && !findSessionRoom({ room_id: state.room_id }, delegatedRooms))
    return inDetails(text('Select a room for this webinar'))
  // The checks above hold for drafts too, those below only for scheduling. Moving a check across
  // this line changes what a draft may lack.
  if (status === 'draft') return null
  if (!state.scheduled_start) return inDetails(text('Please select a start date'))
  if (!state.scheduled_time) return inDetails(text('Please select a start time'))
  // The negated comparison is deliberate: a missing start parses to NaN, for which `> now` is
  // false, so it is refused as well. Writing `<= now` would let it through. Published webinars
  // skip this, or one that has begun could not be edited any more.
  if (!isPublished(webinar) && !(Date.parse(wizardStartOf(state, webinar) ?? '') > now))
    return inDetails(text('Start date and time must be in the future'))
  if (!isValidDuration(state.duration_minutes))
    return inDetails(text('Duration must be a whole number of minutes between 5 and 480'))
  if (lacksPasscode(state))
    return { step: STEP.registration, message: text('Please enter a 4-digit replay passcode') }
  // The reply address is optional, so only one that is filled in has to be valid.
  const replyTo = state.emailReplyTo.trim()
  return replyTo && !isEmailAddress(replyTo) ? { step: STEP.emails, message: INVALID_ADDRESS } : null
}

/**
 * The record to store, with each setting under all its names. Nested settings are merged into the
 * stored ones, so that an edit drops nothing.
 */
export function buildWizardPayload(
  state: WebinarWizardState,
  status: TargetStatus,
  { webinar, rooms }: WizardContext,
): AnyRecord {
  const stored = webinar ?? {}
  // Takes host_alerts out of the settings so that it is not written with the rest.
  const { host_alerts: _, ...settings } = settleWebinarSettings(state, webinar)
  // A live webinar saved as "scheduled" keeps its status, and the payload then names none at all.
  // Publishing a draft, or turning a published webinar back into a draft, writes the new status
  // under its three names.
  const keepsStatus = isPublished(webinar) && status !== 'draft'
  const payload: AnyRecord = {
    session_type: state.session_type,
    roomType: 'Webinar',
    ...(!keepsStatus && { status, current_status: status, currentStatus: status }),
    ...timeFields(wizardStartOf(state, webinar), settings.duration_minutes),
    scheduled_time: state.scheduled_time,
    timezone: normalizeZoneName(state.timezone),
    host_id: state.host_id,
    meeting_link: meetingLinkOf(settings.room_id, rooms, 'webinar', settings.title),
  }
  layOverBlock(payload, stored, 'registration_page_content', { form_title: FORM_TITLE })
  // The landing page block carries a status of its own, which has to follow the same rule: the
  // stored one is repeated where the webinar keeps its status.
  layOverBlock(payload, stored, 'event_landing_page_settings', {
    source: 'built_in',
    event_type: 'webinar',
    type: 'webinar',
    format: 'live',
    form_title: FORM_TITLE,
    status: keepsStatus ? stored.status : status,
  })
  return finishSessionPayload(writeWebinarSettings(payload, settings, stored), { isWebinar: true, stored })
}
