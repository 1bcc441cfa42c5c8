import { pickFields } from '@protocol/contracts/readers'
import { mayBeNamesOfOne } from '@protocol/oxa/spokenNames'
import type { AuctionParticipant, BidderTerms } from '@protocol/room/auctions'
import {
  mergeAuctionParticipants,
  newBidderRow,
  USUAL_BIDDER_TERMS,
} from '@/elements/records/auction/bidding'
import { oneOf } from '../../ground/storage/conditions'
import type { Stored } from '../../ground/storage/records'
import { otherIdsOf } from '../../live/people/carryDecisions'
import { registrationIdIn } from '../../live/people/personKey'
import { attendanceOf } from '../../live/people/recognise'
import type { Participant } from '../../live/rooms/participant'
import type { RoomState } from '../../live/rooms/roomState'
import type { RoomCaller } from '../../live/socket/roomCaller'
import { BIDDER_TERMS, BIDDERS, type AuctionRun, showBidder } from './auctionRecords'
import { isAuctioneer } from './auctionRuns'
import { bidderIdIn, meetingParticipantOf } from './auctionsInRooms'
import { type Bidding, ensureAuctionParticipant } from './decideBid'

/** The participants who are the same person as this bidder, on another or an earlier page. */
const otherPagesOf = (state: RoomState, bidderId: string): string[] =>
  Object.keys(state.personKeys)
    .filter((id) => bidderIdIn(state, id) === bidderId)
    .flatMap((id) => otherIdsOf(state, id))

/** On a new page, a bidder keeps their limits and their number of bids. */
const newPageRow = (participant: Participant, former: AuctionParticipant): AuctionParticipant => ({
  ...newBidderRow(meetingParticipantOf(participant)),
  ...pickFields(former, [...BIDDER_TERMS, 'total_bids']),
})

export function bidderAt({ live, state, participant, id }: RoomCaller, run: Stored<AuctionRun>): Bidding {
  const bidders = live.platform.records.of(BIDDERS)
  const row = newBidderRow(meetingParticipantOf(participant))
  const who = {
    isHost: isAuctioneer({ state, participant }),
    registrationId: registrationIdIn(state.personKeys[id]),
  }
  const own = bidders.find({ sessionId: run.id, userId: row.user_id })
  // The present name counts, because somebody else may have used this computer before.
  if (own || who.isHost)
    return { ...row, ...(own && { ...showBidder(own), user_name: row.user_name }), ...who }
  const userId = oneOf(otherIdsOf(state, id).map((other) => bidderIdIn(state, other)))
  const formers = bidders.list({ sessionId: run.id, userId }, { descending: true })
  // Somebody who comes back stays the same bidder. Otherwise they could outbid themselves.
  const names = attendanceOf(state, id)?.names ?? [participant.person.name]
  const same = formers.find(({ userName }) => names.some((name) => mayBeNamesOfOne(name, userName)))
  if (same) return { ...showBidder(same), user_name: row.user_name, ...who }
  return { ...(formers[0] ? newPageRow(participant, showBidder(formers[0])) : row), ...who }
}

const isLimited = (row: AuctionParticipant): boolean =>
  BIDDER_TERMS.some((term) => row[term] !== USUAL_BIDDER_TERMS[term])

/** Everybody who has bid, and everybody in the room. */
export function bidderRows({ live, room, state }: RoomCaller, run: Stored<AuctionRun>): AuctionParticipant[] {
  const stored = live.platform.records.of(BIDDERS).list({ sessionId: run.id }).map(showBidder)
  const newPages = stored.filter(isLimited).flatMap((row) =>
    otherPagesOf(state, row.user_id).flatMap((id) => {
      const participant = room.participantOf(id)
      return participant && !isAuctioneer({ state, participant }) ? newPageRow(participant, row) : []
    }),
  )
  return mergeAuctionParticipants(
    [...newPages, ...stored],
    [...room.participants.values()].map(meetingParticipantOf),
  )
}

/** Sets what a host has decided about a bidder, for all pages of that person. */
export function setBidder(
  { live, state }: RoomCaller,
  run: Stored<AuctionRun>,
  row: AuctionParticipant,
  readTerms: (held: BidderTerms) => BidderTerms,
) {
  const bidders = live.platform.records.of(BIDDERS)
  const bidder = ensureAuctionParticipant(live.platform, run, row)
  const terms = readTerms(bidder.terms)
  const userId = oneOf(otherPagesOf(state, row.user_id).map((id) => bidderIdIn(state, id)))
  // Several people may bid from one computer, so only records with the same name count.
  const own = bidders
    .list({ sessionId: run.id, userId })
    .filter((other) => mayBeNamesOfOne(bidder.userName, other.userName))
  for (const { id } of [bidder, ...own]) bidders.update(id, { terms })
}
