import { participantByGrant } from '../audience/participantByGrant'
import { isBreakoutOpenTo, isMainStageOpenTo } from '../breakouts/breakoutAssignments'
import { visitStartOf } from '../clinic/currentVisit'
import { isForVisits } from '../clinic/isForPatients'
import type { AdmissionGrant } from '../doors/admissionGrants'
import { isGrantGood } from '../doors/isGrantGood'
import type { LivePlatform } from '../live'
import { roomOfRecorderPass } from '../people/joinAsRecorder'
import { areHostsAlone, formerTalkAt, isHostSince, pastTalks, talkNow } from '../people/talks'
import { mayUseWhiteboard, waitsForStream } from '../rooms/rights'
import type { Standing } from '../rooms/roomRecords'
import type { ShownBoard } from './boards'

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

export const sealBoardTicket = ({ platform }: LivePlatform, ticket: BoardTicket) =>
  platform.seals.seal('whiteboard', ticket)

export const readTicket = ({ platform }: LivePlatform, token: unknown) =>
  platform.seals.open<BoardTicket>('whiteboard', token)

/** Whether somebody with rights at a board is there to use them: in the room now, and not only let in by its door. */
export function isPresent(live: LivePlatform, { proof, roomId }: BoardVisitor): boolean {
  const room = live.rooms.byId(roomId)
  if ('recorderPass' in proof) return true
  const participant = room && participantByGrant(live, room, proof.grant)
  // While a live stream is off air, its audience waits before the board, too.
  return !!room?.state && participant !== null && !waitsForStream(room.state, participant)
}

/**
 * What a room's boards show, now or when something was drawn. In a clinic's visits, the next patient begins on an
 * empty board, and so does the doctor. In other rooms, hosts keep what they have drawn with one
 * guest while they see the next, who only gets what was prepared. What arrives late belongs to the
 * talk in which it was drawn.
 */
export function boardViewOf(
  live: LivePlatform,
  roomId: string,
  drawnAt = live.platform.clock.now(),
): ShownBoard {
  const room = live.rooms.byId(roomId)
  if (!room) return { since: 0, talk: null, isLate: false, past: [], isWithGuests: false }
  const formerTalk = formerTalkAt(room, drawnAt)
  return {
    since: isForVisits(live.platform, room) ? visitStartOf(room) : 0,
    talk: formerTalk ?? talkNow(room),
    isLate: formerTalk !== null,
    past: pastTalks(room).map(({ since }) => since),
    isWithGuests: !areHostsAlone(room),
  }
}

/** Whether somebody also sees what was drawn with earlier guests. A recording shows what these guests see. */
export function seesPast(live: LivePlatform, { proof, roomId }: BoardVisitor): boolean {
  const room = live.rooms.byId(roomId)
  const participant = room && 'grant' in proof ? participantByGrant(live, room, proof.grant) : null
  return !!room?.state && participant !== null && isHostSince(room.state, participant, 0)
}

/** What the room allows the person at this moment; null when they may not even look. */
export function boardRoleOf(
  live: LivePlatform,
  { proof, roomId, sittingId, stageScope }: BoardVisitor,
): BoardRole | null {
  if ('recorderPass' in proof)
    return stageScope === '' && roomOfRecorderPass(live, proof.recorderPass) ? 'reader' : null
  const { grant, standing } = proof
  const room = live.rooms.byId(roomId)
  if (!room?.state || room.sittingId !== sittingId) return null
  const { state } = room
  const participant = participantByGrant(live, room, grant)
  if (!participant && !isGrantGood(live, room, grant, standing)) return null
  if (stageScope !== '' && !(participant && isBreakoutOpenTo(state, participant, stageScope))) return null
  const isApart = participant && !isMainStageOpenTo(state, participant) && !waitsForStream(state, participant)
  if (stageScope === '' && isApart) return null
  return mayUseWhiteboard(state, grant.participantId, stageScope) ? 'writer' : 'reader'
}
