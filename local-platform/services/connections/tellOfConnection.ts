import { sendSecurityNotice } from '../../accounts/users/securityNotices'
import { type User, USERS } from '../../accounts/users/users'
import type { Platform } from '../../platform'

/** An open session is enough to have a workspace's news sent elsewhere for good, so its owner hears of it. */
export function tellOfConnection(platform: Platform, ownerId: string, { name }: User, what: string): void {
  sendSecurityNotice(platform, platform.records.of(USERS).need(ownerId), {
    subject: 'Your workspace has a new connection',
    lines: [
      `${name} has ${what}. Whoever is behind it may learn what you plan and who registers. You can remove it under Integrations.`,
    ],
    question: 'Do you know of it?',
  })
}
