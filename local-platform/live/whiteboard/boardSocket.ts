import type { Namespace, Socket } from 'socket.io'
import { recordOf } from '@protocol/fields'
import {
  type BoardNotices,
  type BoardRequests,
  readBoardChange,
  readMark,
  readPostmark,
  WHITEBOARD_NAMESPACE,
} from '@protocol/whiteboard'
import { RateLimit } from '../../ground/http/rateLimit'
import { watchForFlood } from '../../ground/sockets/watchForFlood'
import type { LivePlatform } from '../live'
import { lastMomentThere } from '../people/stays'
import { boardRoleOf, type BoardTicket, boardViewOf, isPresent, readTicket, seesPast } from './boardAccess'
import { BOARDS, type ShownBoard, changeBoard, marksOf, noteTaken, wasTaken } from './boards'

interface BoardClient {
  ticket?: BoardTicket
  /** Which of the marks the page has. */
  shown?: string
  /** Shows the board, once the person is in the room. */
  enter?: () => void
}

/**
 * Each join is answered with the whole board, which may be large. Pages stay far below this limit.
 */
const MAX_JOINS = { allowed: 10, windowMs: 10_000 }

/** Points that one page tells the others of in ten seconds, while it draws them: several times what the fastest pen makes. */
const MAX_DRAWN = 40_000
/** Each piece of a line counts like this many points more, because everybody's page draws it. */
const PIECE_COUNTS = 5

type BoardSocket = Socket<BoardRequests, BoardNotices, object, BoardClient>

const hostsAt = (boardId: string) => `${boardId} hosts`

/** Stands for what somebody sees of a board. When it changes, they have to get the board again. */
function shownTo(live: LivePlatform, ticket: BoardTicket, { since, past, isWithGuests }: ShownBoard): string {
  const isForHost = seesPast(live, ticket)
  return JSON.stringify([since, isForHost, isForHost && !isWithGuests ? [] : past])
}

function answerBoardSocket(live: LivePlatform, socket: BoardSocket, joins: RateLimit) {
  const { records } = live.platform
  /** Rights can end while a page stays: the token and the room must both allow it. */
  const writersTicket = () => {
    const { ticket } = socket.data
    return ticket?.role === 'writer' && isPresent(live, ticket) && boardRoleOf(live, ticket) === 'writer'
      ? ticket
      : null
  }

  socket.on('board:join', (asked, answer) => {
    if (typeof answer !== 'function') return
    const { uuid, roomToken } = recordOf(asked)
    const ticket = readTicket(live, roomToken)
    if (socket.data.ticket || !ticket || ticket.boardId !== uuid) return answer({ ok: false })
    if ('grant' in ticket.proof) {
      const { participantId } = ticket.proof.grant
      // Closing only the connection makes the page come back by itself.
      if (!joins.allow(participantId)) return socket.conn.close()
    }
    if (!boardRoleOf(live, ticket))
      return answer({ ok: false, isGone: records.of(BOARDS).get(ticket.boardId) === null })
    const enter = () => {
      const { boardId } = ticket
      const [view, isForHost] = [boardViewOf(live, ticket.roomId), seesPast(live, ticket)]
      void socket.join(isForHost ? [boardId, hostsAt(boardId)] : boardId)
      socket.data.shown = shownTo(live, ticket, view)
      answer({ ok: true, marks: marksOf(records, boardId, view, isForHost) })
    }
    socket.data.ticket = ticket
    if (isPresent(live, ticket)) enter()
    else socket.data.enter = enter
  })

  socket.on('board:change', (sent, answer) => {
    if (typeof answer !== 'function') return
    const { ticket } = socket.data
    const [change, postmark] = [readBoardChange(sent), readPostmark(sent)]
    const role = ticket && boardRoleOf(live, ticket)
    if (!ticket || ticket.role !== 'writer' || role !== 'writer' || !change) {
      endDrawing()
      return answer({ ok: false, reason: 'not_allowed' })
    }
    // Their person is on the way back into the room. The page comes again with its change, and
    // waits until they are in.
    if (!isPresent(live, ticket)) return socket.conn.close()

    const { boardId, roomId, proof } = ticket
    const participantId = 'grant' in proof ? proof.grant.participantId : ''
    const origin = postmark && { boardId, participantId, page: postmark.page, order: postmark.order }
    const drawnAt = whenDrawn(live, roomId, participantId, postmark?.agoMs)
    const view = boardViewOf(live, roomId, drawnAt)
    // When a patient's visit is over, what was drawn in it is gone. So a late drawing from it is
    // dropped.
    const isOver = 'put' in change && drawnAt < view.since
    if (isOver || (origin && wasTaken(records, origin))) return answer({ ok: true, isOld: true })
    const changed = changeBoard(records, boardId, change, view)
    if (!changed) {
      endDrawing()
      return answer({ ok: false, reason: 'board_full' })
    }
    if (origin) noteTaken(records, origin)
    const { isForHosts } = changed
    socket.to(isForHosts ? hostsAt(boardId) : boardId).emit('board:changed', changed.change, socket.id)
    answer({ ok: true })
    // The sender's page must know that this mark is for hosts alone: it belongs to a guest who has
    // left.
    if (isForHosts) socket.emit('board:changed', changed.change, socket.id)
  })

  const drawsTooMuch = watchForFlood(MAX_DRAWN)
  socket.on('board:drawing', (sent) => {
    const [ticket, line] = [writersTicket(), readMark(sent)]
    if (ticket && line && line.kind !== 'text' && !drawsTooMuch(line.points.length + PIECE_COUNTS))
      socket.to(ticket.boardId).emit('board:drawing', line, socket.id)
  })

  function endDrawing() {
    const { ticket } = socket.data
    if (ticket?.role === 'writer') socket.to(ticket.boardId).emit('board:drawing', null, socket.id)
  }
  socket.on('disconnect', endDrawing)
}

/**
 * When a page has made a change, as far as its person was in the room. What they draw while their
 * connection is broken belongs to the talk that they were in, and nothing counts as drawn before
 * they came.
 */
function whenDrawn(live: LivePlatform, roomId: string, participantId: string, agoMs = 0): number {
  const now = live.platform.clock.now()
  const room = live.rooms.byId(roomId)
  return (room && lastMomentThere(room, participantId, now - agoMs)) ?? now
}

/** Lets people at the board who have come into the room, and takes it from those who have left. */
function review(live: LivePlatform, socket: BoardSocket, view: ShownBoard) {
  const { ticket, enter } = socket.data
  if (!ticket || !boardRoleOf(live, ticket)) socket.disconnect()
  else if (!isPresent(live, ticket)) {
    // Closing only the connection makes the page come back by itself, and wait until its person is
    // there.
    if (!enter) socket.conn.close()
  } else if (enter) {
    socket.data.enter = undefined
    enter()
  } else if ('recorderPass' in ticket.proof && !view.isWithGuests) {
    // A recording goes on with what its guest has seen.
  } else if (socket.data.shown !== shownTo(live, ticket, view)) {
    // The next guest or patient is here: the page comes back to what there is for them.
    socket.conn.close()
  }
}

/** Carries what is drawn between the pages at a board, for as long as their people are in the room. */
export function openBoardSockets(live: LivePlatform) {
  const { sockets, events, clock } = live.platform
  const boards: Namespace<BoardRequests, BoardNotices, object, BoardClient> = sockets.of(WHITEBOARD_NAMESPACE)
  const joins = new RateLimit(clock.now, MAX_JOINS)
  boards.on('connection', (socket) => answerBoardSocket(live, socket, joins))

  live.rooms.followChanges(({ id }) => {
    const sockets = [...boards.sockets.values()].filter(({ data }) => data.ticket?.roomId === id)
    if (sockets.length === 0) return
    const view = boardViewOf(live, id)
    for (const socket of sockets) review(live, socket, view)
  })
  events.on('platform.reset', () => {
    boards.disconnectSockets()
    joins.clear()
  })
}
