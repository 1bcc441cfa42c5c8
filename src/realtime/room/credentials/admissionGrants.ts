import type { MediaUid } from '@protocol/mediaUids'
import { listStorageKeys, readStorageItem, removeStorageItem, writeStorageItem } from '@/lib/platform/storage'
import { getTelehealthVisitRoom } from './clinic/telehealthVisitRoom'
import { LIVE_GRANT_KEY_PREFIX, RETIRED_GRANT_KEY_PREFIX } from './entryKeys'

/**
 * Admission grants: opaque texts that prove that this tab was let into a channel. Session storage keeps them over a
 * reload; without it they live as long as the page.
 */

interface HeldGrant {
  readonly uid: string
  readonly grant: string
}

type MaybeUid = MediaUid | null | undefined

const live = new Map<string, HeldGrant>()
const retired = new Map<string, HeldGrant>()

const read = (key: string): string | null => readStorageItem('sessionStorage', key) || null

/** The grant of a channel that outlived a reload, whatever its uid. */
function readStoredGrant(channel: string): HeldGrant | null {
  const prefix = `${LIVE_GRANT_KEY_PREFIX}${channel}:`
  for (const key of listStorageKeys('sessionStorage', prefix)) {
    const grant = read(key)
    if (grant) return { uid: key.slice(prefix.length), grant }
  }
  return null
}

function findLiveGrant(channel: string): HeldGrant | null {
  return channel ? (live.get(channel) ?? readStoredGrant(channel)) : null
}

/** Forgets all grants of the channel, retired ones too. */
export function clearRoomAdmissionGrants(channel: string): void {
  live.delete(channel)
  retired.delete(channel)
  for (const prefix of [LIVE_GRANT_KEY_PREFIX, RETIRED_GRANT_KEY_PREFIX]) {
    for (const key of listStorageKeys('sessionStorage', `${prefix}${channel}:`)) {
      removeStorageItem('sessionStorage', key)
    }
  }
}

/** Keeps a new grant in place of all earlier ones of the channel. */
export function rememberAdmissionGrant(
  channel: string,
  uid: MaybeUid,
  grant: string | null | undefined,
): void {
  const uidText = String(uid ?? '')
  if (!channel || !uidText || !grant) return
  clearRoomAdmissionGrants(channel)
  live.set(channel, { uid: uidText, grant })
  writeStorageItem('sessionStorage', `${LIVE_GRANT_KEY_PREFIX}${channel}:${uidText}`, grant)
}

/** The grant of exactly this channel and media uid. */
export function getAdmissionGrantFor(channel: string, uid: MaybeUid): string | null {
  const held = live.get(channel)
  const uidText = String(uid ?? '')
  return held?.uid === uidText ? held.grant : read(`${LIVE_GRANT_KEY_PREFIX}${channel}:${uidText}`)
}

/** The grant that this tab holds for the channel, whatever its media uid. */
export function getLiveAdmissionGrant(channel: string): string | null {
  return findLiveGrant(channel)?.grant ?? null
}

/** For requests about the room by people who need no account. */
export function admissionGrantHeaders(channel: string): Record<string, string> {
  const grant = getLiveAdmissionGrant(channel)
  return grant ? { 'X-Halvo-Admission': grant } : {}
}

/** A grant of a meeting that ended; `fromStorage` also finds one from before a reload. */
export function getRetiredAdmissionGrant(channel: string, uid: MaybeUid, fromStorage = false): string | null {
  const held = retired.get(channel)
  const uidText = String(uid ?? '')
  if (held?.uid === uidText) return held.grant
  return fromStorage ? read(`${RETIRED_GRANT_KEY_PREFIX}${channel}:${uidText}`) : null
}

/** Puts the channel's grant aside for the room's next meeting; false when there is none. */
export function retireAdmissionGrant(channel: string): boolean {
  const held = findLiveGrant(channel)
  if (!held) return false
  clearRoomAdmissionGrants(channel)
  retired.set(channel, held)
  writeStorageItem('sessionStorage', `${RETIRED_GRANT_KEY_PREFIX}${channel}:${held.uid}`, held.grant)
  return true
}

const GRANTS_PER_REQUEST = 4

/** The tab's grants for requests that belong to no single channel; empty when it holds none. */
export function listLiveAdmissionGrants(): string {
  const held = [...live.values()].map(({ grant }) => grant)
  const stored = listStorageKeys('sessionStorage', LIVE_GRANT_KEY_PREFIX).map(read)
  const grants = new Set([...held, ...stored].filter(Boolean))
  return [...grants].slice(0, GRANTS_PER_REQUEST).join(',')
}

/** The admission of the clinic visit behind another room of the same visit. */
export function visitAdmissionGrant(channel: string): string | null {
  const visitRoom = getTelehealthVisitRoom()
  return visitRoom && visitRoom !== channel ? getLiveAdmissionGrant(visitRoom) : null
}
