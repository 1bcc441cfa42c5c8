import { createPageUrl } from '@/lib/links/pageUrl'

/** Which screen tells somebody why they are not let in. */
export type RefusalScreenId =
  | 'full'
  | 'not-approved'
  | 'registration-cancelled'
  | 'registration-pending'
  | 'registration-waitlisted'
  | 'link-invalid'
  | 'banned'
  | 'already-in-visit'
  | 'event-cancelled'
  | 'recently-removed'
  | 'visit-ended'
  | 'room-closed'
  | 'registration-required'
  | 'sign-in-again'
  | 'sign-in-first'
  | 'not-let-in'

type Screens = ReadonlyMap<unknown, RefusalScreenId>

const REGISTRATION_SCREENS: Screens = new Map([
  ['webinar-capacity-reached', 'full'],
  ['capacity-reached', 'full'],
  ['registration_not_approved', 'not-approved'],
  ['registration_cancelled', 'registration-cancelled'],
  ['registration_pending', 'registration-pending'],
  ['registration_waitlisted', 'registration-waitlisted'],
  ['registration_link_invalid', 'link-invalid'],
  ['PARTICIPANT_BANNED', 'banned'],
  ['already_in_visit', 'already-in-visit'],
])

/** The screens for a registration that the door did not accept, by its status. */
const REGISTRATION_STATUS_SCREENS: Screens = new Map([
  ['rejected', 'not-approved'],
  ['cancelled', 'registration-cancelled'],
  ['pending', 'registration-pending'],
  ['waitlisted', 'registration-waitlisted'],
])

const DOOR_SCREENS: Screens = new Map([
  ['PARTICIPANT_BANNED', 'banned'],
  ['PARTICIPANT_RECENTLY_REMOVED', 'recently-removed'],
  ['visit_ended', 'visit-ended'],
  ['ROOM_DELETED', 'room-closed'],
  ['WEBINAR_REGISTRATION_REQUIRED', 'registration-required'],
  ['ACCOUNT_SESSION_ENDED', 'sign-in-again'],
  ['PRIVACY_AUTH_REQUIRED', 'sign-in-first'],
])

/** The screen for a refused registration; null when the reason is another. */
export const registrationRefusalScreen = (reason: unknown): RefusalScreenId | null =>
  REGISTRATION_SCREENS.get(reason) ?? null

/** The screen for a refusal at a room's door; every refusal has one. */
export function doorRefusalScreen(code: unknown, registrationStatus: unknown = null): RefusalScreenId {
  if (code === 'WEBINAR_REGISTRATION_NOT_APPROVED') {
    return REGISTRATION_STATUS_SCREENS.get(registrationStatus) ?? 'link-invalid'
  }
  return DOOR_SCREENS.get(code) ?? 'not-let-in'
}

/** The exit page learns of a refusal at the door by this prefix and the screen's key. */
export const DOOR_REFUSAL_PREFIX = 'door-'

const DOOR_REASONS: ReadonlySet<string> = new Set([
  ...DOOR_SCREENS.values(),
  ...REGISTRATION_STATUS_SCREENS.values(),
  'link-invalid',
  'not-let-in',
])

/** The screen that an exit reason names; empty when it is no refusal at the door. */
export function parseDoorRefusalReason(reason: string): RefusalScreenId | '' {
  if (!reason.startsWith(DOOR_REFUSAL_PREFIX)) return ''
  const screen = reason.slice(DOOR_REFUSAL_PREFIX.length)
  return DOOR_REASONS.has(screen) ? (screen as RefusalScreenId) : ''
}

/** Whether registering (again) helps, so that the screen links to the registration page. */
export const isRegistrationLinkScreen = (screen: string): boolean =>
  screen === 'registration-required' || screen === 'link-invalid'

export const registerPageUrl = (webinarId: string | null | undefined): string =>
  webinarId ? `${createPageUrl('Register')}?webinar_id=${encodeURIComponent(webinarId)}` : ''

/** Whether the same request may succeed a little later. */
export function isRetryableLookupStatus({ status }: { status?: unknown }): boolean {
  const code = Number(status) || 0
  return code < 400 || code >= 500 || [408, 409, 425, 429].includes(code)
}
