import { textOf } from '@protocol/fields'
import { text } from '@/lib/language/text'
import { TEAM_MEMBERS, USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'
import { notify } from '../../workspace/notifications/notificationsFamily'
import type { EventRecord } from '../eventRecords'
import { titleOf } from '../eventSettings'
import type { StoredRegistration } from '../registrations/registration'
import type { Delivery } from './deliver'

/** What became of one person's reminder; null for somebody without an address. */
export type ReminderOutcome = [registration: StoredRegistration, delivery: Delivery | null]

/**
 * Tells the host behind their bell how many reminders of an event went out, and who got none. A colleague
 * who planned the event reads the counts, too. The names stay with the workspace.
 */
export function reportReminders(
  platform: Platform,
  session: EventRecord,
  outcomes: readonly ReminderOutcome[],
) {
  const ownerId = session.ownerId ?? ''
  const counts = { sent: 0, captured: 0, retrying: 0, failed: 0 }
  for (const [, delivery] of outcomes) if (delivery) counts[delivery] += 1
  const isAbout = Object.values(counts).some((count) => count > 0)
  if (!isAbout || !platform.records.of(USERS).get(ownerId)) return
  const notice = {
    type: 'event_reminder',
    title: text('Event reminders'),
    actionUrl: `/Dashboard?tab=schedule&manage=${session.id}`,
  }
  const metadata = {
    reminderTitle: titleOf(session),
    accepted: counts.sent,
    captured: counts.captured,
    pending: counts.retrying,
    failed: counts.failed,
  }
  const reminderFailures = outcomes
    .filter(([, delivery]) => delivery === 'failed')
    .map(([{ firstName, lastName, email }]) => ({
      name: [firstName, lastName].filter(Boolean).join(' '),
      email,
      reason: text('The email could not be delivered.'),
    }))
  notify(platform, ownerId, { ...notice, metadata: { ...metadata, reminderFailures } })
  const planner = platform.records
    .of(TEAM_MEMBERS)
    .find({ ownerId, userId: textOf(session.createdBy), status: 'active', role: 'admin' })
  if (planner?.userId) notify(platform, planner.userId, { ...notice, metadata })
}
