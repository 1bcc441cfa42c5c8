import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, idText, listOf, recordOf, textOf } from '@protocol/fields'
import { streamingDestinationsApi } from '@/lib/api/resources/streamingDestinationsApi'
import { logger } from '@/lib/logging/logger'
import { getAuthToken } from '@/lib/session/tokenStore'

/** Where a workspace's stream keys are managed. */
export const MANAGE_DESTINATIONS_PATH = '/Dashboard?tab=integrations'

/** A saved place to stream to. Its key never comes back from the server. */
export interface RtmpDestination {
  id: string
  provider: string
  label: string
  rtmpUrl: string
  enabled: boolean
  hasStreamKey: boolean
  /** A colleague's: the user can stream to it, but not change it. */
  isReadOnly?: boolean
}

const readDestination = (saved: AnyRecord): RtmpDestination => ({
  id: idText(saved.id),
  provider: textOf(saved.provider),
  label: textOf(saved.label),
  rtmpUrl: textOf(saved.rtmpUrl),
  enabled: saved.enabled !== false,
  hasStreamKey: saved.hasStreamKey === true,
  isReadOnly: saved.isReadOnly === true,
})

/** Whether one can go live to it. */
export const isUsableDestination = ({ enabled, hasStreamKey }: RtmpDestination): boolean =>
  enabled && hasStreamKey

/** The workspace's destinations, and a notice from the server about all of them. */
export async function loadDestinations() {
  try {
    const { destinations, notice } = await streamingDestinationsApi.list()
    return { destinations: listOf(destinations).map(recordOf).map(readDestination), notice: textOf(notice) }
  } catch (error) {
    logger.error('[Streaming] Failed to load saved destinations:', error)
    throw error
  }
}

/** As `loadDestinations`, for a screen. It reads again whenever the destinations are shown. */
export const useRtmpDestinations = (isShown = true) =>
  useQuery({
    queryKey: ['streaming-destinations', 'with-notice'],
    queryFn: loadDestinations,
    enabled: isShown && !!getAuthToken(),
    staleTime: 0,
    refetchOnWindowFocus: true,
    retry: false,
  })
