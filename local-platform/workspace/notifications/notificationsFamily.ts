import type { AnyRecord } from '@protocol/fields'
import type { Family, Platform } from '../../platform'
import { entityKind } from '../entities/entityRules'

interface Notification {
  /** Chooses the icon: "event_reminder", "milestone_reached", … */
  type: string
  title: string
  message?: string
  /** A path of the application, or a web address. */
  actionUrl?: string
  /** The counts of a report on event reminders. */
  metadata?: AnyRecord
  read?: boolean
}

/** Puts a notification behind a user's bell. The entity routes let that user alone read, mark and delete it. */
export function notify(
  { records }: Pick<Platform, 'records'>,
  userId: string,
  notification: Notification,
): void {
  records.of(entityKind('notification')).create({ read: false, ...notification, userId, ownerId: userId })
}

const reminderFailures = ['Ines Duarte', 'Tom Weber', 'Priya Nair', 'Omar Haddad'].map((name, index) => ({
  name,
  email: `${name.toLowerCase().replace(' ', '.')}@example.com`,
  reason: index === 0 ? 'The address does not exist.' : 'The mailbox is full.',
  recipientRejected: index === 0,
}))

/** Oldest first. */
const SEEDED: readonly Notification[] = [
  { type: 'weekly_summary', title: 'Your week in Studio', message: '9 sessions with 74 people.', read: true },
  {
    type: 'event_reminder',
    title: 'Event reminders',
    actionUrl: '/Dashboard?tab=schedule',
    metadata: {
      reminderTitle: 'Studio basics',
      accepted: 38,
      failed: reminderFailures.length,
      reminderFailures,
    },
  },
  {
    type: 'milestone_reached',
    title: 'A thousand guests',
    message: 'Team Standup has welcomed its 1,000th participant.',
    actionUrl: '/Dashboard?tab=rooms',
  },
]

export const notificationsFamily: Family = {
  seed(platform, { hostId, isForChecks }) {
    for (const notification of isForChecks ? SEEDED : []) notify(platform, hostId, notification)
  },
}
