import { letter } from '../../ground/letters'
import type { Stored } from '../../ground/storage/records'
import { homeOf } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { mayMailAccount } from '../invites/mailLimits'
import type { User } from './users'

/** Mails the owner of an account what has changed in how it is entered, so that nobody else can change it unnoticed. */
export function sendSecurityNotice(
  platform: Platform,
  { id, email }: Stored<User>,
  {
    subject,
    lines,
    question = 'Was it you?',
  }: { subject: string; lines: readonly string[]; question?: string },
) {
  if (!mayMailAccount(platform, id)) return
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
