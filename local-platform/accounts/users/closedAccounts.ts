import { text } from '@/lib/language/text'
import { forbidden, Refusal } from '../../ground/refusal'
import type { Stored } from '../../ground/storage/records'
import type { Platform } from '../../platform'
import { deletionOf } from '../deletion/deletionRecord'
import type { User } from './users'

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
  { id, staffBlock, isSuspendedByClient }: Stored<User>,
): void {
  const deletion = deletionOf(platform, id)
  if (deletion) {
    const code = 'ACCOUNT_DELETION_IN_PROGRESS'
    throw new Refusal(409, 'This account is being deleted.', { code, ...deletion })
  }
  if (isSuspendedByClient) throw forbidden('Your account is suspended. Please contact your administrator.')
  if (!staffBlock) return
  const [message, code] = REFUSALS[staffBlock]
  throw new Refusal(403, message, { code })
}
