import { createPageUrl } from '@/lib/links/pageUrl'
import { canonicalRoomPath, type RoomLocation } from './canonicalRoomPath'
import { isRejoinableExitReason, toExitReason } from './exitReasons'

type Param = string | number | null | undefined

/** The exit page's address, without parameters that are empty. */
export function exitPageUrl(params: Readonly<Record<string, Param>>): string {
  const filled = Object.entries(params).filter(([, value]) => value)
  const query = new URLSearchParams(filled.map(([name, value]) => [name, String(value)]))
  return `${createPageUrl('ExitPage')}?${query}`
}

interface ExitFacts extends RoomLocation {
  reason?: string
  meetingId?: string | null
  roomDocumentId?: string | null
  sessionId?: string | null
  /** When the run of the session began that the person was in. */
  runStartMs?: number | null
  /** Whether the exit page speaks of a meeting or of a webinar; refusals speak of a webinar when this is not known. */
  isMeeting?: boolean
  /** The exit page then speaks of a live stream. */
  isLiveStream?: boolean
}

function sessionKindOf({ isMeeting, isLiveStream }: ExitFacts) {
  if (isLiveStream) return 'live-stream'
  if (isMeeting === undefined) return null
  return isMeeting ? 'meeting' : 'webinar'
}

/** Where a live page goes when somebody's part in the session is over. */
export function buildExitPageUrl({ reason = 'left', ...facts }: ExitFacts): string {
  const { roomKey, meetingId, roomDocumentId, sessionId, runStartMs } = facts
  // A session's id begins with its room; one of another room would show a stranger's summary.
  const isOfThisRoom = !!roomKey && !!sessionId?.startsWith(`${roomKey}-`)
  const hasRunStart = Number.isSafeInteger(runStartMs) && Number(runStartMs) > 0
  return exitPageUrl({
    reason: toExitReason(reason),
    room: roomKey,
    sessionId: isOfThisRoom ? sessionId : null,
    run: isOfThisRoom && hasRunStart ? runStartMs : null,
    meeting: meetingId,
    roomDocument: roomDocumentId,
    inviteUrl: isRejoinableExitReason(reason) ? canonicalRoomPath(facts) : null,
    session: sessionKindOf(facts),
  })
}
