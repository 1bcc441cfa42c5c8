import type { RoomParticipant } from '@protocol/room/records'
import { logger } from '@/lib/logging/logger'
import { releaseHeldRoomRequests } from '../../delivery/emitRoomRequest'
import { requestMediaSeatCheck } from '../../delivery/requestMediaSeatCheck'
import type { RoomCore } from '../RoomCore'
import { describeJoin, makeJoinPayload } from './joinPayload'
import { SelfRejoin } from './SelfRejoin'
import { Timer } from './Timer'

/** How often to look for a grant. It arrives with the media token, and the join needs it. */
const GRANT_WAIT_MS = 100
const START_OVER_MS = 250
/** A join that the server neither confirms nor refuses is sent again, each time more patiently. */
const ANSWER_WAIT_MS = 10_000

type People = Readonly<Record<string, RoomParticipant>>

/** Why a join went out: the connection needed one, a screen asked for it, or the page moves to another server. */
type JoinCause = 'connection' | 'screen' | 'move'

/** The join of the present connection. Attempts are numbered, so that a late answer cannot pass for another one's. */
type Join =
  | { readonly at: 'waiting' }
  | { readonly at: 'sent'; readonly attempt: number; readonly cause: JoinCause }
  | { readonly at: 'refused'; readonly attempt: number }
  | { readonly at: 'confirmed'; readonly attempt: number }

/** How far this page has ever come. */
type Progress = 'nowhere' | 'connected' | 'in-roster'

/** Whether the server of the present connection repeats the attempt's number in its answers. */
type Answers = 'unknown' | 'numbered' | 'unnumbered'

/**
 * Gets this page into the room and keeps it there, over lost connections, refusals and moves
 * between servers.
 */
export class Joining {
  /** Called when the room has stored this page's join. After a move, the page missed nothing. */
  onJoined: (hasMoved: boolean) => void = () => {}
  readonly #room: RoomCore
  /** Waits for the next try to join after a refusal. */
  readonly #retry: Timer
  readonly #grantWatch: Timer
  readonly #answer: Timer
  readonly #selfRejoin: SelfRejoin

  #join: Join = { at: 'waiting' }
  #progress: Progress = 'nowhere'
  #answers: Answers = 'unknown'
  /** The page lost its place or was refused, and no join was confirmed since. */
  #isRejoining = false
  #lastNumber = 0
  #unanswered = 0
  /** The grant of the last join. */
  #sentGrant: string | null = null

  constructor(room: RoomCore) {
    this.#room = room
    this.#retry = new Timer(room.stay)
    this.#grantWatch = new Timer(room.stay)
    this.#answer = new Timer(room.stay)
    this.#selfRejoin = new SelfRejoin(room, () => {
      this.#isRejoining = true
      this.#sendWhenGranted()
    })
  }

  /** A new connection. Returns whether the page had been connected before. */
  begin(): boolean {
    const isReconnect = this.#progress !== 'nowhere'
    if (!isReconnect) this.#progress = 'connected'
    this.#isRejoining ||= this.#progress === 'in-roster'
    this.#answers = 'unknown'
    this.#room.socket.roomChannelJoined = false
    this.#enter({ at: 'waiting' })
    this.#cancelNextTry()
    this.#show('joining')
    this.#sendWhenGranted()
    return isReconnect
  }

  /** The connection is gone; the socket brings another one. */
  pause(): void {
    this.#enter({ at: 'waiting' })
    this.#grantWatch.stop()
    if (this.#room.isLive()) this.#show('connecting')
  }

  /** Sends a join now; false when it cannot. */
  send(cause: JoinCause = 'connection'): boolean {
    const room = this.#room
    const grant = this.#readGrant()
    const mayJoin = !!room.inputs.recorderReadyToken || !!grant
    if (!room.isLive() || !room.socket.connected || !mayJoin) return false
    if (this.hasSentJoin && this.#answers !== 'numbered') {
      this.startOver()
      return false
    }
    this.#cancelNextTry()
    this.#grantWatch.stop()
    const attempt = this.takeNumber()
    this.#enter({ at: 'sent', attempt, cause })
    this.#show('joining')
    const payload = makeJoinPayload(room, attempt)
    const kind = this.#isRejoining ? 'admission-retry' : 'emit'
    logger.info(`[MeetingState][join][${kind}]`, describeJoin(payload))
    room.socket.emit('meeting-state:join', payload)
    this.#sentGrant = grant
    this.#unanswered += 1
    this.#answer.start(ANSWER_WAIT_MS * this.#unanswered, () => this.send(cause))
    return true
  }

  /** For screens: makes sure that a join is on its way or done. */
  ensure({ force = false } = {}): boolean {
    const join = this.#join
    const isSeenTo = join.at === 'confirmed' || (join.at === 'sent' && join.cause === 'screen')
    return (isSeenTo && !force) || this.send('screen')
  }

  /** Reconnects before the next join: on one connection, only numbers tell two joins apart. */
  startOver(): void {
    this.#isRejoining = true
    this.#room.socket.disconnect()
    this.#selfRejoin.cancel()
    this.#retry.start(START_OVER_MS, () => this.#room.socket.connect())
  }

  confirm(attempt: number): void {
    const { socket, inputs } = this.#room
    const join = this.#join
    if (this.#answers === 'unknown') this.#answers = 'numbered'
    if (!this.#isOpenAttempt(attempt) || !socket.connected) return
    this.#enter({ at: 'confirmed', attempt })
    this.#isRejoining = false
    this.#unanswered = 0
    this.#selfRejoin.reset()
    this.#retry.stop()
    this.#grantWatch.stop()
    // The page may have missed the end of a pause while it was away.
    this.#forgetPauses()
    this.#show('joined')
    void requestMediaSeatCheck(socket, inputs.meetingId)
    releaseHeldRoomRequests(socket)
    this.onJoined(join.at === 'sent' && join.cause === 'move')
  }

  /** Handles a refusal. For an earlier join it changes nothing and returns false. */
  isRefusalMeant(attempt: number | undefined): boolean {
    if (attempt !== undefined && Number.isInteger(attempt)) {
      this.#answers = 'numbered'
      if (!this.#isOpenAttempt(attempt)) return false
    }
    if (this.#join.at !== 'waiting') this.#enter({ at: 'refused', attempt: this.#join.attempt })
    this.#isRejoining = true
    this.#unanswered = 0
    this.#selfRejoin.cancel()
    this.#show('joining')
    return true
  }

  /** Joins again after a refusal, unless another try is due already. */
  tryAgainIn(delayMs: number): void {
    if (!this.#isNextTryDue) this.#retry.start(delayMs, () => this.#sendWhenGranted())
  }

  /**
   * Joins as soon as another grant than the refused one is there, and at the latest after the
   * delay. When a room's next meeting begins, the new grant has often arrived before the refusal.
   */
  tryWithAnotherGrant(latestMs: number): void {
    const refused = this.#sentGrant
    this.#cancelNextTry()
    this.tryAgainIn(latestMs)
    this.#grantWatch.repeat(GRANT_WAIT_MS, () => {
      const grant = this.#readGrant()
      return !!grant && grant !== refused && this.send()
    })
  }

  /** Looks for this person in a full list of the room's people. */
  readRoster(people: People, attempt: number | undefined): void {
    const room = this.#room
    // The list answers the screen's request, so the screen's next request may send a new join.
    if (this.#join.at === 'sent' && this.#join.cause === 'screen')
      this.#join = { ...this.#join, cause: 'connection' }
    const isIn = Object.entries(people).some(([agoraUid, { participantId }]) =>
      room.isOwn({ agoraUid, participantId }),
    )
    if (!isIn) {
      if (this.#progress === 'in-roster') this.joinAgainSoon('roster-missing-self')
      return
    }
    this.#progress = 'in-roster'
    room.store.set({ rosterIncludesSelf: true })
    if (attempt) this.confirm(attempt)
    else if (this.#join.at === 'sent' && this.#answers !== 'numbered') {
      // The list followed our join and lacks its number: this server never repeats it.
      this.#answers = 'unnumbered'
      this.confirm(this.#join.attempt)
    }
    if (!this.#isRejoining) this.#selfRejoin.reset()
  }

  /** The server refused the connection itself; another try is on its way. */
  expectRejoin(): void {
    this.#isRejoining = true
    this.#show('connecting')
  }

  /** The room lost this person although the page is there. */
  joinAgainSoon(why: string): void {
    const isExpected = this.#progress === 'in-roster' || this.#isRejoining
    if (isExpected && !this.#room.socket.roomLinkPaused && !this.#isNextTryDue) this.#selfRejoin.schedule(why)
  }

  /** While the room's connection is paused, its lists may lack people who are there. */
  cancelSelfRejoin(): void {
    this.#selfRejoin.cancel()
  }

  get hasSentJoin(): boolean {
    return this.#join.at !== 'waiting'
  }

  /** Numbers a join; a move between servers sends one on its fresh connection. */
  takeNumber(): number {
    this.#lastNumber += 1
    return this.#lastNumber
  }

  /** The fresh connection of a move is the current one; the answer to its join follows. */
  moveTo(attempt: number): void {
    this.#answers = 'numbered'
    this.#room.socket.roomChannelJoined = false
    this.#enter({ at: 'sent', attempt, cause: 'move' })
    this.#forgetPauses()
  }

  /** The only place where the phase changes. Deliveries read it from the socket. */
  #enter(join: Join): void {
    this.#join = join
    this.#room.socket.roomJoinConfirmed = join.at === 'confirmed'
    if (join.at !== 'sent') this.#answer.stop()
  }

  #isOpenAttempt(attempt: number): boolean {
    const join = this.#join
    return (join.at === 'sent' || join.at === 'refused') && join.attempt === attempt
  }

  #sendWhenGranted(): void {
    if (this.send()) return
    this.#grantWatch.repeat(GRANT_WAIT_MS, () => !this.#room.socket.connected || this.send())
  }

  get #isNextTryDue(): boolean {
    return this.#retry.isRunning || this.#selfRejoin.isDue
  }

  #cancelNextTry(): void {
    this.#retry.stop()
    this.#selfRejoin.cancel()
  }

  #forgetPauses(): void {
    this.#room.socket.roomServicePaused = false
    this.#room.socket.roomLinkPaused = false
  }

  #readGrant(): string | null {
    const { gateway, inputs, self } = this.#room
    return gateway.getGrant(inputs.meetingId, self.agoraUid)
  }

  #show(at: 'connecting' | 'joining' | 'joined'): void {
    const { store } = this.#room
    const again = this.#isRejoining || (at === 'connecting' && this.#progress === 'in-roster')
    const { link } = store.getConfirmed()
    if (link.at === at && (link.at === 'joined' || link.again === again)) return
    store.set({ link: at === 'joined' ? { at } : { at, again } })
  }
}
