/*
 * Holds the parts of one live room together: the store that screens read, the socket, and the
 * helpers that join, take snapshots and keep roster, stage and microphones in step. The
 * constructor only builds them; the first `hold` attaches the followers and connects. From then on
 * followers react to the socket and write to the store through the methods here. One abort signal
 * marks the end of the stay, whether the page leaves or is put out, and it is never reset, so a
 * client serves for a single stay.
 */
import type { RoomPayload } from '@protocol/room/events'
import type { HostControls } from '@protocol/room/records'
import { logger } from '@/lib/logging/logger'
import { getAuthToken } from '@/lib/session/tokenStore'
import { getAdmissionGrantFor } from '../credentials/admissionGrants'
import { forgetChatDeliveries } from '../delivery/chatDelivery'
import { cancelPresses } from '../delivery/sendPressWithDelivery'
import { ASK_DOOR_EVENT } from '../records/admission'
import { isSameIdText } from '../records/fields'
import { defaultLayoutForSessionType } from '../records/session/activeScene'
import {
  EMPTY_HOST_CONTROLS_ORDER,
  judgeHostControls,
  readHostControlsOrder,
} from '../records/session/hostControlsOrder'
import { mergeSessionStart, type SessionStart } from '../records/session/sessionStart'
import { createHandoffSocket } from '../socket/createHandoffSocket'
import { createSocketAuthSource } from '../socket/createSocketAuthSource'
import { handleAccountForceDisconnect } from '../socket/handleAccountForceDisconnect'
import { openRoomConnection } from '../socket/openRoomConnection'
import { sayGoodbye } from '../socket/sayGoodbye'
import { createRoomActions } from './actions/createRoomActions'
import type { RoomActions, RoomNoticeHandlers } from './actions/RoomActions'
import { followEndRefusals } from './actions/sessionActions'
import { followBreakouts } from './breakouts/followBreakouts'
import { followChat } from './chat/followChat'
import { followConnection } from './connection/followConnection'
import { followForcedLeave } from './connection/followForcedLeave'
import { followRoomService } from './connection/followRoomService'
import { followServerMoves } from './connection/followServerMoves'
import { Joining } from './connection/Joining'
import { reconnectWhenBack } from './connection/reconnectWhenBack'
import { Refusals } from './connection/Refusals'
import { SelfUnmute } from './connection/SelfUnmute'
import { relayContracts } from './contracts/relayContracts'
import { followMicrophones } from './microphone/followMicrophones'
import { Microphones } from './microphone/Microphones'
import { followNotes } from './notes/followNotes'
import { followPeople } from './people/followPeople'
import { followRoles } from './people/followRoles'
import { followSendingPermission } from './people/followSendingPermission'
import { Roster } from './people/Roster'
import { followReactions } from './reactions/followReactions'
import type {
  OwnParticipant,
  RefreshReason,
  RoomCore,
  RoomGateway,
  RoomSocket,
  RosterChange,
  SnapshotOptions,
} from './RoomCore'
import type { RoomInputs } from './RoomInputs'
import { followSession } from './session/followSession'
import { applySnapshot } from './snapshot/applySnapshot'
import { readSnapshot } from './snapshot/readSnapshot'
import { Snapshots } from './snapshot/Snapshots'
import { followElements } from './stage/followElements'
import { followSurfaces } from './stage/followSurfaces'
import { StageSync } from './stage/StageSync'
import { type ForcedLeave, INITIAL_ROOM_STATE, type RoomState } from './state/RoomState'
import { RoomStore } from './state/RoomStore'

/**
 * The gateway used when the caller passes none. It turns an empty token into null, and asks at the
 * door through a window event, so this code needs no reference to whoever listens.
 */
const OWN_PAGE: RoomGateway = {
  open: (authSource) => openRoomConnection(authSource),
  getAuthToken: () => getAuthToken() || null,
  getGrant: getAdmissionGrantFor,
  askDoor: (meetingId) => window.dispatchEvent(new CustomEvent(ASK_DOOR_EVENT, { detail: { meetingId } })),
  readSnapshot,
}

/**
 * One live room as one page lives in it: it connects, joins, stays in step, and carries what people do. It knows
 * nothing of the screens; they read `store` and call `actions`.
 */
export class RoomClient implements RoomCore {
  readonly inputs: RoomInputs
  readonly gateway: RoomGateway
  readonly store
  readonly authSource
  readonly socket: RoomSocket
  readonly self: OwnParticipant
  readonly handlers: Partial<RoomNoticeHandlers> = {}
  readonly selfUnmute: SelfUnmute
  /** What a page can do in the room; always the same functions. */
  readonly actions: RoomActions

  /**
   * Aborted once, in `#end`. `stay` hands the signal out, and `isLive` and the guards in `putOut`
   * and `leave` read it.
   */
  readonly #life = new AbortController()
  readonly #joining: Joining
  readonly #roster: Roster
  readonly #snapshots: Snapshots
  readonly #stageSync: StageSync
  readonly #microphones: Microphones
  #mediaState: RoomPayload<'meeting-state:media-state'> | null = null
  #session: SessionStart | null = null
  #hostControlsOrder = EMPTY_HOST_CONTROLS_ORDER
  #isStarted = false
  #isLeavingOnPurpose = false
  #goodbye: Promise<void> | null = null
  #holders = 0

  constructor(inputs: RoomInputs, gateway: RoomGateway = OWN_PAGE) {
    // A copy, because `updateInputs` later writes into this object. The object itself stays the
    // same for the client's life, so parts that hold on to it see the new values.
    this.inputs = { ...inputs }
    const activeLayout = defaultLayoutForSessionType(inputs.sessionType)
    this.store = new RoomStore<RoomState>({ ...INITIAL_ROOM_STATE, about: inputs, activeLayout })
    this.gateway = gateway
    // Starts from the inputs but is kept apart from them: `updateInputs` does not touch it, and
    // `leave` takes the name from here.
    this.self = {
      clientSessionId: crypto.randomUUID(),
      agoraUid: inputs.agoraUid,
      name: inputs.participantName,
      namedAt: 0,
    }
    this.authSource = createSocketAuthSource(gateway.getAuthToken)
    this.socket = createHandoffSocket(() => gateway.open(this.authSource))
    this.selfUnmute = new SelfUnmute(this)
    this.#stageSync = new StageSync(this)
    this.#snapshots = new Snapshots(this)
    // Must exist before the roster, which is given it; likewise the microphones come before the
    // actions.
    this.#joining = new Joining(this)
    this.#roster = new Roster(this, this.#joining)
    this.#microphones = new Microphones(this)
    this.actions = createRoomActions(this, this.#microphones)
  }

  get stay(): AbortSignal {
    return this.#life.signal
  }

  /** Stays in the room until each caller has called the function that it got back. */
  readonly hold = (): (() => void) => {
    // Counts holders, and only the first one starts the room. On a quick remount the count goes 1,
    // 0, 1 before the microtask looks, so the page stays. Each release must be called once only,
    // as a second call would take away another holder's share.
    this.#holders += 1
    if (!this.#isStarted) this.#start()
    return () => {
      this.#holders -= 1
      // React may unmount and remount a component at once; that must not leave the room.
      queueMicrotask(() => {
        if (this.#holders === 0) void this.leave()
      })
    }
  }

  /** Names, types and callbacks may change while the page is in the room. */
  updateInputs(inputs: RoomInputs): void {
    // Lists each known input as undefined first, so one that is missing from the new inputs is
    // cleared. A plain assign would leave, say, a dropped `participantEmail` at its old value.
    const gone = Object.fromEntries(Object.keys(this.inputs).map((name) => [name, undefined]))
    const next: RoomInputs = { ...gone, ...inputs }
    const names = Object.keys(next) as (keyof RoomInputs)[]
    // Compared before the assign below overwrites the old values. Functions do not count as news,
    // because callbacks written inline are new at each render and would put a new `about` in the
    // store every time; they are still assigned, so the latest one is called.
    const isNews = names.some((name) => typeof next[name] !== 'function' && next[name] !== this.inputs[name])
    Object.assign(this.inputs, next)
    if (isNews) this.store.set({ about: { ...inputs } })
  }

  readonly isLive = (): boolean => !this.#life.signal.aborted

  /**
   * One match is enough. Both uids are compared because the one in `self` and the one in the
   * inputs are kept separately and can differ.
   */
  readonly isOwn: RoomCore['isOwn'] = ({ participantId, agoraUid, accountUserId }) => {
    const inputs = this.inputs
    const self = this.self
    return (
      isSameIdText(participantId, inputs.participantId) ||
      isSameIdText(agoraUid, self.agoraUid) ||
      isSameIdText(agoraUid, inputs.agoraUid) ||
      isSameIdText(accountUserId, inputs.accountUserId)
    )
  }

  /**
   * Answers null once the stay has ended, even though the session itself is still remembered.
   */
  readonly getSessionId = (): string | null => (this.isLive() ? (this.#session?.sessionId ?? null) : null)

  readonly noteSession: RoomCore['noteSession'] = (startedAt, sessionId) => {
    const session = mergeSessionStart(this.#session, startedAt, sessionId)
    // Getting the same object back means that nothing is new, so a repeated report neither writes
    // to the store nor calls `onSitting` again.
    if (!session || session === this.#session) return
    this.#session = session
    this.store.set({
      liveSessionId: session.sessionId,
      socketStartedAt: session.startedAt,
      meetingStartedAt: session.startedAt,
      isMeetingEnded: false,
      isMeetingNotStarted: false,
    })
    this.inputs.onSitting?.(session)
  }

  readonly forgetSession = (): void => {
    this.#session = null
    // `meetingStartedAt` is left as it was; only the session id and the socket's start time are
    // cleared.
    this.store.set({ liveSessionId: '', socketStartedAt: null })
  }

  readonly sendJoin = (): boolean => this.#joining.send()
  readonly joinAgainSoon = (why: string): void => this.#joining.joinAgainSoon(why)
  readonly changeRoster = (change: RosterChange): void => this.#roster.change(change)
  readonly refreshSnapshot = (reason?: RefreshReason): Promise<boolean> => this.#snapshots.refresh(reason)
  readonly applySnapshot: RoomCore['applySnapshot'] = (snapshot, options?: SnapshotOptions) =>
    applySnapshot(this, snapshot, options)
  readonly syncStage = (): void => this.#stageSync.run()

  readonly applyHostControls: RoomCore['applyHostControls'] = (controls: HostControls, session) => {
    // Judged against the order of the last controls taken, so controls that lose change nothing,
    // and the caller learns it from `false`. The order is stored only on acceptance, which keeps a
    // discarded update from shifting the mark for the next one.
    const verdict = judgeHostControls(this.#hostControlsOrder, readHostControlsOrder(controls, session))
    if (!verdict.isTaken) {
      logger.debug('[MeetingState] Discarding hostControls:', verdict.because)
      return false
    }
    this.#hostControlsOrder = verdict.order
    this.selfUnmute.noteHostControls(controls)
    this.store.set({ hostControls: controls, hostControlsSnapshotReady: true })
    return true
  }

  readonly putOut = (forceDisconnectDetails: ForcedLeave): void => {
    // Only the first ending counts: after a leave or an earlier removal the details are not
    // overwritten. No goodbye is sent here, and a later `leave` finds the stay over and just
    // disconnects the socket.
    if (!this.isLive()) return
    this.#end()
    this.store.set({ forceDisconnectDetails, admissionBlockedReason: null, roomFinishing: false })
  }

  readonly announceLeave = (): void => {
    // Sends nothing itself. It changes the default that `leave` reads when called, so the leave
    // that follows the last release also counts as deliberate.
    this.#isLeavingOnPurpose = true
  }

  /** Leaves the room; done once the room knows. */
  readonly leave = async ({ leftOnPurpose = this.#isLeavingOnPurpose } = {}): Promise<void> => {
    if (this.isLive()) {
      const { meetingId, participantId, participantEmail = null, agoraUid } = this.inputs
      const who = { meetingId, participantId, participantName: this.self.name, participantEmail, agoraUid }
      const goodbye = { ...who, ...(leftOnPurpose ? { leftOnPurpose } : {}) }
      // Sent before `#end`, while the stay still lasts. The promise is kept so that a second call
      // to `leave` sends no second goodbye but waits for the first, and the socket is closed only
      // after it.
      this.#goodbye = sayGoodbye(this.socket, 'meeting-state:leave', goodbye)
      this.#end()
    }
    await this.#goodbye
    this.socket.disconnect()
  }

  readonly ensureJoined = (options?: { force?: boolean }): boolean => this.#joining.ensure(options)

  /** Tells what this page sends. The room hears it again after each join: it may have changed while nobody listened. */
  readonly noteMediaState = (state: Omit<RoomPayload<'meeting-state:media-state'>, 'meetingId'>): void => {
    // Merged over what was noted before, so optional fields that are missing from this call keep
    // their last value, and a repeat after a join sends the whole state.
    this.#mediaState = { ...this.#mediaState, ...state, meetingId: this.inputs.meetingId }
    this.socket.emit('meeting-state:media-state', this.#mediaState)
  }

  readonly repeatMediaState = (): void => {
    // Before the first `noteMediaState` there is nothing to repeat, so nothing is sent.
    if (this.#mediaState) this.socket.emit('meeting-state:media-state', this.#mediaState)
  }

  #end(): void {
    // The signal comes first, so whatever the following steps set off already finds `isLive`
    // false.
    this.#life.abort()
    forgetChatDeliveries(this.socket)
    cancelPresses(this.socket)
    this.store.set({ link: { at: 'left' } })
  }

  #start(): void {
    // Set before the check for a meeting id, so a client without one stays idle and later holds do
    // not try again.
    this.#isStarted = true
    if (!this.inputs.meetingId) return
    const joining = this.#joining
    const roster = this.#roster
    const snapshots = this.#snapshots
    // One object shared by the connection and the forced leave followers, so both work from the
    // same record of refusals.
    const refusals = new Refusals(this, joining)
    followConnection(this, { joining, refusals, roster, snapshots })
    followServerMoves(this, joining, followRoomService(this, joining))
    followForcedLeave(this, refusals)
    handleAccountForceDisconnect(this.socket, { participantId: this.inputs.participantId })
    followPeople(this, roster)
    followRoles(this)
    followSendingPermission(this)
    followMicrophones(this, this.#microphones)
    followSession(this)
    followElements(this, this.#stageSync)
    followSurfaces(this)
    followChat(this)
    followReactions(this)
    followBreakouts(this)
    followNotes(this)
    followEndRefusals(this)
    relayContracts(this)
    reconnectWhenBack(this)
    void snapshots.refresh('manual')
    // Comes last, after the followers are attached, so that no early event from the socket goes
    // unheard. The snapshot requested just before is not awaited, so a slow answer does not hold
    // up the connection.
    this.socket.connect()
  }
}
