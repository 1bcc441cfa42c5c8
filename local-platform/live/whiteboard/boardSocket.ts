import { recordOf } from '@protocol/fields'
import {
  type BoardNotices,
  type BoardRequests,
  readBoardChange,
  readMark,
  WHITEBOARD_NAMESPACE,
} from '@protocol/whiteboard'
import type { Namespace, Socket } from 'socket.io'
import type { Live } from '../live'
import { boardRoleOf, boardStartOf, type BoardTicket, isPresent, readTicket } from './boardAccess'
import { changeBoard, marksOf } from './boards'

interface Visit {
  ticket?: BoardTicket
  /** From when on the page has what was drawn. */
  since?: number
  /** Shows the board, once the person is in the room. */
  enter?: () => void
}

type BoardSocket = Socket<BoardRequests, BoardNotices, object, Visit>

function answerBoardSocket(live: Live, socket: BoardSocket) {
  const { records } = live.platform
  /** Rights can end while a page stays: the token and the room must both allow it. */
  const writableBoardId = () => {
    const { ticket } = socket.data
    return ticket?.role === 'writer' && isPresent(live, ticket) && boardRoleOf(live, ticket) === 'writer'
      ? ticket.boardId
      : null
  }

  socket.on('board:join', (asked, answer) => {
    if (typeof answer !== 'function') return
    const { uuid, roomToken } = recordOf(asked)
    const ticket = readTicket(live, roomToken)
    if (socket.data.ticket || !ticket || ticket.boardId !== uuid || !boardRoleOf(live, ticket))
      return answer({ ok: false })
    const enter = () => {
      void socket.join(ticket.boardId)
      const since = (socket.data.since = boardStartOf(live, ticket))
      answer({ ok: true, marks: marksOf(records, ticket.boardId, since) })
    }
    socket.data.ticket = ticket
    if (isPresent(live, ticket)) enter()
    else socket.data.enter = enter
  })

  socket.on('board:change', (sent, answer) => {
    if (typeof answer !== 'function') return
    const [boardId, change] = [writableBoardId(), readBoardChange(sent)]
    if (boardId && change && changeBoard(records, boardId, change, socket.data.since)) {
      socket.to(boardId).emit('board:changed', change, socket.id)
      return answer({ ok: true })
    }
    endDrawing()
    answer({ ok: false, reason: boardId && change ? 'board_full' : 'not_allowed' })
  })

  socket.on('board:drawing', (sent) => {
    const [boardId, line] = [writableBoardId(), readMark(sent)]
    if (boardId && line && line.kind !== 'text') socket.to(boardId).emit('board:drawing', line, socket.id)
  })

  function endDrawing() {
    const { ticket } = socket.data
    if (ticket?.role === 'writer') socket.to(ticket.boardId).emit('board:drawing', null, socket.id)
  }
  socket.on('disconnect', endDrawing)
}

/** Lets somebody at the board who has come into the room, and takes it from those who are there no more. */
function review(live: Live, socket: BoardSocket) {
  const { ticket, enter } = socket.data
  if (!ticket || !boardRoleOf(live, ticket)) socket.disconnect()
  else if (!isPresent(live, ticket)) {
    // Not a farewell: the page comes back by itself, and waits until its person has.
    if (!enter) socket.conn.close()
  } else if (enter) {
    socket.data.enter = undefined
    enter()
  } else if (socket.data.since !== boardStartOf(live, ticket)) {
    // The next patient is here: the page comes back to an empty board.
    socket.conn.close()
  }
}

/** Carries what is drawn between the pages at a board, for as long as their people are in the room. */
export function openBoardSockets(live: Live) {
  const { sockets, events } = live.platform
  const boards: Namespace<BoardRequests, BoardNotices, object, Visit> = sockets.of(WHITEBOARD_NAMESPACE)
  boards.on('connection', (socket) => answerBoardSocket(live, socket))

  live.rooms.followChanges(({ id }) => {
    for (const socket of boards.sockets.values()) if (socket.data.ticket?.roomId === id) review(live, socket)
  })
  events.on('platform.reset', () => boards.disconnectSockets())
}
