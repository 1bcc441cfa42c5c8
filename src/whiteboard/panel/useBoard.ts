import { use, useEffect, useEffectEvent, useState } from 'react'
import { wait } from '@/lib/async/wait'
import { text } from '@/lib/language/translate'
import type { Live } from '@/lib/live/Live'
import { useLive } from '@/lib/live/useLive'
import type { MeetingStateValue } from '@/realtime/room/client/MeetingStateValue'
import { MeetingStateContext } from '@/realtime/room/MeetingStateContext'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { type BoardState, WhiteboardSession } from '../WhiteboardSession'

const NOT_STARTED: BoardState = {
  at: 'failed',
  message: text('The host has not started a shared whiteboard yet.'),
}

const TELL_AGAIN_MS = 3_000
const MAX_TELLS = 20

/**
 * Tells the room that this page has opened a board, until the room knows. A message sent while the
 * room's connection is broken is lost, and the others would never see the board.
 */
async function tellRoom(
  room: Live<MeetingStateValue>,
  roomUUID: string,
  isStillOpen: () => boolean,
): Promise<void> {
  const { stageScope, participantName } = room.get()
  const openedAt = new Date().toISOString()
  const board = { roomUUID, isOpen: true, openedBy: participantName || 'Host', openedAt }
  const news = new AbortController()
  const stop = room.subscribe(() => {
    const { whiteboardSession, stageScope: scope } = room.get()
    const isHeard = whiteboardSession.isOpen && whiteboardSession.roomUUID === roomUUID
    if (isHeard || scope !== stageScope) news.abort()
  })
  for (let tells = 0; tells < MAX_TELLS && isStillOpen(); tells += 1) {
    room.get().emitWhiteboardSessionUpdate(board, stageScope)
    if (!(await wait(TELL_AGAIN_MS, news.signal))) break
  }
  stop()
}

/** Keeps this page at the board of its stage, with the rights that it has now. A host's page tells the room. */
export function useBoard({ isHost, canDraw }: { isHost: boolean; canDraw: boolean }) {
  const room = use(MeetingStateContext)
  const { meetingId, stageScope, roomUUID, isOpen } = useMeetingState((now) => ({
    meetingId: now.meetingId ?? '',
    stageScope: now.stageScope,
    roomUUID: now.whiteboardSession.roomUUID,
    isOpen: now.whiteboardSession.isOpen,
  }))
  const [session] = useState(() => new WhiteboardSession())
  const state = useLive(session.state)
  const hasBoard = isHost || roomUUID !== null

  async function reconnect() {
    if (!hasBoard) return
    const board = await session.startWhiteboard({
      meetingId,
      stageScope,
      canDraw,
      existingRoomUUID: roomUUID,
    })
    if (!board || !isHost || (isOpen && board.roomUUID === roomUUID)) return
    void tellRoom(room, board.roomUUID, () => {
      const now = session.state.get()
      return now.at === 'open' && now.board === board
    })
  }

  const join = useEffectEvent(reconnect)
  // `roomUUID` is missing on purpose: it changes when the host announces this same board.
  useEffect(() => {
    void join()
    return () => session.stopWhiteboard()
  }, [session, meetingId, stageScope, canDraw, hasBoard])

  return {
    session,
    state: hasBoard ? state : NOT_STARTED,
    boardId: roomUUID,
    reconnect: () => void reconnect(),
  }
}
