import { useQuery } from '@tanstack/react-query'
import { type AnyRecord, firstText } from '@protocol/fields'
import { useHostScheduledSessions } from '@/dashboard/sessions/useHostScheduledSessions'
import { validateApiRecords } from '@/dashboard/sessions/validateApiRecords'
import { apiClient } from '@/lib/api/apiClient'
import { apiRequest } from '@/lib/api/apiRequest'

const HIDDEN_RECORDING_TYPES = ['chat', 'transcript_only']
const BUSY_REFETCH_MS = 30_000
const CALM_REFETCH_MS = 300_000

/** Somebody else's records, for the staff's account view. */
export interface HomeViewData {
  sessions: readonly AnyRecord[]
  recordings: readonly AnyRecord[]
}

async function fetchDashboardRecordings(): Promise<AnyRecord[]> {
  const answer = await apiRequest<AnyRecord>('GET', '/recording/user/list')
  if (answer.success === false)
    throw new Error(firstText(answer, 'message', 'error') || 'Failed to load recordings')
  return validateApiRecords(answer.recordings, { source: 'Dashboard recordings', strict: true }).filter(
    (one) => !HIDDEN_RECORDING_TYPES.includes(firstText(one, 'recordingType', 'recording_type')),
  )
}

async function fetchLeads(): Promise<AnyRecord[]> {
  const leads = await apiClient.entities.LeadSubmission.list('-createdAt', 8)
  return validateApiRecords(leads, { source: 'Dashboard lead submissions', strict: true })
}

const isProcessing = (recording: AnyRecord) =>
  firstText(recording, 'status', 'recordingStatus', 'recording_status') === 'processing'

/** The newest leads, or why there are none to show. The account view holds none. */
export type HomeLeads = readonly AnyRecord[] | 'loading' | 'failed' | 'left out'

function readLeads(enabled: boolean, { data, isError }: { data?: AnyRecord[]; isError: boolean }): HomeLeads {
  if (!enabled) return 'left out'
  return data ?? (isError ? 'failed' : 'loading')
}

/** The lists that the home page loads itself, unless they are handed to it. A list is undefined until it is known. */
export function useHomeRecords(viewData?: HomeViewData) {
  const enabled = !viewData
  const sessions = useHostScheduledSessions({ enabled, refetchInterval: BUSY_REFETCH_MS })
  const recordings = useQuery({
    enabled,
    queryKey: ['dashboard-recordings'],
    queryFn: fetchDashboardRecordings,
    staleTime: CALM_REFETCH_MS,
    // Who comes back from a short meeting must find its recording counted.
    refetchOnMount: 'always',
    refetchOnWindowFocus: true,
    refetchInterval: ({ state }) => (state.data?.some(isProcessing) ? BUSY_REFETCH_MS : CALM_REFETCH_MS),
  })
  const leads = useQuery({ enabled, queryKey: ['dashboard-leads'], queryFn: fetchLeads })
  return {
    sessions: viewData?.sessions ?? sessions.data,
    recordings: viewData?.recordings ?? recordings.data,
    leads: readLeads(enabled, leads),
    /** Present when the sessions could not be loaded. */
    retrySessions: enabled && sessions.isError ? () => void sessions.refetch() : undefined,
  }
}
