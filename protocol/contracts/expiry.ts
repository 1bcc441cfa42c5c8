import { isTime } from './formats'
import type { ContractExpiry } from './records'

/** Whether the value is null, for a link that never ends, or a short text that reads as a date. */
export const isValidContractExpiry = (value: unknown): value is ContractExpiry =>
  value === null || (isTime(value) && value.length <= 50)

/** Whether a link has ended. An unreadable expiry counts as ended. */
export function isContractExpired(expiresAt: unknown, now = Date.now()): boolean {
  if (!isValidContractExpiry(expiresAt)) return true
  return expiresAt !== null && Date.parse(expiresAt) <= now
}

/** Whether a link can still be used. */
export const isContractLinkOpen = (expiresAt: unknown, now = Date.now()): boolean =>
  !isContractExpired(expiresAt, now)
