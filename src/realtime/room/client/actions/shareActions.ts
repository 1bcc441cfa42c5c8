/*
 * Starts, stops and pauses a screen share by asking the room, and writes to the local stage only
 * what an answer supports. Starting takes two calls of the same method: one without a
 * reservationId, then one with it. Stopping either releases a reservation patiently or sends a
 * single stop. The stage scope is fixed before the wait, so a late answer still lands on the stage
 * it was asked for.
 */
import { idText } from '@protocol/fields'
import type { RoomPayload, ShareAnswer } from '@protocol/room/events'
import { sendWithAnswer } from '../../delivery/sendWithAnswer'
import { isSameIdText } from '../../records/fields'
import { NO_SCREEN_SHARE, normalizeScreenShareState } from '../../records/stage/screenShare'
import type { RoomCore } from '../RoomCore'
import { currentScope, setStage, stageIn } from '../state/stages'
import { requestRoomAnswer } from './requests'
import type { RequestOutcome, ShareRequest, ShareStopRequest, SurfaceActions } from './RoomActions'

const STOP_WAIT_MS = 2_500
const PATIENCE_MS = 30_000

type Answer = Partial<ShareAnswer>

/** A share is reserved first, and confirmed once its picture is published. */
async function startShare(room: RoomCore, { isCurrent, ...request }: ShareRequest): Promise<Answer> {
  if (!room.inputs.meetingId || !room.isLive()) return { allowed: false, reason: 'not_connected' }
  const stageScope = request.stageScope ?? currentScope(room)
  const screenShareAgoraUid = idText(request.screenShareAgoraUid) || null
  // The reservationId alone tells the second call from the first. Only the second carries the
  // share's uid as text or null, and may ask to recover after a lost answer.
  const isConfirmation = !!request.reservationId
  const answer: Answer = await requestRoomAnswer(
    room,
    'meeting-state:screen-share-start',
    { ...request, stageScope, ...(isConfirmation ? { screenShareAgoraUid } : {}) } as Omit<
      RoomPayload<'meeting-state:screen-share-start'>,
      'meetingId'
    >,
    {
      timeoutMs: PATIENCE_MS,
      ...(request.sessionId ? { sessionId: request.sessionId } : {}),
      ...(isCurrent ? { isCurrent } : {}),
      ...(isConfirmation ? { afterLostAnswer: 'meeting-state:screen-share-recover' } : {}),
    },
  )
  // A mere reservation has no picture yet, so its answer leaves the stage as it is.
  if (answer.allowed && isConfirmation) showAnswer(room, answer, stageScope)
  return { ...answer, allowed: answer.allowed === true }
}

function showAnswer(room: RoomCore, answer: Answer, stageScope: string): void {
  // Undefined means that the answer does not speak of the share. A null is passed on and
  // normalized like any other value.
  if (answer.screenShare === undefined) return
  const screenShare = normalizeScreenShareState(answer.screenShare)
  // The scope named by the room wins over the one that was asked for.
  setStage(room, answer._stageScope ?? stageScope, { screenShare })
}

async function stopShare(room: RoomCore, request: ShareStopRequest = {}): Promise<Answer> {
  const { socket, inputs, store } = room
  const { meetingId, participantId } = inputs
  if (!meetingId || !room.isLive()) return { success: false, reason: 'socket_not_connected' }
  const stageScope = request.stageScope ?? currentScope(room)
  // Without a presenter the stop is for this page's own share; naming one stops the share of
  // somebody else.
  const presenterId = request.presenterId ?? participantId
  const stop = {
    meetingId,
    stageScope,
    presenterId,
    presenterAgoraUid: idText(request.presenterAgoraUid) || null,
    screenShareAgoraUid: idText(request.screenShareAgoraUid) || null,
    expectedStartedAt: request.expectedStartedAt ?? null,
  }
  const { reservationId, sessionId, strictAck } = request
  // A reservation left behind is worth up to 30 seconds of repeats, whereas the plain stop below
  // is tried once for 2.5 seconds.
  if (reservationId) {
    const release = { ...stop, reservationId }
    const patience = { timeoutMs: PATIENCE_MS, ...(sessionId ? { sessionId } : {}) }
    const answer = await requestRoomAnswer(room, 'meeting-state:screen-share-release', release, patience)
    showAnswer(room, answer, stageScope)
    return answer
  }

  const answer = await sendWithAnswer(socket, 'meeting-state:screen-share-stop', stop, STOP_WAIT_MS)
  // Without an answer the share may still be running, so the screen keeps showing what the room
  // last said.
  if (!answer) return { success: false, reason: socket.connected ? 'timeout' : 'socket_error' }
  // An answer such as { _stageScope: 'main' } names neither a result nor a share. It counts as
  // done by default, but as 'empty_response' under strictAck.
  const saysNothing = answer.success === undefined && answer.screenShare === undefined
  const isEmpty = Object.keys(answer).length === 0
  if (isEmpty || (saysNothing && strictAck)) return { success: false, reason: 'empty_response' }
  if (answer.screenShare !== undefined) showAnswer(room, answer, stageScope)
  else if (answer.success !== false) {
    // The room agreed but did not say what is shown now. The confirmed share is cleared only if it
    // is still this presenter's, so that a share begun by another person meanwhile stays.
    const { screenShare } = stageIn(store.getConfirmed().stages, stageScope)
    if (isSameIdText(screenShare.presenterId, presenterId))
      setStage(room, stageScope, { screenShare: NO_SCREEN_SHARE })
  }
  // Silence about success means done here, while startShare needs an explicit true.
  return { ...answer, success: answer.success !== false }
}

export function createShareActions(
  room: RoomCore,
): Pick<SurfaceActions, 'emitScreenShareStart' | 'emitScreenShareStop' | 'emitScreenSharePause'> {
  return {
    emitScreenShareStart: (request) => startShare(room, request),
    emitScreenShareStop: (request) => stopShare(room, request),
    async emitScreenSharePause(isPaused): Promise<RequestOutcome> {
      if (!room.inputs.meetingId || !room.isLive()) return { success: false, reason: 'not_connected' }
      const pause = { isPaused, stageScope: currentScope(room) }
      // The 5000 ms leave room for two tries: 2500 ms for the first, a pause of 250 ms, and 2250
      // ms for the second.
      const answer = await requestRoomAnswer(room, 'meeting-state:screen-share-pause', pause, {
        timeoutMs: STOP_WAIT_MS * 2,
      })
      return { ...answer, success: answer.success === true }
    },
  }
}
