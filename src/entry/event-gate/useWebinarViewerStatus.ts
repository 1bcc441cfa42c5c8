/*
 * Asks the server how a webinar's room stands and repeats the question every 30 seconds while the
 * answer is live. Callers never see an error: refusals, timeouts and unfamiliar answers all become
 * the unknown status. That also ends the polling, since only a live answer keeps it going.
 */
import { useQuery } from '@tanstack/react-query'
import { requestJson } from '@/lib/api/requestJson'

const STATUSES = ['ended', 'live', 'waiting', 'unknown'] as const

export interface WebinarViewerStatus {
  /** Null while the first answer is awaited. */
  status: (typeof STATUSES)[number] | null
  webinarId: string
}

export interface ViewerStatusParams {
  apiBase: string
  roomId?: string | null
  webinarId?: string | null
  enabled?: boolean
}

const VIEWER_STATUS_TIMEOUT_MS = 5_000
const VIEWER_STATUS_LIVE_POLL_MS = 30_000

const UNKNOWN: WebinarViewerStatus = { status: 'unknown', webinarId: '' }
const AWAITED: WebinarViewerStatus = { status: null, webinarId: '' }

async function askForStatus(
  apiBase: string,
  roomId: string,
  webinarId: string,
  signal: AbortSignal,
): Promise<WebinarViewerStatus> {
  // An empty id stays an empty string here, so the address gets no query at all.
  const query = webinarId && `?webinarId=${encodeURIComponent(webinarId)}`
  const request = { base: apiBase, signal, timeoutMs: VIEWER_STATUS_TIMEOUT_MS, failsOn: 'status' } as const
  const answer = await requestJson(`/webinar-viewer/${encodeURIComponent(roomId)}/status${query}`, request)
  // Compares with the known statuses, so a new one from the server can't reach callers that don't
  // expect it.
  const status = STATUSES.find((known) => known === answer.status)
  if (!status) return UNKNOWN
  const id = answer.webinarId
  return { status, webinarId: typeof id === 'string' || typeof id === 'number' ? String(id) : '' }
}

/** Whether a webinar's room is live, waiting or over, for pages outside of it. */
export function useWebinarViewerStatus({
  apiBase,
  roomId,
  webinarId,
  enabled = true,
}: ViewerStatusParams): WebinarViewerStatus {
  const isActive = enabled && !!roomId
  const { data } = useQuery({
    queryKey: ['webinar-viewer-status', roomId || '', webinarId || ''],
    enabled: isActive,
    queryFn: ({ signal }) =>
      askForStatus(apiBase, roomId || '', webinarId || '', signal).catch(() => UNKNOWN),
    // Without a network, the last answer stays.
    networkMode: 'online',
    retry: false,
    refetchOnWindowFocus: true,
    refetchInterval: ({ state }) => state.data?.status === 'live' && VIEWER_STATUS_LIVE_POLL_MS,
  })
  // A hook that is switched off reports unknown even if the cache still holds an answer for this
  // room.
  return isActive ? (data ?? AWAITED) : UNKNOWN
}
