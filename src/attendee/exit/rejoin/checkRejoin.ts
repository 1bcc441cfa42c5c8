import {
  lookupMeetingByName,
  type RoomLookupOptions,
  type RoomLookupResult,
} from '@/entry/links/room-lookup/lookupMeetingByName'
import { wait } from '@/lib/async/wait'
import { getAuthToken } from '@/lib/session/tokenStore'
import { admissionGrantHeaders } from '@/realtime/room/credentials/admissionGrants'
import {
  inviteNeedsIdentityProof,
  isRecordId,
  normalizeRecordId,
  parseInvitePath,
  type ExitRoomNames,
} from './invitePaths'

const LOOKUP_TIMEOUT_MS = 6_000
/** The waits between the three attempts. */
const RETRY_WAITS_MS = [800, 1_600]

/** Whether the invite leads to the session's room, and what that room is doing. */
export interface RejoinCheckState {
  identity: 'pending' | 'proven' | 'unproven'
  lifecycle: 'checking' | 'live' | 'locked' | 'ended' | 'previous-ended' | 'stalled'
}

export const CHECKING: RejoinCheckState = { identity: 'pending', lifecycle: 'checking' }
const NO_WAY_BACK: RejoinCheckState = { identity: 'unproven', lifecycle: 'checking' }

function lifecycleOf({
  meetingEnded,
  previousSessionEnded,
  isLocked,
}: RoomLookupResult): RejoinCheckState['lifecycle'] {
  if (meetingEnded) return 'ended'
  if (previousSessionEnded) return 'previous-ended'
  return isLocked ? 'locked' : 'live'
}

/** Looks the room up. An answer that takes too long counts as unknown. */
export const lookUpFormerRoom = (
  name: string,
  signal: AbortSignal,
  options?: RoomLookupOptions,
): Promise<RoomLookupResult> =>
  lookupMeetingByName(name, { ...options, signal, timeoutMs: LOOKUP_TIMEOUT_MS })

/** One attempt; null when the server could not say. */
async function askOnce(
  path: string,
  ids: ExitRoomNames,
  stop: AbortSignal,
): Promise<RejoinCheckState | null> {
  const { roomSelector, webinarSelector } = parseInvitePath(path)
  const target = roomSelector || ids.roomId
  const ownId = ids.roomDocumentId || ids.roomId || ids.meetingId
  const needsProof = inviteNeedsIdentityProof(path, ids)
  if (!target || (needsProof && !ownId)) return NO_WAY_BACK

  // The grant proves that somebody was inside: only then the room says that their meeting is over.
  // The sign-in may show that they are a host, who can open it again.
  const proof = { authToken: getAuthToken(), headers: admissionGrantHeaders(ids.roomId) }
  const [invited, own] = await Promise.all([
    lookUpFormerRoom(target, stop, { ...proof, webinarId: webinarSelector }),
    needsProof ? lookUpFormerRoom(ownId, stop) : null,
  ])
  const failed = [invited, own].find((lookup) => lookup && lookup.status !== 'found')
  if (failed) return failed.status === 'absent' ? NO_WAY_BACK : null

  const documentId = normalizeRecordId(invited.documentId)
  const namesOtherRecord = isRecordId(target) && !webinarSelector && documentId !== normalizeRecordId(target)
  const isSameRoom = own
    ? documentId === normalizeRecordId(own.documentId) && invited.documentKind === own.documentKind
    : !namesOtherRecord
  return { identity: documentId && isSameRoom ? 'proven' : 'unproven', lifecycle: lifecycleOf(invited) }
}

/** Asks the server whether the way back into a room may be offered. */
export async function checkRejoin(
  path: string,
  ids: ExitRoomNames,
  stop: AbortSignal,
): Promise<RejoinCheckState> {
  let state = await askOnce(path, ids, stop)
  for (const waitMs of RETRY_WAITS_MS) {
    if (!state && (await wait(waitMs, stop))) state = await askOnce(path, ids, stop)
  }
  return (
    state ?? { identity: inviteNeedsIdentityProof(path, ids) ? 'unproven' : 'proven', lifecycle: 'stalled' }
  )
}
