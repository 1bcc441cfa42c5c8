import { textOf } from '@protocol/fields'
import { removeStorageItem, writeStorageItem, readStoredRecord } from '@/lib/platform/storage'
import { WARM_HANDOFF_CLAIM_KEY_PREFIX, WARM_HANDOFF_ROOM_KEY_PREFIX } from '../entryKeys'

/** A specialist's claim on a doctor's request. The secret is never shown or logged. */
export interface WarmHandoffClaim {
  handoffId: string
  claimSecret: string
  roomId: string
  claimantName: string
}

type ClaimSource = Partial<Record<keyof WarmHandoffClaim, unknown>>

function toClaim(source: ClaimSource): WarmHandoffClaim | null {
  const claim = {
    handoffId: textOf(source.handoffId),
    claimSecret: textOf(source.claimSecret),
    roomId: textOf(source.roomId),
    claimantName: textOf(source.claimantName),
  }
  return claim.handoffId && claim.claimSecret && claim.roomId ? claim : null
}

const readClaim = (key: string) =>
  toClaim(readStoredRecord('localStorage', key)) ?? toClaim(readStoredRecord('sessionStorage', key))

function removeClaim(key: string) {
  removeStorageItem('localStorage', key)
  removeStorageItem('sessionStorage', key)
}

/** Where the browser refuses its storage, the claim lasts as long as the page. */
function keepClaim(key: string, record: string) {
  removeClaim(key)
  if (!writeStorageItem('localStorage', key, record)) writeStorageItem('sessionStorage', key, record)
}

export function storeWarmHandoffClaim(handoffId: string, source: ClaimSource): void {
  const claim = toClaim(source)
  if (!handoffId || !claim) return
  const record = JSON.stringify(claim)
  keepClaim(WARM_HANDOFF_CLAIM_KEY_PREFIX + handoffId, record)
  keepClaim(WARM_HANDOFF_ROOM_KEY_PREFIX + claim.roomId, record)
}

export function readWarmHandoffClaim(handoffId: string): WarmHandoffClaim | null {
  return readClaim(WARM_HANDOFF_CLAIM_KEY_PREFIX + handoffId)
}

function readWarmHandoffClaimForRoom(roomId: string): WarmHandoffClaim | null {
  return readClaim(WARM_HANDOFF_ROOM_KEY_PREFIX + roomId)
}

/** Forgets a claim once its request is over. A newer claim on the same room stays. */
export function forgetWarmHandoffClaim(handoffId: string): void {
  const roomId = readWarmHandoffClaim(handoffId)?.roomId ?? ''
  removeClaim(WARM_HANDOFF_CLAIM_KEY_PREFIX + handoffId)
  if (readWarmHandoffClaimForRoom(roomId)?.handoffId !== handoffId) return
  removeClaim(WARM_HANDOFF_ROOM_KEY_PREFIX + roomId)
}

/** The same for the claim that leads into a room. */
export function forgetWarmHandoffClaimForRoom(roomId: string): void {
  const claim = readWarmHandoffClaimForRoom(roomId)
  if (claim) forgetWarmHandoffClaim(claim.handoffId)
}

/** What lets the specialist into the room, for socket joins and request bodies. */
export function getWarmHandoffCredentials(
  roomId: string,
): Pick<WarmHandoffClaim, 'handoffId' | 'claimSecret'> | null {
  const claim = readWarmHandoffClaimForRoom(roomId)
  return claim && { handoffId: claim.handoffId, claimSecret: claim.claimSecret }
}

/** The same as a request header. */
export function warmHandoffHeaders(roomId: string): Record<string, string> {
  const credentials = getWarmHandoffCredentials(roomId)
  return credentials ? { 'X-Halvo-Warm-Handoff': `${credentials.handoffId}.${credentials.claimSecret}` } : {}
}
