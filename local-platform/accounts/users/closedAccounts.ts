import { text } from '@/lib/language/text'
import { Refusal } from '../../ground/refusal'
import type { User } from './users'

const REFUSALS = {
  disabled: [text('This account has been disabled. Please contact support.'), 'ACCOUNT_DISABLED'],
  paused: [text('This account is paused. Please contact support to resume it.'), 'ACCOUNT_PAUSED'],
} as const

/** Whether staff, or the client that looks after it, have closed an account. */
export const isClosed = ({ staffBlock, isSuspendedByClient }: User): boolean =>
  Boolean(staffBlock || isSuspendedByClient)

/** Keeps somebody out whose account has been closed, whatever they have proved. */
export function refuseClosedAccount({ staffBlock }: User): void {
  if (!staffBlock) return
  const [message, code] = REFUSALS[staffBlock]
  throw new Refusal(403, message, { code })
}
