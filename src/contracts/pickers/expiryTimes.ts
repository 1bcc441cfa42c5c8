import { isContractLinkOpen } from '@protocol/contracts/expiry'
import type { ContractExpiry, ContractTemplate } from '@protocol/contracts/records'
import { DAY_MS } from '@protocol/durations'
import { utcDayOf } from '@protocol/utcDays'
import { serverNow } from '@/lib/time/serverNow'
import { getBrowserTimeZone, normalizeTimeZone } from '@/lib/time/timeZones'
import { isoToZonedLocal, toWallTime, zonedLocalToIso } from '@/lib/time/wallClock'

/** The zone named, or the browser's. */
export const displayZone = (timeZone: string | undefined) => normalizeTimeZone(timeZone, getBrowserTimeZone())

/** The moment that a date-time input names in a zone; empty for a time that the zone's clocks never show. */
export function readExpiryInput(input: string, zone: string): string {
  const moment = zonedLocalToIso(input, zone)
  return moment && isoToZonedLocal(moment, zone) === input ? moment : ''
}

/** The last minute of the day that lies some days ahead in a zone. */
export function endOfDayIn(days: number, zone: string, now = serverNow()): string {
  const day = utcDayOf(toWallTime(now, zone) + days * DAY_MS)
  return zonedLocalToIso(`${day}T23:59`, zone) ?? ''
}

/** When a new copy's links end: null for never, `otherwise` if the template's date has passed. */
export function expiryOfNewCopy(
  { expiresAt, expiresInDays }: Pick<ContractTemplate, 'expiresAt' | 'expiresInDays'>,
  otherwise: ContractExpiry,
  timeZone?: string,
): ContractExpiry {
  if (expiresInDays) return endOfDayIn(expiresInDays, displayZone(timeZone))
  return isContractLinkOpen(expiresAt) ? expiresAt : otherwise
}
