import { useQuery, type UseQueryOptions } from '@tanstack/react-query'
import { apiClient } from '@/lib/api/apiClient'
import { logger } from '@/lib/logging/logger'
import { getScheduledSessionId, type SessionRecord } from './sessionRecord'
import { validateApiRecords } from './validateApiRecords'

/** Every screen that changes a scheduled session invalidates this key. */
export const SCHEDULED_SESSIONS_QUERY_KEY = ['scheduled-meetings']

/** The host's own sessions with their role in each, then the webinars that they only co-host or present. */
function mergeHostedWebinars(scheduled: readonly SessionRecord[], hosted: readonly SessionRecord[]) {
  const hostedById = new Map(hosted.map((webinar) => [getScheduledSessionId(webinar), webinar]))
  const withRole = (session: SessionRecord): SessionRecord => {
    const { viewerRole, viewerManagementRole } = hostedById.get(getScheduledSessionId(session)) ?? {}
    if (!viewerRole) return session
    return viewerManagementRole
      ? { ...session, viewerRole, viewerManagementRole }
      : { ...session, viewerRole }
  }
  const hostedOnly = (webinar: SessionRecord): SessionRecord => ({
    ...webinar,
    presenterOnly: webinar.callerIsOwner !== true,
    hostedOnly: true,
  })
  const seen = new Set<string>()
  return [...scheduled.map(withRole), ...hosted.map(hostedOnly)].filter((session) => {
    const id = getScheduledSessionId(session)
    return !id || (!seen.has(id) && seen.add(id))
  })
}

/**
 * If the hosted webinars can't be loaded, the host's own sessions are still shown. Somebody who has
 * none must not read that nothing is planned.
 */
async function loadHostScheduledSessions(): Promise<SessionRecord[]> {
  let failure: unknown = null
  const [scheduled, hosted] = await Promise.all([
    apiClient.entities.ScheduledMeeting.list('-scheduledStartTime'),
    apiClient.webinars.listHosted().catch((error: unknown) => {
      logger.warn('[host-scheduled-sessions] /rooms/webinars failed; legacy webinars may be hidden:', error)
      failure = error
      return []
    }),
  ])
  if (failure !== null && scheduled.length === 0) throw failure
  return mergeHostedWebinars(
    validateApiRecords(scheduled, { source: 'Scheduled sessions', strict: true }),
    validateApiRecords(hosted, { source: 'Hosted webinars', strict: true }),
  )
}

/** Everything that the host has scheduled, kept fresh. */
export const useHostScheduledSessions = (options: Partial<UseQueryOptions<SessionRecord[]>> = {}) =>
  useQuery({
    queryKey: SCHEDULED_SESSIONS_QUERY_KEY,
    queryFn: loadHostScheduledSessions,
    refetchOnMount: 'always',
    refetchOnWindowFocus: 'always',
    refetchInterval: 60_000,
    staleTime: 30_000,
    ...options,
  })
