/*
 * Pins down where links lead and how reminder reports read in words. The reports pass through
 * readNotification first, so the cases also cover counts that are absent from the record.
 */
import { expect, test } from 'vitest'
import { translate } from '@/lib/language/translate'
import { formatReminderNotificationText, readNotification, targetOf } from './notification'

// Browsers take two slashes, or a slash and a backslash, as the start of another host. Both must
// therefore come out as an address and not as a path of the application.
test.each([
  ['/Dashboard?tab=rooms', { path: '/Dashboard?tab=rooms' }],
  ['//elsewhere.example/a', { address: 'http://elsewhere.example/a' }],
  ['/\\elsewhere.example/a', { address: 'http://elsewhere.example/a' }],
  ['javascript:alert(1)', null],
  ['', null],
])('the link "%s" leads to %j', (link, target) => expect(targetOf(link)).toEqual(target))

test.each([
  [{ accepted: 1, failed: 1 }, 'Tour — 1 reminder sent. 1 could not be sent.'],
  [{ captured: 2 }, 'Tour — 2 reminders saved for staging tests.'],
  [
    { reminderCancelled: true, failed: 1, pending: 3 },
    'Tour — 0 reminders sent. 1 reminder was not delivered. This reminder is no longer needed.',
  ],
  [
    { reminderFailures: [{ recipientRejected: true }] },
    expect.stringContaining('In Registrants, remove the bad address'),
  ],
])('the report %j in words', (counts, words) => {
  const notification = readNotification({ metadata: { reminderTitle: 'Tour', ...counts } })
  expect(formatReminderNotificationText(notification, translate)).toEqual(words)
})
