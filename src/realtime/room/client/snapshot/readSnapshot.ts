import { queryOf } from '@/lib/api/answers'
import { requestJson } from '@/lib/api/requestJson'
import { admissionGrantHeaders } from '../../credentials/admissionGrants'
import { listSeenRemovals } from '../connection/seenRemovals'
import type { RoomCore } from '../RoomCore'

const TIMEOUT_MS = 20_000

/** Asks the API for the room as this person may see it. Grant, account or the recorder's token prove who asks. */
export function readSnapshot({ inputs }: RoomCore, signal: AbortSignal): Promise<unknown> {
  const { meetingId, participantId, agoraUid, recorderReadyToken } = inputs
  const query = queryOf({
    participantId: participantId || undefined,
    agoraUid: String(agoraUid || '') || undefined,
    seenRemovals: listSeenRemovals(meetingId).join(',') || undefined,
  })
  return requestJson(`/agora/meeting-state/${encodeURIComponent(meetingId)}${query}`, {
    signal,
    headers: recorderReadyToken
      ? { 'X-Halvo-Admission': recorderReadyToken }
      : admissionGrantHeaders(meetingId),
    timeoutMs: TIMEOUT_MS,
  })
}
