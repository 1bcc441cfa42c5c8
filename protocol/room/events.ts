/*
 * Types the traffic of a meeting room's socket in both directions; nothing here exists at run
 * time. One map ties a request name to its payload and answer, another ties a notice name to what
 * the room sends out, and both inherit the entries of the clinic, translation, Oxa and caption
 * contracts, the requests also those of auctions. Three helper shapes add the meeting id to a
 * request and set whether it may carry a delivery stamp and what comes back. Where a request has a
 * void answer, its effect can reach a page only as a notice. The mapped types at the end turn both
 * maps into event signatures in the form that Socket.IO expects, so an entry added to a map is
 * typed for sender and receiver at once.
 */
import type { ClinicRoomNotices, ClinicRoomRequests } from '../clinic'
import type { UnsignedLaunch } from '../contracts/live'
import type { OxaRoomNotices, OxaRoomRequests } from '../oxa/live'
import type { AuctionBidResult, AuctionRoomRequests } from './auctions'
import type { CaptionRoomNotices, CaptionRoomRequests } from './captions'
import type {
  AnnotationState,
  BreakoutSession,
  BreakoutSettings,
  ChatRecord,
  HostControlChanges,
  HostControls,
  LaserPointerState,
  MeetingSnapshot,
  RaisedHand,
  RecordingState,
  RoomParticipant,
  ScreenShareState,
  SharedStageLayout,
  StageElement,
  StageLayoutId,
  StageSurface,
  WhiteboardState,
} from './records'
import type { SceneTransitionStyle } from './sceneTransitions'
import type { TranslationRoomNotices, TranslationRoomRequests } from './translation'

/** Names the stage an event means; absent or empty is the main stage. */
export interface Scoped {
  /**
   * Notices mix this into their own fields: `element-added` is the stage element itself with the
   * scope and revision beside it. A receiver that stores such a notice whole stores these fields
   * with the element.
   */
  _stageScope?: string
  /** Grows with each element change of its stage. */
  _stageRevision?: number
}

/** The stamp that makes a press act once, however often it arrives. */
export interface ActionDelivery {
  /**
   * Has to stay the same when one press is sent again. A fresh id would make the repeat look like
   * a second press.
   */
  id: string
  /**
   * Null is allowed here and for the time, so a receiver must cope with a press that names no
   * session or no moment.
   */
  sessionId: string | null
  issuedAt: number | null
}

/**
 * Only `ok` is certain. The type allows `ok: false` with no reason, code or error, so a page needs
 * a fallback text for a refusal.
 */
export interface PressAnswer {
  ok: boolean
  error?: string
  reason?: string
  code?: string
  unchanged?: boolean
  delivered?: boolean
  retryable?: boolean
}

/** A refusal contains its reason as a code. */
export interface RequestAnswer {
  /**
   * `ok`, `success` and `allowed` can all report the outcome, and none is required. A caller has
   * to know which of them its event fills: testing `ok` alone takes `{ success: true }` for a
   * failure.
   */
  ok?: boolean
  success?: boolean
  allowed?: boolean
  reason?: string
  code?: string
  error?: string
  retryable?: boolean
}

/**
 * `meeting-state:join` sends this whole, while `meeting-state:presence-update` takes any part of
 * it. A field that is added here as required is thus required of joins alone.
 */
export interface JoinPayload {
  meetingId: string
  participantId: string
  accountUserId: string | null
  participantEmail: string | null
  participantName: string
  /**
   * A number or a string here, but a string in the notices about participants. 7 and "7" differ
   * under `===`, so bring both to one type before comparing them.
   */
  agoraUid: string | number
  authToken: string | null
  registrationToken: string | null
  registrationDevice?: string
  registrationSwitch?: string
  registrationSwitchBack?: string
  /**
   * Required, though it may be empty. `request-participants-sync` takes the same list as an
   * option, and `ForceDisconnect` is where a page gets a removal's id.
   */
  seenRemovalIds: string[]
  /**
   * Unknown to the compiler, so a receiver has to check its shape before reading a field.
   */
  roomSplit?: unknown
  admissionGrant: string | null
  recorderReadyToken?: string
  visitInvite?: string | null
  visitAdmissionGrant?: string | null
  /**
   * Id and secret travel as a pair; an object with just one of them doesn't compile. Null and
   * absent both mean that there is no handoff.
   */
  warmHandoff?: { handoffId: string; claimSecret: string } | null
  /** A claim: the server believes it only of those who may run the room. */
  isHost: boolean
  sessionName: string
  sessionType: string
  scheduledMeetingId: string | null
  /** Set only when a host arrives for this event now, not when their page reconnects. */
  launchScheduledMeetingId?: string
  clientSessionId: string
  resumeSessionId?: string
  clientKind: 'mobile' | 'desktop'
  /**
   * Part of the join because a page can arrive with its call already interrupted. The others hear
   * of the state through `meeting-state:call-state`.
   */
  callInterrupted: boolean
  /**
   * The join has no answer, so its outcome comes as a notice, and this number ties the two
   * together. With attempt 3 under way, a `join-saved` for attempt 2 can be recognized as late.
   * `admission-required` and the roster may carry it too.
   */
  joinAttemptId: number
  /**
   * The literal type makes the flag compulsory: a page can neither omit it nor send false. The
   * confirmation is the notice `meeting-state:join-saved`.
   */
  confirmAfterSave: true
  /** On a move between servers: announce nothing. */
  retainRoomState?: boolean
}

/**
 * For requests that may be delivered more than once. The stamp is optional, so a press without it
 * compiles but can't be recognized as a repeat. `Press<unknown>` leaves just the shared fields,
 * because intersecting a type with `unknown` changes nothing.
 */
interface Press<Payload, Answer = PressAnswer> {
  payload: { meetingId: string; actionDelivery?: ActionDelivery } & Payload
  answer: Answer
}

/**
 * Like `Press` but without the stamp, and with the looser answer as default. Events that return
 * data pass their own answer type. Where that includes null, as for `request-live-session-state`,
 * the caller has to handle it before reading a field.
 */
interface Ask<Payload, Answer = RequestAnswer> {
  payload: { meetingId: string } & Payload
  answer: Answer
}

/**
 * The void answer means that a reply carries no data, not even a refusal. A bare `Tell`, as in
 * `breakout:clear-rooms`, sends the meeting id alone.
 */
interface Tell<Payload = unknown> {
  payload: { meetingId: string } & Payload
  answer: void
}

/**
 * The participant id is required and the uid is an extra, so a uid alone can't name somebody here.
 * `Named` is looser: any of its ids may be null.
 */
type Person = { participantId: string; agoraUid?: string | number | null }

interface ShareStop {
  stageScope?: string
  presenterId?: string | null
  presenterAgoraUid?: string | null
  screenShareAgoraUid?: string | null
  /**
   * Lets a stop meant for a share that began at 1000 be told from one meant for its successor,
   * which began at 2000. Null or absent names no start time.
   */
  expectedStartedAt?: number | null
}

/**
 * `screenShare` has the same type as in `meeting-state:screen-share-changed`, so a page can apply
 * the answer and the notice with the same code. The scope can come under either of two names:
 * `stageScope`, as in requests, and `_stageScope`, as in notices.
 */
export interface ShareAnswer extends RequestAnswer {
  reservationId?: string
  stageScope?: string
  sessionId?: string
  screenShare?: ScreenShareState
  _stageScope?: string
}

/** Where in a shared contract its leader is. */
interface ContractPosition {
  /**
   * This shape goes out as a request and comes back inside a notice, so a change to it alters both
   * directions.
   */
  groupId: string
  page: number
  offset: number
  zoom: number
}

/**
 * Serves two requests, `laser-pointer-rest` and `laser-pointer:move`, and the notice, which adds
 * the scope. The request itself has no field for the stage. Page, `x` and `y` can be null, so
 * check them before computing a position: JavaScript arithmetic counts null as 0, which would put
 * the pointer at an edge.
 */
interface LaserMove {
  seq: number
  participantId: string
  agoraUid: string | number
  targetShareId: string | null
  page: number | null
  x: number | null
  y: number | null
  visible: boolean
  color?: string
  seed?: true
}

interface BreakoutAssignment {
  /**
   * The same id names the person in `breakout:respond-help` and `breakout:help-resolved`, so it
   * has to be kept unchanged between these events.
   */
  odId: string
  odName: string
  role?: string
}

/** Which engine carries a page's audio: the phone app's own ("native"), or the browser's. */
export interface AudioEngineReport {
  /**
   * The start of the app's engine and the fallback to the browser are values of their own. A test
   * for 'native' is therefore false while that engine is still starting, and a test for 'web' is
   * false after a fallback.
   */
  mode: 'native' | 'native-starting' | 'web-fallback' | 'web'
  /**
   * Must be sent, if only as null. The type doesn't tie it to `mode`: a reason beside 'native', or
   * null beside 'web-fallback', compiles.
   */
  fallbackReason: string | null
  routeKind: string | null
  interrupted: boolean
  platform: string
  shellVersion: string | null
  shellBuild: string | null
  webBuild: string
  audioSession: Record<string, unknown> | null
}

/** What pages send over the room socket. */
interface RoomRequests
  extends
    ClinicRoomRequests,
    TranslationRoomRequests,
    OxaRoomRequests,
    AuctionRoomRequests,
    CaptionRoomRequests {
  'halvo:ping': { payload: { t0: number }; answer: void }
  'fleet:finish-move': { payload: undefined; answer: void }

  'meeting-state:join': { payload: JoinPayload; answer: void }
  'meeting-state:leave': Ask<{
    participantId: string
    participantName?: string
    participantEmail?: string | null
    agoraUid: string | number
    /**
     * Either true or absent, so there is no way to send false. Test it for being true; a
     * comparison with false would not match a page that leaves it out.
     */
    leftOnPurpose?: true
  }>
  'meeting-state:request-participants-sync': Tell<{ reason?: string; seenRemovalIds?: string[] }>
  'meeting-state:request-live-session-state': Ask<
    unknown,
    { sessionId: string; meetingStartedAt: number; webinarLaunchedAt: number | null } | null
  >
  'meeting-state:presence-update': Tell<Partial<JoinPayload>>
  'meeting-state:media-state': Tell<{
    /**
     * An absent field reports nothing, which differs from false. `{ cameraOn: false }` says that
     * the camera is off and leaves the microphone open.
     */
    cameraOn?: boolean
    micMuted?: boolean
    speakerUid?: string | null
    portrait?: boolean
  }>
  'meeting-state:audio-engine': Tell<AudioEngineReport>
  'meeting-state:mic-state': Tell<{ micMuted: boolean }>
  'meeting-state:self-unmuted': Ask<{ forceMuteVersion: number }>
  'meeting-state:media-seat-check': Ask<
    { probe?: true; participantId?: string; agoraUid?: string | number; clientSessionId?: string },
    { supported?: true; holder?: boolean | null; reason?: 'gone' | 'ended' }
  >
  'meeting-state:rtc-entry': Tell<{ admissionSessionId: string }>
  'meeting-state:meeting-guests': Ask<unknown, { guests: Record<string, unknown>[] } | null>

  'meeting-state:press-close': Ask<ActionDelivery, { ok?: boolean }>
  'meeting-state:host-controls-update': Press<{
    controls: HostControlChanges
    /**
     * The version that the page had before it when the host pressed. It lets a change based on
     * version 3 be recognized after another host has brought the room to 4.
     */
    expectedMuteAttendeesVersion?: number
  }>
  'meeting-state:scene-change': Press<{
    /**
     * The one scene field that must be sent. Null selects no scene, whereas leaving it out doesn't
     * compile.
     */
    activeSceneId: string | null
    activeLayout?: string
    activeSceneCanvasItems?: unknown[]
    activeSceneBackgroundUrl?: string
    sceneTransition?: SceneTransitionStyle
  }>
  /** Sets the named layouts. Null removes the host's choice. */
  'meeting-state:stage-layout-set': Press<{ layoutId?: StageLayoutId | null; shareLayoutId?: string | null }>
  'meeting-state:element-add': Press<{ element: StageElement; stageScope?: string; takeOver?: boolean }>
  /** With `isOver`, only if its time is up: a page that was away may know of an earlier run alone. */
  'meeting-state:element-remove': Press<{
    /**
     * Either the id or the type can name what is to go. The compiler demands neither, so the
     * sender has to see to it that one is set.
     */
    elementId?: string
    elementType?: string
    stageScope?: string
    isOver?: boolean
  }>
  'meeting-state:element-update': Tell<{
    /**
     * Unlike adding or removing, an update has neither a stamp nor an answer. Its result reaches
     * pages as `meeting-state:element-updated`, and the contents of `config` are not checked by
     * the compiler.
     */
    elementId: string
    config: Record<string, unknown>
    stageScope?: string
  }>
  'meeting-state:element-runtime': Tell<{
    /**
     * Runtime data has its own event in both directions, apart from `config`, so it can change
     * without the element's settings being sent again.
     */
    elementId: string
    data: Record<string, unknown>
    stageScope?: string
  }>
  /** For the page that presents the deck. `notesOpen` is remembered for it. */
  'presentation:notes': Ask<
    { sessionId: string; stageScope: string; elementId: string; notesOpen?: boolean },
    {
      /**
       * A refusal has to fill the notes, the element id, the status and the open flag as well, so
       * a page can read them without a check. Only `version` may be missing.
       */
      ok: boolean
      notes: string[]
      elementId: string
      version?: number
      notesStatus: string
      notesOpen: boolean
    }
  >
  'meeting-state:stage-sync': Ask<
    { stageScope: string },
    {
      /**
       * Nothing but `ok` is certain, not even the elements after a success. `stageRevision` is the
       * number to compare with `_stageRevision` on notices: after a sync at 12, an element change
       * stamped 11 is already contained in the list.
       */
      ok: boolean
      scope?: string
      elements?: StageElement[]
      stageRevision?: number
      surface?: StageSurface
      reason?: string
    }
  >
  'meeting-state:prompter-sync': Press<{ prompter: Record<string, unknown> | null }>
  'meeting-state:prompter-request': Tell

  'meeting-state:screen-share-start': Ask<
    {
      presenterId?: string
      presenterName?: string
      audioOnly?: boolean
      takeOver?: boolean
      /**
       * An id that an earlier `ShareAnswer` returned. It can be passed back here to start under
       * that reservation, or in `screen-share-release` to give it up; `screen-share-stop` has no
       * field for it.
       */
      reservationId?: string
      screenShareAgoraUid?: string | null
      expectedStartedAt?: number | null
      stageScope?: string
      sessionId?: string
    },
    ShareAnswer
  >
  'meeting-state:screen-share-recover': Ask<Record<string, unknown>, ShareAnswer>
  'meeting-state:screen-share-pause': Ask<{ isPaused: boolean; stageScope?: string }>
  'meeting-state:screen-share-stop': Ask<ShareStop, ShareAnswer>
  'meeting-state:screen-share-release': Ask<ShareStop & { reservationId?: string }, ShareAnswer>

  'meeting-state:laser-pointer-claim': Ask<{
    stageScope?: string
    target?: 'screen' | 'contract'
    targetShareId?: string | null
    color?: string
    name?: string
  }>
  'meeting-state:laser-pointer-release': Ask<{ stageScope?: string }>
  'meeting-state:laser-pointer-force-release': Ask<{ stageScope?: string }>
  'meeting-state:laser-pointer-disable': Ask<{ stageScope?: string; disabled?: boolean }>
  'meeting-state:laser-pointer-aim': Tell<{
    participantId: string
    agoraUid: string | number
    target: 'screen' | 'contract'
  }>
  'meeting-state:laser-pointer-rest': Tell<LaserMove>
  'laser-pointer:move': Tell<LaserMove>
  'meeting-state:annotation-start': Ask<{
    /**
     * A stroke travels as a start, its points and an end, and the later events name it by
     * `strokeId`. The answer has no field for an id, so the page has to settle it before it
     * starts. Start and end can be refused; points get no answer, so a lost point goes unnoticed
     * by the sender.
     */
    stroke: Record<string, unknown>
    shareId?: string | null
    stageScope?: string
  }>
  'meeting-state:annotation-point': Tell<{ strokeId: string; point: unknown; stageScope?: string }>
  'meeting-state:annotation-end': Ask<{ strokeId: string; stageScope?: string }>
  'meeting-state:annotation-erase': Ask<{ strokeId: string; stageScope?: string }>
  'meeting-state:annotation-clear': Ask<{ stageScope?: string }>
  'meeting-state:whiteboard-session': Tell<{ session: WhiteboardState; stageScope?: string }>

  'meeting-state:hand-raise': Press<{ participantId?: string; agoraUid?: string | number; name?: string }>
  'meeting-state:hand-lower': Press<{ participantId: string }>
  'meeting-state:hands-lower-all': Press<unknown>
  'meeting-state:brb': Press<{ participantId: string; isAway: boolean; name?: string }>
  'meeting-state:spotlight': Press<{
    participantId: string
    name?: string
    action: 'spotlight' | 'unspotlight'
  }>
  'meeting-state:green-room': Press<{ participantId: string; inGreenRoom: boolean }>
  'meeting-state:participant-lock': Press<{ participantId: string; locked: boolean }>
  'meeting-state:shadow-ban': Press<{ participantId: string; banned: boolean }>
  'meeting-state:category-assign': Press<{ participantId: string; category: string | null }>

  'meeting-state:force-mute': Press<Person>
  'meeting-state:force-mute-all': Press<unknown>
  'meeting-state:force-mute-attendees': Press<{ presentersToo?: boolean }>
  'meeting-state:grant-unmute': Press<Person>
  'meeting-state:grant-unmute-all': Press<unknown>
  'meeting-state:camera-control': Press<Person & { action: 'force-off' | 'request-on' }>
  'meeting-state:cameras-off-all': Press<unknown>
  'meeting-state:cameras-on-all': Press<unknown>
  'meeting-state:cohost-set': Press<{ participantId: string; isCohost: boolean }>
  'meeting-state:role-assign': Press<{ participantId: string; role: string }>
  'meeting-state:participant-rename': Press<Person & { name: string }>
  'meeting-state:kick': Press<Person & { reason?: string }>
  'meeting-state:ban': Press<Person & { reason?: string }>
  'meeting-state:report': Press<Person & { reason?: string }>
  'meeting-state:host-transfer': Tell<{
    /**
     * The request has no answer. A page learns that the transfer took place from
     * `meeting-state:host-changed`, which names the previous host as well.
     */
    newHostParticipantId: string
    newHostAgoraUid?: string | number | null
  }>

  'meeting-state:chat-message': Ask<
    { message: ChatRecord; delivery: { sessionId: string | null; issuedAt: number | null } },
    { ok?: boolean; serverTs?: number; reason?: string; retryable?: boolean }
  >
  'meeting-state:message-edit': Ask<
    { messageId: string; message: string; mentions?: unknown[] },
    ChatChangeAnswer
  >
  'meeting-state:message-delete': Ask<{ messageId: string; sessionId?: string | null }, ChatChangeAnswer>
  'meeting-state:message-pin': Ask<{ messageId: string; isPinned: boolean }, ChatChangeAnswer>
  'meeting-state:message-reaction': Ask<
    { messageId: string; emoji: string; action: 'add' | 'remove' },
    ChatChangeAnswer
  >
  'meeting-state:comment-feature': Ask<{ messageId: string | null }, ChatChangeAnswer>
  'meeting-state:chat-clear': Ask<unknown, ChatChangeAnswer>
  /** A private answer to who asked a question of the webinar. */
  'meeting-state:qa-message': Ask<{
    questionId: string
    message: string
    /**
     * The page picks this id itself, so it is known before any answer arrives. Sending the same
     * text again under a new id would look like another message.
     */
    clientMessageId: string
    issuedAt: number
    sessionId: string
  }>

  'meeting-state:broadcast-message': Ask<{ message: string; target: string; messageId: string }>
  'meeting-state:session-update': Ask<
    { sessionName?: string; expectedSessionName?: string; webinarStarted?: boolean },
    RequestAnswer & { notSwitchedOff?: boolean }
  >
  'meeting-state:end': Ask<{ launchedAt: number | null }, RequestAnswer & { ended?: boolean }>
  'meeting-state:recording-update': Tell<Partial<RecordingState>>
  'meeting-state:livestream-update': Tell<{ isLiveStreaming: boolean }>
  /** With the names of the changed fields, the room's others stay: another host may be changing them. */
  'meeting-state:brand-kit-update': Tell<{ brandKit: Record<string, unknown>; changedFields?: string[] }>

  'meeting-state:reaction': Ask<{ reaction: unknown; breakoutSourceRoomId?: string }>
  'meeting-state:effect': Ask<{ effectId: string; breakoutSourceRoomId?: string }>
  /** With the answers' words and the poll's round, a vote counts as meant after the host has changed the poll. */
  'meeting-state:poll-vote': Ask<{
    elementId: string
    /**
     * Positions shift when the host edits the poll, so the words are sent beside them. A vote of
     * [1] with the text "Yes" still means "Yes" after a new answer in front has moved it to
     * position 2.
     */
    optionIndices: number[]
    optionTexts?: string[]
    pollRound?: string
    stageScope?: string
  }>
  'meeting-state:product-click': Tell<{ elementId: string; productId?: string; stageScope?: string }>
  'meeting-state:cta-click': Tell<{ elementId: string; stageScope?: string }>
  /** `sessionId` names the run that the bidder saw: a bid that comes late must not count for the next lot. */
  'meeting-state:auction-bid': Ask<{ amount: number; sessionId?: string }, RequestAnswer & AuctionBidResult>
  'meeting-state:web-overlay-token': Ask<
    { elementId: string; url: string },
    { token?: string; reason?: string }
  >
  'meeting-state:transcript-segment': Ask<{ sessionId: string; segment: Record<string, unknown> }>
  'meeting-state:my-language': Tell<{ language: string }>
  'meeting-state:transcript-ended': Ask<
    {
      sessionId: string
      hostName: string
      meetingTitle: string
      userId: string
      launchedAt?: number | null
    },
    RequestAnswer & { segments?: number }
  >
  'meeting-state:generate-notes': Tell<{ sessionId: string }>

  'meeting-state:contract-share': Ask<
    { action: 'start' | 'access' | 'stop' | 'sync'; stageScope?: string; [field: string]: unknown },
    RequestAnswer & { canStop?: boolean }
  >
  'meeting-state:contract-share-view': Tell<ContractPosition>
  'meeting-state:contract-signers': Ask<{ groupId: string }, { participantIds?: string[] }>
  /** By hosts, before they end the session. */
  'meeting-state:contracts-unsigned': Ask<unknown, RequestAnswer & { unsigned?: readonly UnsignedLaunch[] }>
  'meeting-state:contract-signature': Ask<
    { contractId: string; contractRunId?: string; signature: Record<string, unknown> },
    RequestAnswer & { contract?: Record<string, unknown> }
  >
  'meeting-state:contract-update': Ask<
    {
      /**
       * An update must name both the contract and its run, while a signature may leave the run
       * out. `content` and `send` are separate options, so one request can change the text, send
       * the contract or do both.
       */
      contractId: string
      contractRunId: string
      content?: string
      send?: boolean
      recipientParticipantId?: string
    },
    RequestAnswer & { contract?: Record<string, unknown> }
  >
  'meeting-state:contract-recipients': Ask<unknown, { participantId: string; name: string }[]>
  'meeting-state:contract-proposal': Ask<{ contractId: string; message: string; requestId: string }>
  'meeting-state:contract-proposals': Ask<
    { contractId: string | null; cursor: unknown },
    { proposals?: Record<string, unknown>[]; unreadCount?: number; nextCursor?: unknown; error?: string }
  >
  'meeting-state:contract-proposals-read': Ask<{ contractId: string | null; ids: string[] }>
  'checkout:bind-order': { payload: { orderId: string }; answer: void }
  'checkout:host-notice': { payload: { orderId: string; notice: unknown }; answer: void }

  'breakout:register-host': Tell<{ hostId: string; hostUserId: string | null; visitingRoomId: string | null }>
  'breakout:create-session': Tell<{ hostUserId: string | null }>
  'breakout:clear-rooms': Tell
  'breakout:get-session': Tell
  'breakout:update-settings': Tell<{ settings: BreakoutSettings }>
  'breakout:add-rooms': Ask<
    { rooms: { name: string; timerMinutes?: number; participants: BreakoutAssignment[] }[] },
    RequestAnswer & { rooms?: BreakoutSession['rooms']; limit?: number }
  >
  'breakout:add-room': Ask<{ roomName: string }, RequestAnswer & { roomId?: string; limit?: number }>
  'breakout:remove-room': Ask<{ roomId: string }>
  'breakout:open-rooms': Ask<unknown>
  'breakout:close-rooms': Ask<unknown>
  'breakout:get-limit': Ask<unknown, { limit: number }>
  'breakout:broadcast-message': Ask<{ message: string; roomIds?: string[] }>
  'breakout:set-room-timer': Tell<{ roomId: string; durationMinutes: number }>
  'breakout:assign-participant': Ask<
    BreakoutAssignment & { roomId: string | null; immediate?: boolean; sessionStartedAt?: number }
  >
  'breakout:host-joined-room': Tell<{ hostId: string; roomId: string }>
  'breakout:host-left-room': Tell<{ hostId: string }>
  /** `joinedAt` ties it to the person's current stay in the room. */
  'breakout:request-help': Ask<{ roomId: string; joinedAt: number }>
  'breakout:cancel-help': Ask<unknown>
  'breakout:respond-help': Ask<{ roomId: string; odId: string }>
}

/**
 * Shared by the changes to chat that is already there: edit, delete, pin, reaction, feature and
 * clear. Reactions have a revision of their own, so compare a number only with one of the same
 * kind: a reaction revision of 9 says nothing about a text at revision 4.
 */
export interface ChatChangeAnswer {
  ok: boolean
  revision?: number
  reactionRevision?: number
  reason?: string
}

/**
 * Roles and cohosts come in collections of their own beside the people. Applying `participants`
 * alone would leave the page with its old role assignments.
 */
export interface RosterMessage {
  participants: Record<string, RoomParticipant>
  /**
   * This and the host's uid can both be null, so a page must be able to show a room for which no
   * host is named.
   */
  hostId: string | null
  hostAgoraUid: string | null
  roleAssignments: Record<string, string>
  cohostIds: string[]
  rosterRepair?: boolean
  joinAttemptId?: number
}

/**
 * One notice covers many endings, and only `reason` is required. Some optional fields go together,
 * such as `removalId` and `rejoinAfterMs` for a removal, or the attendee counts and `viewerRoomId`
 * for a full room. As `reason` is a plain string, the compiler can't check that the right ones
 * come with it.
 */
export interface ForceDisconnect {
  reason: string
  targetParticipantId?: string
  userId?: string
  clientSessionId?: string
  removalId?: string
  /** How long the door stays shut for somebody whom the host removed. */
  rejoinAfterMs?: number
  maxAttendees?: number
  currentAttendees?: number
  viewOnlyOverflowAllowed?: boolean
  viewerRoomId?: string
  webinarId?: string
  registrationPresented?: boolean
  deletionStatusToken?: string
}

/** The person whose role changes. Any one of the ids is enough. */
interface Named {
  /**
   * The ids are required but nullable, so the sender has to state which it lacks. A receiver must
   * not match null with null: a guest without an account would otherwise pass for the person in a
   * notice whose `accountUserId` is null.
   */
  participantId: string | null
  agoraUid: string | null
  accountUserId: string | null
}

/**
 * Here the ids may be missing altogether, not just null. `cameras-off-all` and `cameras-on-all`
 * use this shape too, and there an absent target is normal.
 */
interface ForPerson {
  targetParticipantId?: string | null
  targetAgoraUid?: string | null
  senderName?: string
}

/** What the room tells its pages. */
export interface RoomNotices
  extends ClinicRoomNotices, TranslationRoomNotices, OxaRoomNotices, CaptionRoomNotices {
  'halvo:pong': { t0: number; tServer: number; fleetHandoff: number }
  'server:draining': { handoff?: boolean; reason?: string }
  'realtime:status': {
    /**
     * The flags are independent, and an absent one reports nothing. Reading it as false would, for
     * example, show an adapter as unhealthy when the notice was about a paused link.
     */
    adapterEnabled?: boolean
    adapterHealthy?: boolean
    roomLinkPaused?: boolean
    roomUnavailable?: boolean
  }

  'meeting-state:join-saved': { joinAttemptId: number }
  'meeting-state:admission-required': { reason: string; joinAttemptId?: number }
  'meeting-state:force-disconnect': ForceDisconnect
  'meeting-state:participants-sync': RosterMessage
  'meeting-state:participant-joined': Partial<RoomParticipant> & { agoraUid: string; name: string }
  'meeting-state:participant-left': { agoraUid: string; participantId: string | null; reason?: string }
  'meeting-state:participant-renamed': { agoraUid: string; name: string; nameUpdatedAt: number }
  'meeting-state:participant-connection': {
    /**
     * A lost connection is not a departure, which has the notice `participant-left`. The type
     * doesn't tie `disconnectedAt` to the state, so go by `connectionState` and treat the time as
     * an extra.
     */
    agoraUid: string
    participantId: string | null
    connectionState: 'connected' | 'disconnected'
    disconnectedAt: number | null
  }
  'meeting-state:mic-state': { agoraUid: string; micMuted: boolean }
  'meeting-state:call-state': { agoraUid: string; callInterrupted: boolean }
  'meeting-state:cohost-changed': Named & { isCohost: boolean; screenShareBlocked?: boolean }
  'meeting-state:role-changed': Named & {
    /**
     * Effects of the new role come in the same notice, so a page can apply the role and its
     * permissions in one step. An absent flag leaves its permission unmentioned.
     */
    role: string
    sendingAllowed?: boolean
    screenShareBlocked?: boolean
    clearCohost?: boolean
  }
  'meeting-state:host-changed': {
    /**
     * Both hosts can be null, so the type covers a first host without a predecessor as well as the
     * loss of a host without a successor.
     */
    newHostParticipantId: string | null
    previousHostParticipantId: string | null
    newHostAgoraUid: string | null
    newHostAccountUserId: string | null
    newHostName: string | null
  }
  'meeting-state:sending-permission': { agoraUid: string; status: SendingStatus }
  'meeting-state:sending-permission-status': { agoraUid: string; name?: string; status: SendingStatus }
  'meeting-state:people-changed': Partial<
    Pick<
      MeetingSnapshot,
      | 'lockedParticipants'
      | 'greenRoomParticipants'
      | 'shadowBannedParticipants'
      | 'bannedParticipants'
      | 'watching'
      | 'brbParticipants'
      | 'spotlightedParticipants'
      | 'categoryAssignments'
    >
  >

  'meeting-state:session-changed': Partial<
    Pick<
      MeetingSnapshot,
      | 'sessionName'
      | 'sessionType'
      | 'isLaunchedStream'
      | 'webinarLaunchedAt'
      | 'webinarEndedAt'
      | 'lastWebinarEndedAt'
      | 'talkSince'
    >
  >
  /** The room's own button in the top bar was changed or removed. */
  'meeting-state:room-button-changed': { button: Record<string, unknown> }
  'meeting-state:session-reset': MeetingSnapshot
  'meeting-state:started-at': { meetingStartedAt: number; sessionId?: string }
  'meeting-state:webinar-ended': {
    keepRoles: string[]
    launchedAt: number | null
    webinarLaunchedAt: number | null
  }
  'meeting-state:ended': undefined
  'meeting-state:host-controls-changed': { hostControls: HostControls }
  'meeting-state:scene-changed': Pick<
    MeetingSnapshot,
    | 'activeSceneId'
    | 'activeSceneSince'
    | 'activeLayout'
    | 'activeSceneCanvasItems'
    | 'activeSceneBackgroundUrl'
  > & { sceneTransition?: SceneTransitionStyle }
  'meeting-state:stage-layout-changed': { stageLayout: SharedStageLayout }

  'meeting-state:element-added': StageElement & Scoped & { _replace?: boolean }
  'meeting-state:element-removed': Scoped & { elementId?: string; elementType?: string }
  'meeting-state:element-updated': Scoped & { elementId: string; config: Record<string, unknown> }
  'meeting-state:element-runtime-changed': Scoped & { elementId: string; data: Record<string, unknown> }
  'meeting-state:active-elements-sync': {
    /**
     * One list stands here and further lists stand in `roomStages`, one for each key. A page that
     * applies only this one keeps outdated elements on the other stages.
     */
    activeElements: StageElement[]
    roomStages: Record<string, StageElement[]>
    presenterKey?: string
  }
  'meeting-state:prompter-changed': { prompter: Record<string, unknown> | null }
  'meeting-state:prompter-request': { participantId?: string }

  'meeting-state:screen-share-changed': Scoped & { screenShare: ScreenShareState }
  'meeting-state:laser-pointer-changed': Scoped & { laserPointer: LaserPointerState }
  'laser-pointer:move': Scoped & LaserMove
  'meeting-state:annotation-start': Scoped & {
    /**
     * Has the type of an entry in the annotation state, so a page can add it to `strokes` as it
     * is. The request takes a loose record, so a stroke must be brought into this form before it
     * is passed on.
     */
    stroke: AnnotationState['strokes'][number]
    shareId: string | null
  }
  'meeting-state:annotation-point': Scoped & { strokeId: string; point: unknown }
  'meeting-state:annotation-end': Scoped & { strokeId: string }
  'meeting-state:annotation-erase': Scoped & { strokeId: string }
  'meeting-state:annotation-clear': Scoped
  'meeting-state:whiteboard-session-changed': Scoped & { whiteboardSession: WhiteboardState }

  'meeting-state:hand-raised': RaisedHand
  'meeting-state:raised-hands-changed': { raisedHands: RaisedHand[] }
  'meeting-state:force-muted': ForPerson & { forceMuteVersion: number; replay?: boolean; reason?: string }
  'meeting-state:force-mute-all': { muteAllVersion: number; senderName?: string }
  'meeting-state:force-mute-attendees': {
    /**
     * Two counters run side by side. `force-muted` carries only this one and `force-mute-all` only
     * the other, so a page must not compare across them. `self-unmuted` reports this version back,
     * which tells an unmute made under 4 from one made after 5.
     */
    forceMuteVersion: number
    muteAllVersion: number
    presentersToo?: boolean
  }
  'meeting-state:unmute-granted': ForPerson & { replay?: boolean }
  'meeting-state:unmute-granted-all': { senderName?: string }
  'meeting-state:camera-control': ForPerson & { action: 'force-off' | 'request-on'; replay?: boolean }
  'meeting-state:cameras-off-all': ForPerson
  'meeting-state:cameras-on-all': ForPerson

  'meeting-state:chat-message-broadcast': { meetingId: string; message: ChatRecord }
  'meeting-state:chat-message-rejected': { messageId: string; reason: string }
  'meeting-state:message-updated': { meetingId: string; message: ChatRecord }
  'meeting-state:chat-history-sync': { messages: ChatRecord[]; pinnedMessages?: ChatRecord[] }
  'meeting-state:chat-cleared': { clearedAt: number; featuredCommentUpdatedAt?: number }
  'meeting-state:comment-featured': Pick<MeetingSnapshot, 'featuredComment' | 'featuredCommentUpdatedAt'>
  'meeting-state:broadcast-message': {
    message: string
    target: string
    messageId: string
    /**
     * The request has no such field and no sender's name, so both are added on the way. The
     * message id is in the request too and can link the two.
     */
    sentAt: number
    senderName: string
  }
  'meeting-state:qa-changed': { folderId: string }

  'meeting-state:notes-changed': { notes?: unknown; processing?: boolean; error?: string | null }
  'meeting-state:transcript-segment': { segment?: { id: string; text: string; [field: string]: unknown } }

  'meeting-state:contract-share-changed': Scoped & { contractShare: Record<string, unknown> | null }
  'meeting-state:contract-share-view': Scoped &
    ContractPosition & {
      meetingId?: string
      /**
       * Not part of the request, so it is added on the way. It lets a page that gets two positions
       * out of order prefer the one at 1600 to the one at 1500.
       */
      at: number
      leaderName?: string
      leaderParticipantId?: string
    }
  'meeting-state:contract-signers-changed': { groupId: string; participantIds: string[] }
  'meeting-state:contract-proposals-changed': { version: number }
  'meeting-state:contracts-changed': { sessionId: string; copyId?: string }

  'meeting-state:recording-changed': RecordingState
  'meeting-state:livestream-changed': { isLiveStreaming: boolean }
  /** To managers: a host has ended these outside streams, or the platform's own. */
  'meeting-state:streams-ended': { converterIds: string[]; ownStream: boolean }
  'meeting-state:brand-kit-changed': { brandKit: Record<string, unknown> }
  'meeting-state:reaction-broadcast': {
    reaction: unknown
    agoraUid?: string
    userId?: string
    userName?: string
    /**
     * Takes its type from the snapshot by index, so the two can't drift apart. When it is absent,
     * a page has no new totals to apply.
     */
    reactionTotals?: MeetingSnapshot['reactionTotals']
  }
  'meeting-state:effect-broadcast': {
    effectId: string
    agoraUid?: string
    userId?: string
    userName?: string
  }
  'meeting-state:participant-reported': Person & { reason?: string; reporterName?: string }

  'meeting-state:action-denied': Refusal
  'meeting-state:hand-raise-rejected': Refusal
  'meeting-state:end-rejected': Refusal

  'breakout:session-updated': BreakoutSession
  'breakout:broadcast-message': { message: string; senderName?: string; sentAt: number }
  'breakout:help-resolved': { roomId: string; odId: string }
  'checkout:host-notice': Record<string, unknown>
  'auction:standing-changed': object
  /** To those who hold it: a lot has left the stage while people bid, and is not sold. */
  'auction:lot-paused': { item: string }
  /** To those who run the room: somebody has changed its library of elements. */
  'library:changed': object
  /** To the same people: somebody has changed the scenes of the workspace. */
  'scenes:changed': object
}

/**
 * The two failures are kept apart because they leave opposite states: after a failed block the
 * person may still be sending, after a failed release they may still be blocked.
 */
type SendingStatus = 'blocked' | 'allowed' | 'block_failed' | 'release_failed'

/**
 * Carried by three notices. Nothing in it names the request that was refused, so a page that gets
 * `action-denied` can't tell from the notice alone which press it belongs to.
 */
interface Refusal {
  reason?: string
  code?: string
  retryable?: boolean
}

/**
 * `keyof` includes inherited entries, so the names from the extended contracts count too.
 * 'join-meeting' isn't among them, because it is added only to `ClientToServerEvents`.
 */
export type RoomRequestName = keyof RoomRequests
export type RoomNoticeName = keyof RoomNotices
/**
 * Looks the entry up by name: for 'halvo:ping' the payload is `{ t0: number }` and the answer is
 * void. This relies on the entries of the map having both keys; a new one without `payload` or
 * `answer` stops this line or the next from compiling.
 */
export type RoomPayload<Name extends RoomRequestName> = RoomRequests[Name]['payload']
export type RoomAnswer<Name extends RoomRequestName> = RoomRequests[Name]['answer']

/**
 * Turns a request into a function of its payload and an optional callback. For
 * 'breakout:get-limit' that is a payload with the meeting id and a callback that takes `{ limit:
 * number }`. A handler has to check that the callback is there before calling it. 'join-meeting'
 * is joined on by hand because it takes three separate arguments instead of one payload.
 */
export type ClientToServerEvents = {
  [Name in RoomRequestName]: (payload: RoomPayload<Name>, answer?: (reply: RoomAnswer<Name>) => void) => void
} & {
  /** Enters the room's channel: meeting id, participant id, name. */
  'join-meeting': (meetingId: string, participantId: string, name: string) => void
}

/**
 * A handler gets one notice and no callback. For 'meeting-state:ended' the notice is undefined, so
 * its handler must not read fields from it. A new entry in `RoomNotices` appears here by itself.
 */
export type ServerToClientEvents = {
  [Name in RoomNoticeName]: (notice: RoomNotices[Name]) => void
}
