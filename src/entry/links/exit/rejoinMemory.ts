import { parseUrl } from '@/lib/links/parseUrl'
import { removeStorageItem, STORAGE_KEYS, writeStorageItem, readStoredRecord } from '@/lib/platform/storage'
import { canonicalRoomPath, type RoomLocation } from './canonicalRoomPath'

/**
 * Keeps in this tab, for a while, the name and the credentials that a person joined with. The way
 * back must lead to the same seat, and the exit page's address must not contain credentials.
 */

const REJOIN_MEMORY_MS = 15 * 60_000

/** The token of an invite link, and what registered people carry. */
const REJOIN_CREDENTIAL_PARAMS = ['r', 'email', 'registrationToken'] as const

type RejoinCredentials = Partial<Record<(typeof REJOIN_CREDENTIAL_PARAMS)[number], string>>

interface RejoinRecord extends RejoinCredentials {
  name?: string
  expiresAt?: number
}

export interface JoinLocation extends RoomLocation {
  /** The query that the person came with. The page has removed the credentials from its address. */
  credentialSearch?: string
  name?: string | null
}

/** Call this when the person leaves: the record expires 15 minutes after this call. */
export function rememberMeetingJoin(location: JoinLocation): void {
  const search = new URLSearchParams(location.search)
  const credentials = new URLSearchParams(location.credentialSearch ?? location.search)
  const name = (location.name || search.get('name') || '').trim()
  const record: RejoinRecord = {
    ...Object.fromEntries(
      REJOIN_CREDENTIAL_PARAMS.map((param) => [param, credentials.get(param)]).filter(([, value]) => value),
    ),
    ...(name && { name }),
    expiresAt: Date.now() + REJOIN_MEMORY_MS,
  }
  writeStorageItem(
    'sessionStorage',
    STORAGE_KEYS.rejoinPrefix + canonicalRoomPath(location),
    JSON.stringify(record),
  )
}

/** The record for a canonical room path; empty when there is none or it has expired. */
function readRejoinRecord(canonicalPath: string): RejoinRecord {
  const key = STORAGE_KEYS.rejoinPrefix + canonicalPath
  const record = readStoredRecord('sessionStorage', key) as RejoinRecord
  if (Number(record.expiresAt) > Date.now()) return record
  removeStorageItem('sessionStorage', key)
  return {}
}

/** The name under which somebody was in this room just now; empty when unknown. */
export function getRejoinName(location: RoomLocation): string {
  const { name } = readRejoinRecord(canonicalRoomPath(location))
  return typeof name === 'string' ? name : ''
}

/** Adds the kept credentials to a room's path. */
export function restoreRejoinCredentials(path: string): string {
  const url = path ? parseUrl(path, 'https://page.invalid') : null
  if (!url) return path
  const canonicalPath = canonicalRoomPath(url)
  const restored = new URL(canonicalPath, url)
  const record = readRejoinRecord(canonicalPath)
  for (const param of REJOIN_CREDENTIAL_PARAMS) {
    const value: unknown = record[param]
    if (typeof value === 'string' && value) restored.searchParams.set(param, value)
  }
  return restored.pathname + restored.search
}
