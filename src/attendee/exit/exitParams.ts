import { trimmedTextOf } from '@protocol/fields'
import { getStoredUser } from '@/lib/session/tokenStore'
import { firstParam } from '../identity/viewerAddress'

/** Why somebody is on the exit page, and where they came from. Anybody may have written the address that says so. */
export interface ExitParams {
  roomId: string
  roomDocumentId: string
  meetingId: string
  sessionId: string
  runStartMs: number | null
  participantName: string
  reason: string
  /** The path in the application through which they had joined. */
  inviteUrl: string
  webinarId: string
  /** Refusals speak of a webinar unless the address says that it is a meeting. */
  isWebinar: boolean
  /** What the session was, for those who took part in it. */
  kind: ExitKind
}

export type ExitKind = 'meeting' | 'webinar' | 'liveStream'

const KINDS: ReadonlyMap<string, ExitKind> = new Map([
  ['webinar', 'webinar'],
  ['live-stream', 'liveStream'],
])

/** Whether a number can name a run of a room: the time at which it began. */
export const isRunId = (value: unknown): value is number => Number.isSafeInteger(value) && Number(value) > 0

/** What the signed-in user is called; empty without one. */
export function storedUserName(): string {
  const user = getStoredUser()
  return [user?.name, user?.full_name, user?.email].map(trimmedTextOf).find(Boolean) ?? ''
}

/** Reads the exit page's address. */
export function readExitParams(search: string): ExitParams {
  const query = new URLSearchParams(search)
  const first = (...names: string[]) => firstParam(query, ...names)
  const run = Number(first('run'))
  return {
    roomId: first('room', 'roomId', 'meetingId'),
    roomDocumentId: first('roomDocument'),
    meetingId: first('meeting', 'meetingId'),
    sessionId: first('sessionId'),
    runStartMs: isRunId(run) ? run : null,
    participantName: storedUserName() || first('name') || 'Guest',
    reason: first('reason'),
    inviteUrl: first('inviteUrl'),
    webinarId: first('webinar', 'webinarId', 'webinar_id'),
    isWebinar: first('session') !== 'meeting',
    kind: KINDS.get(first('session')) ?? 'meeting',
  }
}
