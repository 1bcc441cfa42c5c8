import type { StageElement } from '@protocol/room/records'
import type { LivePlatform } from '../live'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { showOnStage } from './changeStage'
import type { IsFormer } from './clearForNextGuest'
import { countVote, type Vote, voteMarkOf, votesOf } from './countVote'
import { renewElement } from './renewElement'

/** The poll with only these votes. Without any, it starts again, and everybody may vote again. */
function recount(poll: StageElement, votes: readonly Vote[]): StageElement {
  const fresh = renewElement(undefined, poll)
  if (votes.length === 0) return fresh
  const data: StageElement['data'] = { ...fresh.data, votes, _pollRound: poll.data._pollRound }
  for (const { answers } of votes) data.options = countVote({ ...fresh, data }, answers) ?? data.options
  return { ...fresh, data }
}

/**
 * Removes the votes of guests who have left from the polls on stage, in a clinic all votes. The
 * polls' results keep them.
 */
export function clearFormerVotes(
  { platform }: LivePlatform,
  room: LiveRoom,
  state: RoomState,
  isFormer: IsFormer,
) {
  const formerIds = Object.keys(state.owners).filter(isFormer)
  for (const [scope, stage] of Object.entries(state.stages))
    for (const poll of stage.elements.filter(({ type }) => type === 'poll')) {
      const former = new Set(formerIds.flatMap((id) => [id, voteMarkOf(platform, poll, id)]))
      const votes = votesOf(poll)
      const left = room.isForPatients() ? [] : votes.filter(({ participantId: by }) => !former.has(by))
      if (left.length < votes.length) showOnStage(room, { scope, stage }, recount(poll, left))
    }
}
