import { textOf } from '@protocol/fields'
import type { FastifyRequest } from 'fastify'
import { bodyOf } from '../../ground/http/fields'
import { forbidden, notFound } from '../../ground/refusal'
import type { Family } from '../../platform'
import { needGrant } from '../doors/tokenRoutes'
import { liveOf } from '../live'
import { standingOf } from '../rooms/roomRecords'
import { boardRoleOf, sealTicket } from './boardAccess'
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

    function needVisitor(request: FastifyRequest) {
      const { grant } = needGrant(live, request)
      const record = live.rooms.find(grant.roomId)?.record
      if (!record) throw notFound()
      return { grant, standing: standingOf(platform.callers.find(request), record) }
    }

    api.post('/agora/whiteboard/create-room', (request) => {
      const visitor = { ...needVisitor(request), stageScope: bodyOf(request).text('stageScope') }
      if (boardRoleOf(live, visitor) !== 'writer')
        throw forbidden('You may not start a whiteboard in this room.')
      const { roomId, sittingId } = visitor.grant
      const board = { roomId, sittingId, stageScope: visitor.stageScope }
      // Two hosts who open it together get the same one.
      const { id } = boards.find(board) ?? boards.create(board)
      return {
        uuid: id,
        roomToken: sealTicket(live, { ...visitor, boardId: id, role: 'writer' }),
        appIdentifier,
      }
    })

    api.post('/agora/whiteboard/room-token', (request) => {
      const { grant, standing } = needVisitor(request)
      const board = boards.get(bodyOf(request).text('roomUUID'))
      if (!board || board.sittingId !== grant.sittingId) throw notFound()
      const visitor = { grant, standing, stageScope: board.stageScope }
      const allowed = boardRoleOf(live, visitor)
      if (!allowed) throw notFound()
      const role = platform.faults.switched('whiteboard.reader') ? 'reader' : allowed
      return { token: sealTicket(live, { ...visitor, boardId: board.id, role }), role, appIdentifier }
    })
  },
}
