import { text } from '@/lib/language/text'
import { naming, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import { findAgency } from '../../partners/agency/agencies'
import type { Platform } from '../../platform'
import { deletionOf } from '../deletion/deletionRecord'
import { type User, USERS } from './users'

const REFUSALS = {
  disabled: [text('This account has been disabled. Please contact support.'), 'ACCOUNT_DISABLED'],
  paused: [text('This account is paused. Please contact support to resume it.'), 'ACCOUNT_PAUSED'],
} as const

/** Whether staff, or the client that looks after it, have closed an account. */
export const isClosed = ({ staffBlock, isSuspendedByClient }: User): boolean =>
  Boolean(staffBlock || isSuspendedByClient)

/** Keeps somebody out whose account has been closed or is being deleted, whatever they have proved. */
export function refuseClosedAccount(
  platform: Pick<Platform, 'records'>,
  { id, staffBlock, isSuspendedByClient, clientId = '' }: Stored<User>,
): void {
  const deletion = deletionOf(platform, id)
  if (deletion) {
    const code = 'ACCOUNT_DELETION_IN_PROGRESS'
    throw new Refusal(409, 'This account is being deleted.', { code, ...deletion })
  }
  if (isSuspendedByClient) throw suspendedBy(platform, clientId)
  if (staffBlock) throw closedByStaff(staffBlock)
}

function closedByStaff(block: keyof typeof REFUSALS) {
  const [message, code] = REFUSALS[block]
  return new Refusal(403, message, { code })
}

/** Names the client that manages the account. Only the client and support can open it again. */
function suspendedBy(platform: Pick<Platform, 'records'>, clientId: string) {
  const client = platform.records.of(USERS).get(clientId)
  // If the client's own account is closed, nobody there answers, so the person is sent to support.
  if (!client || client.staffBlock) return closedByStaff('paused')
  const agency = findAgency(platform, clientId)
  const vars = { name: agency?.name ?? client.name, email: agency?.supportEmail || client.email }
  return new Refusal(403, ...naming(text('Your account is suspended. Please write to {name}: {email}'), vars))
}
