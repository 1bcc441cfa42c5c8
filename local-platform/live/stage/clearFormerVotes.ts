import type { StageElement } from '@protocol/room/records'
import type { LivePlatform } from '../live'
import { guestsOfTalks } from '../people/talks'
import type { LiveRoom } from '../rooms/liveRoom'
import type { RoomState } from '../rooms/roomState'
import { showOnStage } from './changeStage'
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
export function clearFormerVotes({ platform }: LivePlatform, room: LiveRoom, state: RoomState) {
  const isClinic = room.isForPatients()
  const guestIds = Object.keys(state.personKeys).filter(guestsOfTalks(room))
  for (const [scope, stage] of Object.entries(state.stages))
    for (const poll of stage.elements.filter(({ type }) => type === 'poll')) {
      const voters = new Map(
        guestIds.flatMap((id) => [id, voteMarkOf(platform, poll, id)].map((by) => [by, id])),
      )
      const votes = votesOf(poll)
      const left = votes.filter(({ participantId, timestamp }) => {
        if (isClinic) return false
        const voterId = voters.get(participantId)
        const participant = room.participantOf(voterId)
        // At one computer, the next guest may have the id of the one before.
        const isStillThere = !!participant?.socket && (participant.cameAt ?? 0) <= timestamp
        return !voterId || isStillThere
      })
      if (left.length < votes.length) showOnStage(room, { scope, stage }, recount(poll, left))
    }
}
