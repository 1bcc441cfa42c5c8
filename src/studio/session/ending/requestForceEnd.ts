import { requestJson } from '@/lib/api/requestJson'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import type { Studio } from '../../state/Studio'

const FORCE_END_TIMEOUT_MS = 20_000

interface ForceEnd {
  sessionId?: string
  /** Names the run of a webinar that is meant, so that a newer one is never ended by mistake. */
  launchedAt?: number | null
  webinarEnd?: true
}

/** Asks the API to end the session, which works also when the room's socket does not answer. */
export function requestForceEnd(studio: Studio, what: ForceEnd, fallbackText: string) {
  const { room, webinarId } = studio.entry.get()
  return requestJson<{ alreadyEnded?: boolean | string; completionPending?: boolean }>(
    `/agora/force-end-meeting/${encodeURIComponent(room.key)}`,
    {
      method: 'POST',
      body: {
        ...what,
        ...(webinarId && { webinarId, scheduledMeetingId: webinarId }),
        admissionGrant: getLiveAdmissionGrant(room.key) ?? undefined,
      },
      timeoutMs: FORCE_END_TIMEOUT_MS,
      fallbackText,
    },
  )
}
