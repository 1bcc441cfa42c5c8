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

export interface PlannedStreams {
  requests: readonly StreamStartRequest[]
  /** Some of the chosen destinations have been deleted or switched off since. */
  areSomeGone: boolean
}

const NONE: PlannedStreams = { requests: [], areSomeGone: false }

/** The saved destinations that were chosen when an event was scheduled, as far as they can still be used. */
export async function loadPlannedStreams(studio: Studio, eventId: string): Promise<PlannedStreams> {
  if (!eventId || !studio.entry.get().room.standing) return NONE
  // A co-host from outside the workspace reads no plan, and has none of its destinations.
  const session = recordOf(
    await apiClient.entities.ScheduledMeeting.get(eventId).catch((error: unknown) => {
      if (![403, 404].includes(statusOf(error))) throw error
    }),
  )
  const chosen = listOf(recordOf(session.streaming_settings).selected_destination_ids).map(idText)
  if (chosen.length === 0) return NONE
  const { destinations } = await loadDestinations()
  const usable = destinations.filter((one) => isUsableDestination(one) && chosen.includes(one.id))
  return { requests: usable.map(savedStreamRequest), areSomeGone: usable.length < new Set(chosen).size }
}
