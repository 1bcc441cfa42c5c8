/*
 * Ties one attendee's socket to the join, the chat, the reactions and the mirror of the stage. The
 * first join() builds the joining, registers the listeners and connects; later calls only pass on
 * new credentials. An accepted answer updates the mirror, then the chat's featured comment, then
 * joinState, from which the chat reads its session and participant. Losing the connection clears
 * isJoined but keeps the last answer. Aborting the signal ends timers, listeners and the
 * connection together.
 */
import { matchesUid } from '@protocol/mediaUids'
import type { ViewerJoinAck, ViewerJoinPayload } from '@protocol/room/viewers'
import { wait } from '@/lib/async/wait'
import { createLiveRecord } from '@/lib/live/Live'
import { getAuthToken } from '@/lib/session/tokenStore'
import { followSurfaces } from '@/realtime/room/client/stage/followSurfaces'
import { rememberRemovalHold } from '@/realtime/room/credentials/removalHold'
import { forgetChatDeliveries } from '@/realtime/room/delivery/chatDelivery'
import { releaseHeldRoomRequests } from '@/realtime/room/delivery/emitRoomRequest'
import { sendWithAnswer } from '@/realtime/room/delivery/sendWithAnswer'
import { createSocketAuthSource } from '@/realtime/room/socket/createSocketAuthSource'
import { handleAccountForceDisconnect } from '@/realtime/room/socket/handleAccountForceDisconnect'
import { installHandshakeRetry } from '@/realtime/room/socket/installHandshakeRetry'
import { recordServerClockSample, requestServerClockPing } from '@/realtime/room/socket/serverClock'
import { watchSocketOnlineState } from '@/realtime/room/socket/watchSocketOnlineState'
import type { Attendee } from '../join/ViewerSession'
import { pollViewerState } from './state/pollViewerState'
import { ViewerMirror } from './state/ViewerMirror'
import { ViewerChat } from './ViewerChat'
import { ViewerJoining } from './ViewerJoining'
import { type ReactionOutcome, ViewerReactions } from './ViewerReactions'
import { openViewerSocket } from './ViewerSocket'

const VIEWER_PING_INTERVAL_MS = 20_000
const REACTION_ACK_TIMEOUT_MS = 5_000
/** If the server disconnects a whole audience at once, they reconnect at different moments. */
const CLOSED_RECONNECT = { minMs: 1_000, spreadMs: 2_000 }
/**
 * Gives 100 to 1,500 ms, against 1,000 to 3,000 ms for CLOSED_RECONNECT.
 */
const DRAIN_RECONNECT = { minMs: 100, spreadMs: 1_400 }

const spreadOut = ({ minMs, spreadMs }: typeof DRAIN_RECONNECT) => minMs + Math.random() * spreadMs

/** Why the session is over for this attendee, and which run of it they saw. */
export interface ViewerEnd {
  reason: string
  sessionId: string | null
  runStartMs: number | null
}

export interface ViewerRoomOptions {
  attendee: Attendee
  signal: AbortSignal
  readProofs: () => Pick<ViewerJoinPayload, 'admissionToken' | 'admissionGrant'>
  /** The room no longer accepts this page's credentials. */
  onDoorChanged: () => void
  onSourceChanged: () => void
  onEnd: (end: ViewerEnd) => void
}

/** The room as an attendee is in it: one socket for chat, reactions and what the stage shows. */
export class ViewerRoom {
  /**
   * Field initializers run from top to bottom, so this has to stand above the socket that uses it.
   */
  readonly #authSource = createSocketAuthSource(getAuthToken)
  readonly socket = openViewerSocket(this.#authSource)
  readonly mirror = new ViewerMirror()
  readonly chat: ViewerChat
  readonly reactions: ViewerReactions
  /** `ack` is that of the last join that was taken; it outlives a lost connection. */
  readonly joinState = createLiveRecord<{ isJoined: boolean; ack: ViewerJoinAck | null }>({
    isJoined: false,
    ack: null,
  })
  readonly #options: ViewerRoomOptions
  #joining: ViewerJoining | null = null

  constructor(options: ViewerRoomOptions) {
    this.#options = options
    const { roomId: meetingId, name } = options.attendee
    this.chat = new ViewerChat(this.socket, {
      meetingId,
      name,
      // Functions instead of values, because the chat is built before any join has been answered
      // and later joins can change both ids.
      participantId: () => this.joinState.get().ack?.participantId ?? null,
      sessionId: () => this.currentRun().sessionId,
    })
    this.reactions = new ViewerReactions((emoji) =>
      sendWithAnswer(
        this.socket,
        'meeting-state:reaction',
        { meetingId, reaction: { emoji } },
        REACTION_ACK_TIMEOUT_MS,
      ),
    )
  }

  /** Connects at the first call; later ones say that the page holds new credentials. */
  join(): void {
    // Calling join() again never registers the listeners twice.
    if (this.#joining) return void this.#joining.followCredentials()
    const { attendee, signal, readProofs } = this.#options
    const { roomId: meetingId, viewerSessionId, name, mediaUid: agoraUid } = attendee
    this.#joining = new ViewerJoining({
      socket: this.socket,
      signal,
      // Read anew for each join, so that a reconnect or retry carries the proofs and token of that
      // moment.
      readPayload: () => ({
        meetingId,
        viewerSessionId,
        ...readProofs(),
        authToken: this.#authSource.current(),
        name,
        agoraUid,
      }),
      onAnswer: (ack) => this.#takeAnswer(ack),
    })
    this.#keepConnected(this.#joining)
    this.#followRoom(this.#joining)
    this.#followEnds()
    // Comes last, so that no event can arrive before its listener is there.
    this.socket.connect()
  }

  currentRun(): Omit<ViewerEnd, 'reason'> {
    // Both values are null until a join has been accepted. After a disconnect they still name the
    // last run.
    const { sessionId = null, webinarLaunchedAt = null } = this.joinState.get().ack ?? {}
    return { sessionId, runStartMs: webinarLaunchedAt }
  }

  /** True also if neither the address nor the event says so. */
  isLiveStream(): boolean {
    const { sessionType, isLaunchedStream = false } = this.joinState.get().ack ?? {}
    return isLaunchedStream || sessionType === 'livestream'
  }

  /**
   * Refused here before it can enter the queue, since #setJoined empties that queue when the room
   * is lost.
   */
  readonly sendReaction = (emoji: string): Promise<ReactionOutcome> =>
    this.joinState.get().isJoined
      ? this.reactions.send(emoji)
      : Promise.resolve({ ok: false, reason: 'not_joined' })

  sayGoodbye(): void {
    this.socket.emit('viewer:leave')
  }

  #setJoined(isJoined: boolean): void {
    // The flag is set before the held requests are released, so that they go out on a socket
    // already marked as joined.
    this.socket.roomJoinConfirmed = isJoined
    this.joinState.patch({ isJoined })
    if (isJoined) releaseHeldRoomRequests(this.socket)
    else this.reactions.drop('dropped')
  }

  #takeAnswer(ack: ViewerJoinAck): void {
    const { attendee: identity, signal, onDoorChanged } = this.#options
    if (ack.reason === 'door_changed') onDoorChanged()
    // A refusal leaves the previous answer in joinState, so currentRun() still works for an
    // attendee who was in before.
    if (!ack.ok) return this.#setJoined(false)
    // Has to be read before the patch below, which fills in the answer.
    const isFirst = this.joinState.get().ack === null
    this.socket.roomServicePaused = false
    this.mirror.takeJoin(ack)
    // Also depends on the order: currentRun() reads the old answer only until joinState is
    // patched. Later, both ids would be equal and a new session's lower stamp would be dropped.
    const isNextSession = ack.sessionId !== this.currentRun().sessionId
    this.chat.feature(ack.featuredComment, ack.featuredCommentUpdatedAt, { isNextSession })
    this.joinState.patch({ ack })
    this.#setJoined(true)
    // Polling starts once, with the first accepted join. Later joins feed the same mirror and must
    // not start a second poller.
    if (isFirst) pollViewerState({ identity, mirror: this.mirror, signal, onRefused: onDoorChanged })
  }

  #keepConnected(joining: ViewerJoining): void {
    const { socket } = this
    const { signal } = this.#options
    const stopRetrying = installHandshakeRetry(socket, {
      label: 'ViewerSocket',
      shouldRetry: () => !signal.aborted,
      authSource: this.#authSource,
      closedDelayMs: () => spreadOut(CLOSED_RECONNECT),
    })
    const pings = setInterval(() => requestServerClockPing(socket), VIEWER_PING_INTERVAL_MS)
    watchSocketOnlineState(socket)
    handleAccountForceDisconnect(socket)

    socket.on('connect', () => requestServerClockPing(socket))
    socket.on('halvo:pong', ({ tServer, t0 }) => recordServerClockSample(tServer, t0))
    socket.on('disconnect', () => this.#setJoined(false))
    socket.on('realtime:status', ({ roomUnavailable, adapterHealthy }) => {
      if (roomUnavailable) socket.roomServicePaused = true
      else if (adapterHealthy && socket.roomServicePaused) joining.send()
    })
    socket.on('server:draining', () => {
      socket.disconnect()
      // The random wait spreads out the audience of a draining server. Nothing reconnects unless
      // the wait reports that it is due.
      void wait(spreadOut(DRAIN_RECONNECT), signal).then((isDue) => isDue && socket.connect())
    })
    signal.addEventListener('abort', () => {
      stopRetrying()
      clearInterval(pings)
      forgetChatDeliveries(socket)
      // Called by hand, because the next line removes the disconnect listener before it
      // disconnects. Without this, waiting reactions would stay unanswered and isJoined would stay
      // true.
      this.#setJoined(false)
      socket.removeAllListeners().disconnect()
    })
  }

  #followRoom(joining: ViewerJoining): void {
    const { socket, mirror, chat } = this
    followSurfaces({ socket, store: mirror.store, inputs: {}, handlers: {}, isOwn: () => false })
    // Each change of the session sets the chat's switch again; without a session it is off.
    mirror.session.subscribe(() => chat.isDisabled.set(mirror.session.get()?.isChatDisabled ?? false))
    socket.on('meeting-state:viewer-state', mirror.takePush)
    socket.on('meeting-state:mic-state', ({ agoraUid, micMuted }) => mirror.takeMicState(agoraUid, micMuted))
    socket.on('meeting-state:reaction-broadcast', ({ reaction }) => this.reactions.show(reaction))
    // Joins again, since an accepted answer is what brings the session id and launch time into
    // joinState.
    socket.on('meeting-state:started-at', joining.send)
    socket.on('viewer:source-changed', this.#options.onSourceChanged)
  }

  #followEnds(): void {
    const { socket } = this
    const { attendee, onEnd } = this.#options
    const end = (reason: string, launchedAt?: number | null) => {
      const { sessionId, runStartMs } = this.currentRun()
      // The launch time in the notice wins; null, undefined or 0 falls back to that of the last
      // accepted join.
      onEnd({ reason, sessionId, runStartMs: launchedAt || runStartMs })
    }
    socket.on('meeting-state:webinar-ended', ({ webinarLaunchedAt }) =>
      end('webinar_ended', webinarLaunchedAt),
    )
    socket.on('meeting-state:ended', () => end('meeting_ended'))
    socket.on('meeting-state:force-disconnect', ({ reason, rejoinAfterMs }) => {
      // Stored before onEnd runs, so that whatever reacts to the end already finds the hold.
      rememberRemovalHold(attendee.roomId, rejoinAfterMs)
      end(reason || 'force_disconnect')
    })
    socket.on('viewer:seat-revoked', ({ reason }) => end(reason ?? 'joined-from-another-device'))
    socket.on('meeting-state:selective-kick', ({ excludeUids = [] }) => {
      // A missing or empty list spares nobody. One matching uid is enough to stay.
      if (!excludeUids.some((uid) => matchesUid(uid, attendee.mediaUid))) end('webinar_ended')
    })
  }
}
