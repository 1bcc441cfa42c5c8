import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { type User, USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'

/**
 * The owner is told, because somebody else may have used an open session to send the workspace's
 * data elsewhere.
 */
export function tellOfConnection(platform: Platform, ownerId: string, { name }: User, what: string): void {
  sendSecurityNotice(platform, platform.records.of(USERS).need(ownerId), {
    subject: 'Your workspace has a new connection',
    lines: [
      `${name} has ${what}. Whoever is behind it may learn what you plan and who registers. You can remove it under Integrations.`,
    ],
    question: 'Do you know of it?',
  })
}
