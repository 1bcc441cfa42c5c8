import { type AnyRecord, textOf } from '@protocol/fields'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { Studio } from '../../../state/Studio'
import { studioPart } from '../../../state/studioPart'
import { askAsManager, roomKeyOf } from '../../roomRequests'

const STOP_GRANT_TIMEOUT_MS = 10_000

/** Grants by recording id. Used when the tab's storage is blocked. */
const grantsOf = studioPart(() => new Map<string, string>())

const storageKeyOf = (studio: Studio) => `recording-stop-grant:${roomKeyOf(studio)}`

/** Keeps the grant that an answer carries, also over a reload of this tab. */
export function rememberStopGrant(studio: Studio, answer: AnyRecord): void {
  const [sid, grant] = [textOf(answer.sid), textOf(answer.stopGrant)]
  if (!sid || !grant) return
  grantsOf(studio).set(sid, grant)
  writeStorageItem(
    'sessionStorage',
    storageKeyOf(studio),
    JSON.stringify({ roomKey: roomKeyOf(studio), sid, grant }),
  )
}

/** The grant that stops this recording; empty when the page holds none. */
export function stopGrantFor(studio: Studio, sid: string | null): string {
  if (sid === null) return ''
  const stored = readStoredRecord('sessionStorage', storageKeyOf(studio))
  return grantsOf(studio).get(sid) ?? (stored.sid === sid ? textOf(stored.grant) : '')
}

/** Fetches the grant of a recording that somebody else has started. A stop also works without. */
export async function fetchStopGrant(studio: Studio, sid: string, signal: AbortSignal): Promise<void> {
  if (stopGrantFor(studio, sid)) return
  const path = `/recording/stop-grant/${encodeURIComponent(roomKeyOf(studio))}`
  const answer = await askAsManager(studio, path, { signal, timeoutMs: STOP_GRANT_TIMEOUT_MS }).catch(
    () => null,
  )
  if (answer?.sid === sid) rememberStopGrant(studio, answer)
}
