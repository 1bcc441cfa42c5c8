import { isEmailAddress } from '@protocol/emailAddress'
import { textOf } from '@protocol/fields'
import { type ContractSignature, readContract, signatureNotice } from '@/elements/records/contract'
import { delayMail, mayTellOf } from '../../accounts/invites/mailLimits'
import { hasLeftSince } from '../../accounts/users/colleagues'
import { senderName } from '../../accounts/users/senderName'
import { USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { letter } from '../../ground/letters'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import type { ElementRecord } from '../../workspace/elements/libraryRecords'

/**
 * Mails the notice of a new signature. The signer's page may close at once, and a guest's knows no
 * addresses. Returns whether somebody gets it.
 */
export function mailSignature(
  platform: Platform,
  { ownerId, name, data }: Stored<ElementRecord>,
  { party, user_email }: ContractSignature,
): boolean {
  const { records, outbox } = platform
  const contract = readContract({ ...data, name })
  const owner = records.of(USERS).need(ownerId ?? '')
  const named = textOf(contract.host_email)
  const isNamed = named !== '' && !hasLeftSince(platform, owner.id, named.toLowerCase(), '')
  const signingHost = party === 'host' ? user_email : undefined
  const host = signingHost ?? (isNamed ? named : owner.email)
  const addresses = { host, participant: contract.participant_email }
  const { receivers, subject, body } = signatureNotice(contract, party, addresses)
  const mail = { fromName: senderName(owner), subject, lines: [body] }
  // Limited, because the contract can name any address, and be signed again and again.
  const mayMail = (to: string) =>
    to === owner.email
      ? mayTellOf(platform, `${contract.name} ${to}`)
      : delayMail(platform, owner.id, normalizeEmail(to)) === 0
  const mailed = receivers.filter(isEmailAddress).filter(mayMail)
  for (const to of mailed) outbox.send(letter({ ...mail, to }))
  return mailed.length > 0
}
