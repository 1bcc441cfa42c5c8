import { listOf, recordOf, textOf } from '@protocol/fields'
import { readStoredRecord, writeStorageItem } from '@/lib/platform/storage'
import type { StreamStartRequest } from './streamDestination'

/** Each event has its own: the next one in the room goes to other channels. */
const keyOf = (roomKey: string, webinarId: string) =>
  `halvo-prelaunch-streams:${[roomKey, webinarId].filter(Boolean).join(':')}`

/** Keeps the saved destinations that Go Live is to start. Typed ones are left out: no stream key is ever stored. */
export function persistPrelaunchStreams(
  roomKey: string,
  webinarId: string,
  requests: readonly StreamStartRequest[],
): void {
  const streams = requests
    .filter(({ destinationId }) => destinationId)
    .map(({ platform, destinationId, name }) => ({ platform, destinationId, name }))
  writeStorageItem('sessionStorage', keyOf(roomKey, webinarId), JSON.stringify({ streams }))
}

/** The destinations that the host picked for this room and has not gone live to yet. */
export const readPrelaunchStreams = (roomKey: string, webinarId: string): StreamStartRequest[] =>
  listOf(readStoredRecord('sessionStorage', keyOf(roomKey, webinarId)).streams)
    .map(recordOf)
    .map(({ platform, destinationId, name }) => ({
      platform: textOf(platform),
      destinationId: textOf(destinationId),
      name: textOf(name),
      streamUrl: '',
      streamKey: '',
      savedDestination: true,
    }))
