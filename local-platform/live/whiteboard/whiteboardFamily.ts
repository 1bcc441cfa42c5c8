/*
 * Gives out tickets for whiteboards over HTTP; with them, pages join through the board sockets
 * that are opened here too. Both routes first find out who is asking, then let `boardRoleOf`
 * decide what they may do, and seal that role into the ticket. When a room ends, its boards are
 * removed.
 */
import type { FastifyRequest } from 'fastify'
import { textOf } from '@protocol/fields'
import { bodyOf } from '../../ground/http/fields'
import { forbidden, notFound } from '../../ground/refusal'
import type { Family } from '../../platform'
import { grantIn, needGrant } from '../doors/tokenRoutes'
import { liveOf } from '../live'
import { roomOfRecorderPass } from '../people/joinAsRecorder'
import { standingOf } from '../rooms/roomRecords'
import { boardRoleOf, type BoardVisitor, sealBoardTicket } from './boardAccess'
import { BOARDS, removeBoardsOf } from './boards'
import { openBoardSockets } from './boardSocket'

const appIdentifier = 'local-whiteboard'

/** The shared whiteboards of live rooms. */
export const whiteboardFamily: Family = {
  routes(api, platform) {
    const live = liveOf(platform)
    const boards = platform.records.of(BOARDS)
    openBoardSockets(live)
    platform.events.on('room.ended', ({ data }) => removeBoardsOf(platform.records, textOf(data.roomId)))

    // The recorder's pass and a guest's grant come in the same place, so the pass is tried first.
    // The stage is left out because each route learns it differently.
    function needVisitor(request: FastifyRequest): Omit<BoardVisitor, 'stageScope'> {
      const recorderPass = textOf(grantIn(request))
      const recorded = roomOfRecorderPass(live, recorderPass)
      if (recorded) return { roomId: recorded.id, sittingId: recorded.sittingId, proof: { recorderPass } }
      const { grant } = needGrant(live, request)
      const record = live.rooms.find(grant.roomId)?.record
      if (!record) throw notFound()
      const standing = standingOf(platform.callers.find(request), record)
      return { roomId: grant.roomId, sittingId: grant.sittingId, proof: { grant, standing } }
    }

    api.post('/agora/whiteboard/create-room', (request) => {
      const visitor = { ...needVisitor(request), stageScope: bodyOf(request).text('stageScope') }
      if (boardRoleOf(live, visitor) !== 'writer')
        throw forbidden('You may not start a whiteboard in this room.')
      // The proof belongs to the person, not to the board. What is left, room, sitting and stage,
      // both finds the board and creates it.
      const { proof: _, ...board } = visitor
      // Two hosts who open it together get the same one.
      const { id } = boards.find(board) ?? boards.create(board)
      return {
        uuid: id,
        roomToken: sealBoardTicket(live, { ...visitor, boardId: id, role: 'writer' }),
        appIdentifier,
      }
    })

    api.post('/agora/whiteboard/room-token', (request) => {
      const asker = needVisitor(request)
      const board = boards.get(bodyOf(request).text('roomUUID'))
      // A board of another sitting is answered like an unknown one, so nobody learns that it
      // exists.
      if (!board || board.sittingId !== asker.sittingId) throw notFound()
      // The stage comes from the stored board and not from the request, so nobody can name a stage
      // where they may do more.
      const visitor = { ...asker, stageScope: board.stageScope }
      const allowed = boardRoleOf(live, visitor)
      const stage = live.rooms.byId(board.roomId)?.state?.stages[board.stageScope]
      // A board that hosts have put away may show a drawing for the guest before.
      if (!allowed || (allowed === 'reader' && !stage?.whiteboardSession.isOpen)) throw notFound()
      // With this fault switched on, even a writer gets a reader's ticket.
      const role = platform.faults.switched('whiteboard.reader') ? 'reader' : allowed
      return { token: sealBoardTicket(live, { ...visitor, boardId: board.id, role }), role, appIdentifier }
    })
  },
}
