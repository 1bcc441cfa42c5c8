import { idText, listOf, recordOf } from '@protocol/fields'
import {
  isUsableDestination,
  loadDestinations,
  type RtmpDestination,
} from '@/components/streaming/savedDestinations'
import { apiClient } from '@/lib/api/apiClient'
import { statusOf } from '@/lib/api/ApiError'
import { streamPlatformOf } from '@/lib/streamPlatforms'
import type { Studio } from '../../state/Studio'
import type { StreamStartRequest } from './streamDestination'

/** What goes live to a saved destination. */
export const savedStreamRequest = ({ id, provider, label }: RtmpDestination): StreamStartRequest => ({
  platform: provider,
  destinationId: id,
  name: label || streamPlatformOf(provider).name,
  streamUrl: '',
  streamKey: '',
  savedDestination: true,
})

/** The saved destinations that were chosen when an event was scheduled, as far as they can still be used. */
export async function loadPlannedStreams(studio: Studio, eventId: string): Promise<StreamStartRequest[]> {
  if (!eventId || !studio.entry.get().room.standing) return []
  // A co-host from outside the workspace reads no plan, and has none of its destinations.
  const session = recordOf(
    await apiClient.entities.ScheduledMeeting.get(eventId).catch((error: unknown) => {
      if (![403, 404].includes(statusOf(error))) throw error
    }),
  )
  const chosen = listOf(recordOf(session.streaming_settings).selected_destination_ids).map(idText)
  if (chosen.length === 0) return []
  const { destinations } = await loadDestinations()
  return destinations
    .filter((one) => isUsableDestination(one) && chosen.includes(one.id))
    .map(savedStreamRequest)
}
