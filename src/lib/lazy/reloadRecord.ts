import { parseJson, recordOf, textOf } from '@protocol/fields'
import { readStorageItem, writeStorageItem } from '@/lib/platform/storage'

/** A page that was reloaded for this build so recently is not reloaded for it again. */
export const STALE_RELOAD_WINDOW_MS = 300_000

const RECORD_KEY = 'halvo:preloadReloaded'
const NAME_PREFIX = `${RECORD_KEY}:`

interface ReloadRecord {
  buildId: string
  attemptedAt: number
}

let lastRecord: ReloadRecord | null = null

const nameOf = (buildId: string): string => buildId || 'unknown-build'

function parseRecord(value: unknown): ReloadRecord | null {
  const { buildId, attemptedAt } = recordOf(value)
  if (typeof buildId !== 'string') return null
  return { buildId, attemptedAt: Number.isFinite(attemptedAt) ? Number(attemptedAt) : Date.now() }
}

/** Where session storage is blocked, the window's name carries the record over the reload. */
function readWindowName(): { originalName: string; record: ReloadRecord | null } | null {
  if (!window.name.startsWith(NAME_PREFIX)) return null
  try {
    const marker = recordOf(parseJson(decodeURIComponent(window.name.slice(NAME_PREFIX.length))))
    return { originalName: textOf(marker.originalName), record: parseRecord(marker.record) }
  } catch {
    return { originalName: '', record: null }
  }
}

/** Gives the window its own name back, and keeps the record that travelled in it. */
export function restoreWindowName(): void {
  const marker = readWindowName()
  if (!marker) return
  lastRecord = marker.record
  window.name = marker.originalName
}

export function recordReloadAttempt(buildId: string, now = Date.now()): void {
  lastRecord = { buildId: nameOf(buildId), attemptedAt: now }
  const text = JSON.stringify(lastRecord)
  const isTaken = writeStorageItem('sessionStorage', RECORD_KEY, text)
  if (isTaken && readStorageItem('sessionStorage', RECORD_KEY) === text) return
  const originalName = readWindowName()?.originalName ?? window.name
  window.name = NAME_PREFIX + encodeURIComponent(JSON.stringify({ originalName, record: lastRecord }))
}

/** Whether this tab was reloaded for the build within the last five minutes. */
export function hasRecentReloadFor(buildId: string, now = Date.now()): boolean {
  const records = [
    lastRecord,
    parseRecord(parseJson(readStorageItem('sessionStorage', RECORD_KEY))),
    readWindowName()?.record ?? null,
  ]
  return records.some(
    (record) => record?.buildId === nameOf(buildId) && now - record.attemptedAt < STALE_RELOAD_WINDOW_MS,
  )
}
