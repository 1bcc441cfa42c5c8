import type { AnyRecord } from '@protocol/fields'
import { readWebinarSettings, writeWebinarSettings } from '@/public/model/webinar/settingCopies'
import { hasLeftSince } from '../../accounts/users/colleagues'
import { type User, USERS } from '../../accounts/users/users'
import { normalizeEmail } from '../../ground/http/fields'
import { mergeSpellings } from '../../ground/storage/spellings'
import type { Platform } from '../../platform'
import type { EventRecord } from '../eventRecords'
import { lifecycleOf } from './showSession'

export type Person = Pick<User, 'email' | 'name'>

/**
 * The changes to a session when its host no longer takes part in it. The owner replaces them, because
 * guests see that name in each mail and answer to that address.
 */
export function hostWithout(session: AnyRecord, { email, name }: Person, owner: Person) {
  const { host_name, host_email, emailFromName, emailReplyTo } = readWebinarSettings(session)
  return {
    ...(host_email.toLowerCase() === email && { host_email: owner.email }),
    ...(host_name === name && { host_name: owner.name }),
    ...(emailReplyTo.toLowerCase() === email && { emailReplyTo: owner.email }),
    ...(emailFromName === name && { emailFromName: owner.name }),
  }
}

/** Whether a session that is over gets dates to come. */
export const takesPlaceAgain = (platform: Platform, before: EventRecord, after: EventRecord): boolean =>
  lifecycleOf(platform, before) === 'ended' && lifecycleOf(platform, after) !== 'ended'

/**
 * A session that is over keeps the name of its host, also when they leave the team. If the changes have it take
 * place again, the owner replaces them.
 */
export function withoutFormerHost(platform: Platform, session: EventRecord, fields: AnyRecord): AnyRecord {
  const users = platform.records.of(USERS)
  const owner = users.get(session.ownerId ?? '')
  const { host_email, host_name } = readWebinarSettings(session)
  const email = normalizeEmail(host_email)
  if (!owner || !hasLeftSince(platform, owner.id, email, session.createdAt)) return fields
  const changed = { ...session, ...mergeSpellings(fields, session) }
  if (!takesPlaceAgain(platform, session, changed)) return fields
  const leaver = users.find({ email }) ?? { email, name: host_name }
  return writeWebinarSettings({ ...fields }, hostWithout(changed, leaver, owner), session)
}
