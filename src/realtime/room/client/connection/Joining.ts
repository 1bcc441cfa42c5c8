import type { RoomParticipant } from '@protocol/room/records'
import { logger } from '@/lib/logging/logger'
import { releaseHeldRoomRequests } from '../../delivery/emitRoomRequest'
import { requestMediaSeatCheck } from '../../delivery/requestMediaSeatCheck'
import { admissionRefusalRetryDelay } from '../../records/admission'
import type { Room } from '../Room'
import { describeJoin, makeJoinPayload } from './joinPayload'
import { Timer } from './Timer'

/** The media-token step gives the grant; the join goes out as soon as there is one. */
const GRANT_WAIT_MS = 100
const START_OVER_MS = 250
/** A join that the server neither confirms nor refuses is sent again, each time more patiently. */
const ANSWER_WAIT_MS = 10_000
const SELF_REJOIN_FLOOR_MS = 2_000
const SELF_REJOIN_SPREAD_MS = 1_000
const SELF_REJOIN_SPACING_MS = 5_000

type People = Readonly<Record<string, RoomParticipant>>

/** Gets this page into the room and keeps it there, over lost links, refusals and moves between servers. */
export class Joining {
  /** Called when the room has stored this page's join on the present connection. Over a move nothing was missed. */
  onJoined: (hasMoved: boolean) => void = () => {}
  readonly #room: Room
  /** Waits for the next try to join; whoever refuses or loses the page sets it. */
  readonly #retry: Timer
  readonly #grantWatch: Timer
  readonly #answer: Timer

  /** Joins are numbered, so that a late answer cannot pass for another one's. */
  #lastNumber = 0
  #attempt = 0
  #confirmedAttempt = 0
  #wasSent = false
  #wasRefused = false
  #hasMoved = false
  #unanswered = 0
  /** Whether the server repeats the number; null until something shows it. */
  #echoesAttempts: boolean | null = null
  /** A join that a screen asked for is on its way. */
  #isAskedFor = false

  #hasConnected = false
  #wasInRoster = false
  #isRejoining = false
  #selfRejoins = 0
  #isSelfRejoinDue = false
  #lastSelfRejoinAt = Number.NEGATIVE_INFINITY

  constructor(room: Room) {
    this.#room = room
    this.#retry = new Timer(room.stay)
    this.#grantWatch = new Timer(room.stay)
    this.#answer = new Timer(room.stay)
  }

  /** A new connection. Answers whether the page had been connected before. */
  begin(): boolean {
    const isReconnect = this.#hasConnected
    this.#isRejoining ||= isReconnect && this.#wasInRoster
    this.#hasConnected = true
    this.#wasSent = false
    this.#wasRefused = false
    this.#echoesAttempts = null
    this.#isAskedFor = false
    this.#room.socket.roomJoinConfirmed = false
    this.#room.socket.roomChannelJoined = false
    this.#retry.stop()
    this.#show('joining')
    this.#join()
    return isReconnect
  }

  /** Sends a join as soon as there is a grant. */
  readonly #join = (): void => {
    if (this.send()) return
    this.#grantWatch.repeat(GRANT_WAIT_MS, () => !this.#room.socket.connected || this.send())
  }

  /** The connection is gone; the socket brings another one. */
  pause(): void {
    this.#room.socket.roomJoinConfirmed = false
    this.#answer.stop()
    this.#grantWatch.stop()
    if (this.#room.isLive()) this.#show('connecting')
  }

  readonly send = (): boolean => {
    const room = this.#room
    const { socket, inputs } = room
    const mayJoin = !!inputs.recorderReadyToken || !!this.#readGrant()
    if (!room.isLive() || !socket.connected || !mayJoin) return false
    if (this.#wasSent && !this.#echoesAttempts) {
      this.startOver()
      return false
    }
    this.#retry.stop()
    this.#grantWatch.stop()
    socket.roomJoinConfirmed = false
    this.#wasSent = true
    this.#attempt = this.takeNumber()
    this.#hasMoved = false
    this.#show('joining')
    const payload = makeJoinPayload(room, this.#attempt)
    const kind = this.#isRejoining ? 'admission-retry' : 'emit'
    logger.info(`[MeetingState][join][${kind}]`, describeJoin(payload))
    socket.emit('meeting-state:join', payload)
    this.#unanswered += 1
    this.#answer.start(ANSWER_WAIT_MS * this.#unanswered, this.send)
    return true
  }

  /** For screens: makes sure that a join is on its way or done. */
  readonly ensure = ({ force = false } = {}): boolean => {
    const { socket } = this.#room
    if (!force && (this.#isAskedFor || (socket.connected && socket.roomJoinConfirmed))) return true
    this.#isAskedFor = this.send()
    return this.#isAskedFor
  }

  /** Two joins on one connection would be told apart by nothing but their number. */
  startOver(): void {
    this.#isRejoining = true
    this.#room.socket.disconnect()
    this.#retry.start(START_OVER_MS, () => this.#room.socket.connect())
  }

  confirm(joinAttemptId: number): void {
    const { socket } = this.#room
    this.#echoesAttempts ??= true
    if (joinAttemptId !== this.#attempt || !socket.connected || socket.roomJoinConfirmed) return
    this.#confirmedAttempt = Math.max(this.#confirmedAttempt, joinAttemptId)
    this.#isRejoining = false
    this.#isAskedFor = false
    this.#selfRejoins = 0
    this.#unanswered = 0
    this.#answer.stop()
    this.#retry.stop()
    this.#grantWatch.stop()
    socket.roomJoinConfirmed = true
    // A pause that ended while the page was away was never taken back.
    socket.roomServicePaused = false
    socket.roomLinkPaused = false
    this.#show('joined')
    void requestMediaSeatCheck(socket, this.#room.inputs.meetingId)
    releaseHeldRoomRequests(socket)
    this.onJoined(this.#hasMoved)
  }

  /** Whether a refusal is about the join that counts. One for an earlier join changes nothing. */
  isRefusalMeant(joinAttemptId: number | undefined): boolean {
    this.#isAskedFor = false
    if (Number.isInteger(joinAttemptId)) {
      this.#echoesAttempts = true
      if (joinAttemptId !== this.#attempt || this.#attempt <= this.#confirmedAttempt) return false
    }
    this.#wasRefused = true
    this.#isRejoining = true
    this.#unanswered = 0
    this.#room.socket.roomJoinConfirmed = false
    this.#answer.stop()
    if (this.#isSelfRejoinDue) this.#retry.stop()
    this.#show('joining')
    return true
  }

  /** Joins again after a refusal, unless another try is due already. */
  tryAgainIn(delayMs: number): void {
    if (this.#retry.isRunning) return
    this.#isSelfRejoinDue = false
    this.#retry.start(delayMs, this.#join)
  }

  /** The refused grant will not do: joins with another one once it is there, and at the latest after the delay. */
  tryWithAnotherGrant(latestMs: number): void {
    const refused = this.#readGrant()
    this.#retry.stop()
    this.tryAgainIn(latestMs)
    this.#grantWatch.repeat(GRANT_WAIT_MS, () => {
      const grant = this.#readGrant()
      return !!grant && grant !== refused && this.send()
    })
  }

  /** Looks for this person in a full list of the room's people. */
  readRoster(people: People, joinAttemptId: number | undefined): void {
    const room = this.#room
    this.#isAskedFor = false
    const isIn = Object.entries(people).some(([agoraUid, { participantId }]) =>
      room.isOwn({ agoraUid, participantId }),
    )
    if (!isIn) {
      if (this.#wasInRoster) this.joinAgainSoon('roster-missing-self')
      return
    }
    this.#wasInRoster = true
    room.store.set({ rosterIncludesSelf: true })
    if (joinAttemptId) this.confirm(joinAttemptId)
    else if (this.#wasSent && !this.#wasRefused && !this.#echoesAttempts) {
      // The list followed our join and lacks its number: this server never repeats it.
      this.#echoesAttempts = false
      this.confirm(this.#attempt)
    }
    if (this.#isRejoining) return
    this.#selfRejoins = 0
    if (this.#isSelfRejoinDue) this.#retry.stop()
  }

  /** The server refused the connection itself; another try is on its way. */
  expectRejoin(): void {
    this.#isRejoining = true
    this.#show('connecting')
  }

  readonly joinAgainSoon = (why: string): void => {
    const room = this.#room
    const selfRejoins = this.#selfRejoins
    const isExpected = this.#wasInRoster || this.#isRejoining
    if (room.socket.roomLinkPaused || !isExpected || this.#retry.isRunning) return
    const sinceLast = performance.now() - this.#lastSelfRejoinAt
    const delayMs = Math.max(
      SELF_REJOIN_FLOOR_MS + Math.random() * SELF_REJOIN_SPREAD_MS,
      selfRejoins > 0 ? admissionRefusalRetryDelay(selfRejoins) : 0,
      SELF_REJOIN_SPACING_MS - sinceLast,
    )
    this.#isSelfRejoinDue = true
    this.#retry.start(delayMs, () => {
      this.#isSelfRejoinDue = false
      if (room.socket.roomLinkPaused || !room.socket.connected) return
      this.#lastSelfRejoinAt = performance.now()
      this.#selfRejoins += 1
      this.#isRejoining = true
      const { meetingId, participantId } = room.inputs
      const details = { meetingId, participantId, why, attempt: this.#selfRejoins }
      logger.warn('[MeetingState] Server roster no longer has this participant, rejoining', details)
      this.#join()
    })
  }

  /** While the room's link is paused nobody is missing. */
  cancelSelfRejoin(): void {
    if (this.#isSelfRejoinDue) this.#retry.stop()
  }

  get hasSentJoin(): boolean {
    return this.#wasSent
  }

  /** Numbers a join; a move between servers sends one on its fresh connection. */
  takeNumber(): number {
    this.#lastNumber += 1
    return this.#lastNumber
  }

  /** The fresh connection of a move is the current one; the answer to its join follows. */
  moveTo(joinAttemptId: number): void {
    const { socket } = this.#room
    this.#attempt = joinAttemptId
    this.#hasMoved = true
    this.#echoesAttempts = true
    this.#wasSent = true
    this.#wasRefused = false
    socket.roomJoinConfirmed = false
    socket.roomChannelJoined = false
    socket.roomServicePaused = false
    socket.roomLinkPaused = false
  }

  #readGrant(): string | null {
    const { gateway, inputs, seat } = this.#room
    return gateway.getGrant(inputs.meetingId, seat.agoraUid)
  }

  #show(at: 'connecting' | 'joining' | 'joined'): void {
    const { store } = this.#room
    const again = this.#isRejoining || (at === 'connecting' && this.#wasInRoster)
    const { link } = store.getConfirmed()
    if (link.at === at && (link.at === 'joined' || link.again === again)) return
    store.set({ link: at === 'joined' ? { at } : { at, again } })
  }
}
