import { letter } from '../../ground/letters'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { mayTellOf } from '../invites/mailLimits'
import { hasProvedAddress } from './provedAddress'
import { type User, USERS } from './users'

/**
 * Tells the owner of an account by mail when its sign-in has changed, so that nobody else can
 * change it unnoticed.
 */
export function sendSecurityNotice(
  platform: Platform,
  { id }: Stored<User>,
  {
    subject,
    lines,
    question = 'Was it you?',
  }: { subject: string; lines: readonly string[]; question?: string },
) {
  const user = platform.records.of(USERS).need(id)
  const { email } = user
  // People can sign up with a stranger's address, and must not fill that mailbox. Notices have
  // their own limit: otherwise a thief could use it up with other mails first.
  if (!hasProvedAddress(user) && !mayTellOf(platform, `notice ${email}`)) return
  const { name, origin } = homeOf(platform, email)
  platform.outbox.send(
    letter({
      to: email,
      fromName: name,
      subject,
      lines: [...lines, `${question} Then there is nothing to do. If not, set a new password at once.`],
      links: [{ label: 'Set a new password', address: `${origin}/ForgotPassword` }],
      smallPrint: 'A new password signs out every device.',
    }),
  )
}
