import { statusOf } from '@/lib/api/ApiError'
import { requestJson } from '@/lib/api/requestJson'
import { wait } from '@/lib/async/wait'
import { getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'

const FEEDBACK_TIMEOUT_MS = 5_000
const NEXT_PASS_MS = 10_000
const FINAL_STATUSES = new Set([400, 401, 403, 404])

interface StopFeedbackEntry {
  eventId: string
  commandId: string
  meetingId: string
  sid: string | null
}

/** It outlives the Studio page: a host who leaves after an open stop still wants it stopped. */
const queue: StopFeedbackEntry[] = []

/** Returns whether the server has taken the report, or will never take it. */
const send = (entry: StopFeedbackEntry): Promise<boolean> =>
  requestJson('/recording/stop-feedback', {
    method: 'POST',
    body: { ...entry, admissionGrant: getLiveAdmissionGrant(entry.meetingId) },
    failsOn: 'status',
    keepalive: true,
    timeoutMs: FEEDBACK_TIMEOUT_MS,
  }).then(
    () => true,
    (error: unknown) => FINAL_STATUSES.has(statusOf(error)),
  )

async function flushStopFeedback(): Promise<void> {
  for (let entry = queue[0]; entry; entry = queue[0]) {
    if (await send(entry)) queue.shift()
    else await wait(NEXT_PASS_MS)
  }
}

/** Reports a stop that could not be confirmed, until the server has taken the report. */
export function queueStopFeedback(report: Omit<StopFeedbackEntry, 'eventId'>): void {
  if (queue.some(({ commandId }) => commandId === report.commandId)) return
  if (queue.push({ ...report, eventId: crypto.randomUUID() }) === 1) void flushStopFeedback()
}
