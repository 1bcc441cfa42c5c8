import { listOf } from '@protocol/fields'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { Studio } from '../../state/Studio'
import { roomKeyOf } from '../roomRequests'
import { isOwnStream, type LiveStreamDestination } from './streamDestination'

type Destinations = readonly LiveStreamDestination[]

const storageKeyOf = (studio: Studio) => `halvo-running-streams:${roomKeyOf(studio)}`

/**
 * Keeps the list over a reload of this tab. A typed destination prevents that: its stream key is
 * never stored, and without it the removal of another one, which starts the rest anew, would end it.
 */
export function keepRunningStreams(studio: Studio, streams: Destinations): void {
  const hasTyped = streams.some((one) => !isOwnStream(one) && !one.destinationId)
  const kept = { sessionId: studio.room.get().liveSessionId, streams: hasTyped ? [] : streams }
  writeStorageItem('sessionStorage', storageKeyOf(studio), JSON.stringify(kept))
}

/** What this tab had started in the running session before it was reloaded. */
export function readRunningStreams(studio: Studio): Destinations {
  const { sessionId, streams } = readStoredRecord('sessionStorage', storageKeyOf(studio))
  const isOfSession = !!sessionId && sessionId === studio.room.get().liveSessionId
  return isOfSession ? (listOf(streams) as LiveStreamDestination[]) : []
}
