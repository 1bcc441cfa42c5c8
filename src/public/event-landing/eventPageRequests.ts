/*
 * Reads what an event landing page shows and sends the registrations made on it. An id in the form
 * of an event record leads to that record, which is joined with its current state and the session
 * it points to; anything else, or a record that can't be read, is asked as a webinar. The linked
 * session has its own cache entry, so frequent reads of the page don't fetch it each time.
 * Registering relies on the target session and the questions that the loaded event carries.
 */
import type { QueryClient } from '@tanstack/react-query'
import { type AnyRecord, isRecord, numberOrNull, recordOf } from '@protocol/fields'
import { ApiError, statusOf } from '@/lib/api/ApiError'
import { apiRequest } from '@/lib/api/apiRequest'
import { requestJson } from '@/lib/api/requestJson'
import { webinarsApi } from '@/lib/api/resources/webinarsApi'
import { text } from '@/lib/language/text'
import { readStorageItem } from '@/lib/platform/storage'
import { getAuthToken } from '@/lib/session/tokenStore'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'
import { isGone } from '../model/event-state/eventPageQuery'
import { overlaySessionState, registrationTargetId } from '../model/event-state/eventPageRecord'
import { isDraftEvent } from '../model/event-state/eventQuestions'
import { readPageStart } from '../model/event-state/readEventStart'
import { isOpenAccessWebinar } from '../model/join/isOpenAccessWebinar'
import { webinarToEventPage } from '../model/landing/eventPage'
import { type LandingEvent, readWebinarFacts } from '../model/landing/landingEvent'
import { registrationEmailsEnabled } from '../model/page/registrationEmails'
import type { RegistrationFormValues } from '../registration-form/registrationTypes'
import type { LandingAttribution } from './attribution'

/**
 * Reads a record as visitors get it or, if it is not published, with the user's sign-in, for the
 * host's team. Null if neither works.
 */
export async function readShownRecord(entity: 'event' | 'brand-kit', id: string): Promise<AnyRecord | null> {
  const read = (skipAuth: boolean) =>
    apiRequest<AnyRecord>('GET', `/entities/${entity}/${encodeURIComponent(id)}`, null, { skipAuth }).catch(
      (error: unknown) => {
        // These answers mean that this reader can't have the record. Other failures, such as a
        // 503, are thrown, so that an outage doesn't pass for a missing page.
        if ([400, 401, 403, 404].includes(statusOf(error))) return null
        throw error
      },
    )
  // The anonymous read comes first, so a signed-in host also sees a published record as visitors
  // do. The second read needs a stored token.
  return (await read(true)) ?? (getAuthToken() ? read(false) : null)
}

/** What the session decides for its page: how it is joined, and what its registration asks and answers. */
function readSessionFields(page: AnyRecord, session: AnyRecord): AnyRecord {
  const {
    repeats,
    repeats_until,
    live_join_url,
    waiting_room_url,
    waiting_room_enabled,
    approval_mode,
    no_seat_left,
    waitlist_enabled,
    require_passcode,
    sms_reminders_offered,
    brand_name,
  } = readWebinarFacts(session)
  // If the page itself has no seats left, it can't offer a waitlist for them.
  const isPageFull = numberOrNull(page.capacity_remaining) === 0 && no_seat_left !== true
  // Unknown counts drop out, because flatMap flattens the empty array to nothing. With 20 seats
  // left in the session and 5 on the page the result is 5; with one count known it is that one.
  // With none, the check below gives null, where Math.min() would give Infinity.
  const seatsLeft = [session, page].flatMap((record) => numberOrNull(record.capacity_remaining) ?? [])
  // Which side wins depends on the field: the page's duration and questions come first, but the
  // session's type does, and joining and approval are the session's alone. If the session itself
  // is full, isPageFull is false, so its waitlist stays on offer.
  return {
    date_time_start: readPageStart(page, session),
    repeats,
    repeats_until,
    live_join_url,
    meeting_link: live_join_url,
    open_access: isOpenAccessWebinar(session),
    waiting_room_url,
    waiting_room_enabled,
    approval_mode,
    no_seat_left: isPageFull || no_seat_left,
    waitlist_enabled: !isPageFull && waitlist_enabled,
    duration_minutes: page.duration_minutes ?? session.duration_minutes,
    require_passcode,
    sms_reminders_offered,
    brand_name,
    session_noun: session.session_noun,
    session_type: session.session_type ?? page.session_type,
    capacity_remaining: seatsLeft.length > 0 ? Math.min(...seatsLeft) : null,
    custom_registration_fields: page.custom_registration_fields ?? session.registration_fields,
  }
}

/** The query of the session behind a page, which is kept for a minute. */
export const LINKED_SESSION_KEY = ['event-linked-session']

/**
 * Reads the state for the page's id on each call, but the target session only if its cache entry
 * is older than a minute or invalidated. In the result, session fields override the state, which
 * is laid over the page.
 */
async function withSession(page: AnyRecord, id: string, cache: QueryClient): Promise<LandingEvent> {
  // Taken before the first request, so the revision tells when a load began, not when it finished.
  // This clock never runs backwards, even if the system time is changed.
  const askedAt = performance.now()
  const state = recordOf(await webinarsApi.getPublic(id, { stateOnly: true, asHost: true }))
  // Without a usable target no session is read, and the page goes on with an empty target id.
  const target = typeof state.registration_target_id === 'string' ? state.registration_target_id : ''
  // The shared prefix lets one invalidation of LINKED_SESSION_KEY reach the entries of all
  // targets.
  const queryKey = [...LINKED_SESSION_KEY, target]
  const session = target
    ? await cache
        .fetchQuery({
          queryKey,
          queryFn: () => webinarsApi.getPublic(target),
          staleTime: 60_000,
          retry: false,
        })
        .catch((error: unknown) => {
          // Three cases: null means the session is gone, and the page is shown without its fields;
          // a cached session stands in for a read that failed; undefined means that nothing was
          // ever known, and the load fails.
          const known = isGone(error) ? null : cache.getQueryData<AnyRecord>(queryKey)
          // Without its session, the form would lack the questions that have to be answered.
          if (known === undefined) throw error
          return known
        })
    : null
  // For registration emails, a setting in the state wins whenever the field is present, even if it
  // is false; the session is asked only when it is absent.
  return {
    ...overlaySessionState(page, state),
    ...(session && readSessionFields(page, session)),
    registration_target_id: target,
    registration_settings_revision: askedAt,
    registration_emails_enabled: registrationEmailsEnabled(
      'registration_emails_enabled' in state ? state : session,
    ),
  }
}

/**
 * The page for an id: an event page with the state of its session, or the page of a webinar.
 * Rejects with 404 if there is neither.
 */
export async function loadEventLandingPage(eventId: string, cache: QueryClient): Promise<LandingEvent> {
  const registration_settings_revision = performance.now()
  // An id of another form skips the event read. A null from that read is no error yet, since the
  // id may still belong to a webinar.
  const page = /^[0-9a-f]{24}$/i.test(eventId) ? await readShownRecord('event', eventId) : null
  // A draft is returned as it is, without asking for state or session. Templates are excepted and
  // take the normal path, even when they count as drafts.
  if (page && isDraftEvent(page) && !page.is_template) {
    return {
      ...page,
      status: 'draft',
      is_event_page: true,
      draft_preview: true,
      registration_settings_revision,
    }
  }
  if (page) return withSession(page, eventId, cache)
  const path = `/auth/webinar/${encodeURIComponent(eventId)}/public?probe=true`
  const answer = await requestJson(path, {
    token: null,
    fallbackText: text('Failed to load webinar (status {status})'),
  })
  // The webinar may sit at the top of the answer or under data; the first that is a record is
  // taken. If neither is, the check below ends in a 404.
  const record = [answer.webinar, recordOf(answer.data).webinar].find(isRecord)
  const webinar = webinarToEventPage(record)
  // A closed page answers like a missing one.
  if (!webinar || record?.page_unavailable) {
    throw new ApiError('Event not found', { status: 404, path, method: 'GET' })
  }
  return { ...webinar, open_access: isOpenAccessWebinar(record), registration_settings_revision }
}

interface EventRegistration {
  event: LandingEvent
  formData: RegistrationFormValues
  attribution: LandingAttribution
  eventId: string
}

/** Registers a visitor for the session behind an event page. */
export async function submitEventRegistration({ event, formData, attribution, eventId }: EventRegistration) {
  const meetingId = registrationTargetId(event)
  // Stops before anything is sent, because the server is told which session to register for by
  // this id.
  if (!meetingId) {
    throw new Error(
      text(
        'This event landing page is not connected to a live event yet. Add the linked room or webinar ID in the event settings before publishing.',
      ),
    )
  }
  const { name, email, phone, passcode, company } = formData
  const { smsReminderConsent, smsReminderPhone, smsReminderConsentVersion } = formData
  // "Ann Lee Smith" gives the first name "Ann" and the last name "Lee Smith". A single word leaves
  // the last name empty, and a blank name leaves both empty.
  const [firstName = '', ...others] = name.trim().split(/\s+/)
  const now = new Date().toISOString()
  // The form's custom answers are spread last, so an answer with the same key replaces the value
  // set here. Without a stored checkout time, checkout_initiated_at equals registered_at.
  const customFields = {
    company,
    sourceEventId: eventId,
    attribution_token: attribution.token,
    attribution_type: attribution.type,
    attribution_src: attribution.src ?? null,
    checkout_initiated_at: readStorageItem('sessionStorage', `checkout_initiated_at_${eventId}`) ?? now,
    registered_at: now,
    ...formData.custom_fields,
  }
  // The questions go along as the visitor's page had them. Null stands for none, since JSON would
  // drop an undefined field.
  const registrationFields = event.custom_registration_fields ?? null
  // The passcode is sent under two names, passcode and password, so a change to one has to
  // consider the other.
  return requestJson('/auth/pre-register', {
    method: 'POST',
    token: null,
    body: {
      firstName,
      lastName: others.join(' '),
      email,
      phone,
      meetingId,
      customFields,
      registrationDevice: getRegistrationDeviceId(),
      passcode,
      password: passcode,
      registrationFields,
      smsReminderConsent,
      smsReminderPhone,
      smsReminderConsentVersion,
    },
    failsOn: 'refusal',
    mustBeJson: true,
    fallbackText: text('Unable to save registration right now.'),
  })
}
