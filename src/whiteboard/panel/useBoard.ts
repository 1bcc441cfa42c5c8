import { useEffect, useEffectEvent, useState } from 'react'
import { text } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { type BoardState, WhiteboardSession } from '../WhiteboardSession'

const NOT_STARTED: BoardState = {
  at: 'failed',
  message: text('The host has not started a shared whiteboard yet.'),
}

/** Keeps this page at the board of its stage, with the rights that it has now. A host's page tells the room. */
export function useBoard({ isHost, canDraw }: { isHost: boolean; canDraw: boolean }) {
  const { meetingId, stageScope, roomUUID, isOpen, participantName, announce } = useMeetingState((room) => ({
    meetingId: room.meetingId ?? '',
    stageScope: room.stageScope,
    roomUUID: room.whiteboardSession.roomUUID,
    isOpen: room.whiteboardSession.isOpen,
    participantName: room.participantName,
    announce: room.emitWhiteboardSessionUpdate,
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
    const openedAt = new Date().toISOString()
    announce(
      { roomUUID: board.roomUUID, isOpen: true, openedBy: participantName || 'Host', openedAt },
      stageScope,
    )
  }

  const join = useEffectEvent(reconnect)
  // A stage has one board, so the host's own announcement of it is no reason to join again.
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
