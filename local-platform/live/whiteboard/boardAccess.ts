import { isBreakoutOpenTo } from '../breakouts/breakoutPlaces'
import type { AdmissionGrant } from '../doors/admissionGrants'
import { isGrantGood } from '../doors/isGrantGood'
import type { Live } from '../live'
import { roomOfRecorderPass } from '../people/joinAsRecorder'
import { mayUseWhiteboard } from '../rooms/rights'
import type { Standing } from '../rooms/roomRecords'

/** Somebody who asks for the board of a stage. */
export interface BoardVisitor {
  roomId: string
  sittingId: string
  stageScope: string
  proof: { grant: AdmissionGrant; standing: Standing } | { recorderPass: string }
}

/** What a room token says. */
export interface BoardTicket extends BoardVisitor {
  boardId: string
  role: BoardRole
}

export type BoardRole = 'writer' | 'reader'

export const sealTicket = ({ platform }: Live, ticket: BoardTicket) =>
  platform.seals.seal('whiteboard', ticket)

export const readTicket = ({ platform }: Live, token: unknown) =>
  platform.seals.open<BoardTicket>('whiteboard', token)

/** What the room allows the person at this moment; null when they may not even look. */
export function boardRoleOf(live: Live, { proof, stageScope }: BoardVisitor): BoardRole | null {
  if ('recorderPass' in proof)
    return stageScope === '' && roomOfRecorderPass(live, proof.recorderPass) ? 'reader' : null
  const { grant, standing } = proof
  const room = live.rooms.find(grant.roomId)?.room
  if (!room?.state || !isGrantGood(live, room, grant, standing)) return null
  const { state } = room
  if (stageScope !== '') {
    const place = room.placeOf(grant.participantId)
    if (!place || !isBreakoutOpenTo(state, place, stageScope)) return null
  }
  return mayUseWhiteboard(state, grant.participantId, stageScope) ? 'writer' : 'reader'
}
