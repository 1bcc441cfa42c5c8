/*
 * Checks how refusal codes become screens, and that the exit page can read back what the door
 * wrote.
 */
import { expect, it } from 'vitest'
import {
  doorRefusalScreen,
  isRetryableLookupStatus,
  parseDoorRefusalReason,
  registerPageUrl,
  registrationRefusalScreen,
} from './refusalScreens'

const NOT_APPROVED = 'WEBINAR_REGISTRATION_NOT_APPROVED'

// Only a registration that is not approved looks at the status; without a known one it falls back
// to "link-invalid".
it.each([
  [NOT_APPROVED, 'rejected', 'not-approved'],
  [NOT_APPROVED, 'waitlisted', 'registration-waitlisted'],
  [NOT_APPROVED, undefined, 'link-invalid'],
  ['PARTICIPANT_BANNED', undefined, 'banned'],
  ['SOMETHING_NEW', undefined, 'not-let-in'],
])('the door says %s (%s): "%s", which the exit page understands', (code, status, screen) => {
  expect(doorRefusalScreen(code, status)).toBe(screen)
  expect(parseDoorRefusalReason(`door-${screen}`)).toBe(screen)
})

it('takes nothing else for a refusal at the door', () => {
  // "full" is a screen for refused registrations, never one of the door's, so "door-full" counts
  // as unknown.
  expect(['banned', 'door-full', 'door-', 'left'].map(parseDoorRefusalReason)).toEqual(['', '', '', ''])
})

it('knows the reasons of refused registrations', () => {
  expect(registrationRefusalScreen('capacity-reached')).toBe('full')
  // A plain object would find its inherited toString here; the Map doesn't.
  expect(registrationRefusalScreen('toString')).toBeNull()
})

it('registers for a webinar only', () => {
  expect([registerPageUrl('a b'), registerPageUrl('')]).toEqual(['/Register?webinar_id=a%20b', ''])
})

it('asks again when another answer is to be expected', () => {
  // An undefined status counts as 0, and anything below 400 may be asked again.
  const again = [0, 200, 408, 409, 425, 429, 500, 503, undefined]
  expect(again.every((status) => isRetryableLookupStatus({ status }))).toBe(true)
  expect([400, 401, 404, 410].some((status) => isRetryableLookupStatus({ status }))).toBe(false)
})
