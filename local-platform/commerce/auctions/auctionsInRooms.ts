import { auctionSessionIn, bidderIdOf, type PossibleBidder } from '@/elements/records/auction/bidding'
import type { Stored } from '../../ground/storage/records'
import { liveOf } from '../../live/live'
import { otherIdsOf } from '../../live/people/carryDecisions'
import type { Participant } from '../../live/rooms/participant'
import type { RoomState } from '../../live/rooms/roomState'
import { changeElementData } from '../../live/stage/elementHandlers'
import type { Platform } from '../../platform'
import { type AuctionRun, AUCTION_RUNS } from './auctionRecords'
import { auctionSlotsOf, closeRun, isoOf } from './auctionRuns'
import { orderAfterSession } from './auctionWins'

export const meetingParticipantOf = ({ person, email }: Participant): PossibleBidder => ({
  id: person.participantId,
  name: person.name,
  accountUserId: person.accountUserId,
  email,
})

/** The bidder that a participant of the session is. */
export function bidderIdIn({ personKeys }: RoomState, id: string): string {
  const account = personKeys[id]?.find((key) => key.startsWith('account:'))
  return bidderIdOf({ id, accountUserId: account?.slice('account:'.length) })
}

/** Whether a participant is that bidder: somebody who comes back on a new page has won what they won before. */
export const isBidder = (state: RoomState, id: string, bidderId: string): boolean =>
  [id, ...otherIdsOf(state, id)].some((one) => bidderIdIn(state, one) === bidderId)

/** Shows a run on every stage that holds its auction. */
export function publishRun(platform: Platform, run: Stored<AuctionRun>): void {
  const room = liveOf(platform).rooms.byId(run.roomId)
  for (const [scope, stage] of Object.entries(room?.state?.stages ?? {})) {
    const element = stage.elements.find(({ id, data }) => id === run.elementId && auctionSessionIn(data))
    if (room && element) changeElementData(room, { scope, stage }, element, auctionSlotsOf(platform, run))
  }
}

/** Makes the pages of hosts, and of one bidder if given, ask for their standing again. */
export function tellOfStanding(platform: Platform, roomId: string, bidderId?: string): void {
  const room = liveOf(platform).rooms.byId(roomId)
  room?.tell('auction:standing-changed', {}, { to: 'managers', byAccount: true })
  const { state } = room ?? {}
  if (!room || !state || !bidderId) return
  for (const participant of room.participants.values())
    if (isBidder(state, participant.person.participantId, bidderId))
      room.tellOne(participant, 'auction:standing-changed', {})
}

/** The current state of a run. If its time is up, it is ended first. */
export function currentRun(platform: Platform, runId: string): Stored<AuctionRun> | null {
  const run = platform.records.of(AUCTION_RUNS).get(runId)
  if (run?.status !== 'active' || Date.parse(run.endsAt ?? '') > platform.clock.now()) return run
  const ended = closeRun(platform, runId)
  publishRun(platform, ended)
  const { state } = liveOf(platform).rooms.byId(ended.roomId) ?? {}
  if (state?.sessionId !== ended.roomSessionId) orderAfterSession(platform, ended)
  return ended
}

/**
 * How often a running auction is stored. After a restart this tells since when the platform was
 * down, because without bids nothing else is stored.
 */
const SIGN_OF_LIFE_MS = 30_000

/**
 * Ends a run when its time is up, even if bids have moved the end. Until then the run is stored
 * regularly, to show that the platform is up.
 */
export function endOnTime(platform: Platform, { id, endsAt }: Stored<AuctionRun>): void {
  const leftMs = Date.parse(endsAt ?? '') - platform.clock.now()
  platform.clock.after(Math.min(leftMs, SIGN_OF_LIFE_MS), () => {
    const run = currentRun(platform, id)
    if (run?.status === 'active') endOnTime(platform, platform.records.of(AUCTION_RUNS).update(id, {}))
  })
}

/**
 * Continues a run after a restart. Nobody could bid while the platform was down, so the end is
 * moved by that time.
 */
export function goOnAfterRestart(platform: Platform, run: Stored<AuctionRun>): void {
  const { state } = liveOf(platform).rooms.byId(run.roomId) ?? {}
  const endMs = Date.parse(run.endsAt ?? '')
  const downSince = Math.max(Date.parse(run.updatedAt), state?.storedAt ?? 0)
  const isOfSession = state?.sessionId === run.roomSessionId
  const lostMs = isOfSession && downSince < endMs ? platform.clock.now() - downSince : 0
  if (lostMs <= 0) return endOnTime(platform, run)
  const later = platform.records.of(AUCTION_RUNS).update(run.id, { endsAt: isoOf(endMs + lostMs) })
  publishRun(platform, later)
  endOnTime(platform, later)
}
