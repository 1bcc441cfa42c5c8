/*
 * Runs one attendee's stay from start() to a single end. A seat or media token that appears in the
 * shared state reaches #follow, which asks for a token or joins the room, while browser events and
 * the room's callbacks feed the same askers. Both leave and goTo finish in #end, which aborts the
 * one signal that the room, the page listeners and the token runs share. Until start() has been
 * called, no state change is followed and askForSeat does nothing.
 */
import type { QuestionDraft } from '@/audience/questions/audience/submitAudienceQuestion'
import { canonicalRoomPath } from '@/entry/links/exit/canonicalRoomPath'
import { rememberExitFeedbackName } from '@/entry/links/exit/exitFeedbackName'
import { buildExitPageUrl } from '@/entry/links/exit/exitPageUrl'
import { isRejoinableExitReason } from '@/entry/links/exit/exitReasons'
import { rememberMeetingJoin } from '@/entry/links/exit/rejoinMemory'
import { rememberExitRegistrationToken } from '@/entry/links/registration/exitRegistrationToken'
import { createStillWanted } from '@/lib/async/stillWanted'
import { withDeadline } from '@/lib/async/withDeadline'
import { createLive, createLiveRecord } from '@/lib/live/Live'
import { logger } from '@/lib/logging/logger'
import { releaseMeetingWakeLock } from '@/lib/platform/wakeLock'
import { clearRoomAdmissionGrants, getLiveAdmissionGrant } from '@/realtime/room/credentials/admissionGrants'
import { dropViewerReturnSnapshot, saveViewerReturnSnapshot } from '../identity/returnSnapshot'
import { readViewerAdmissionToken, sendViewerLeaveBeacon } from '../identity/viewerCredentials'
import { forgetViewerPrejoin } from '../identity/viewerSession'
import { type ViewerEnd, ViewerRoom } from '../room/ViewerRoom'
import { forgetPassedPrejoin } from '../waiting-room/waitingRoomLink'
import { followAdmission, seatExitUrl } from './followAdmission'
import { followMediaToken } from './followMediaToken'
import type { Attendee, ViewerSession, ViewerSessionState } from './ViewerSession'

const LEAVE_NAVIGATION_TIMEOUT_MS = 4_000
/**
 * For these reasons #end marks the beacon as a leave on purpose. Others, such as
 * 'opened-elsewhere' or 'rate_limited', send it without the mark.
 */
const LEFT_ON_PURPOSE_REASONS = ['left', 'removed', 'removed_by_host', 'banned', 'banned_by_host']
/** The application signs these people out by itself. */
const ACCOUNT_REASONS = ['signed_out', 'account_deletion']

/** What a session needs of the page around it. */
export interface PageHandlers {
  navigate: (address: string, options: { replace: boolean }) => void
  renewIdentity: () => boolean
}

/** An attendee's stay at one room: gets in, keeps the seat, and leaves once, whoever decides it. */
export class OpenViewerSession implements ViewerSession {
  readonly attendee: Attendee
  readonly room: ViewerRoom
  readonly renewIdentity: () => boolean
  readonly state = createLiveRecord<ViewerSessionState>({
    seat: null,
    mediaToken: null,
    tokenWait: null,
    obstacle: null,
    isLeaving: false,
  })
  /** What was typed and not sent. It outlives the panels, which are gone while a stream pauses. */
  readonly typed = { message: createLive(''), question: createLive<Partial<QuestionDraft>>({}) }
  readonly #page: PageHandlers
  readonly #life = new AbortController()
  readonly #tokenRuns = createStillWanted(this.#life.signal)
  /**
   * Stays a no-op at a meeting, which has no seat to ask for, so callers needn't check the kind of
   * room.
   */
  #askForSeat = () => {}
  #leaveMedia: (() => Promise<void>) | null = null
  /**
   * Stays true once set, even if the seat is lost later. Without it, a tab that never got in would
   * save a snapshot.
   */
  #wasAdmitted = false
  /** The tab was closed, and its admission token was removed. */
  #isClosed = false

  constructor(attendee: Attendee, page: PageHandlers) {
    this.attendee = attendee
    this.#page = page
    this.renewIdentity = page.renewIdentity
    const { roomId, webinarId } = attendee
    this.room = new ViewerRoom({
      attendee,
      signal: this.signal,
      // Read at each call, so that a token stored after construction is used.
      readProofs: () => ({
        admissionToken: readViewerAdmissionToken(roomId, webinarId),
        admissionGrant: getLiveAdmissionGrant(roomId),
      }),
      onDoorChanged: this.askDoor,
      onSourceChanged: this.askForSeat,
      onEnd: (end) => this.#followEnd(end),
    })
  }

  get signal(): AbortSignal {
    return this.#life.signal
  }

  readonly wasAdmitted = (): boolean => this.#wasAdmitted

  /** Begins asking for a seat. Call the answer when the page ends. */
  start(): () => void {
    const { signal, state, attendee } = this
    // `before` moves on ahead of #follow, so that a patch made during #follow is compared with the
    // newest state and not with an outdated one.
    let before = state.get()
    state.subscribe(() => {
      const [last, now] = [before, state.get()]
      before = now
      this.#follow(now, last)
    })
    // The subscription above must exist by now, or a first seat could go unnoticed. A meeting asks
    // for its media token at once; a webinar waits until #follow sees a seat.
    if (attendee.isWebinar) this.#askForSeat = followAdmission(this)
    else this.#askForToken()

    window.addEventListener('online', this.askForSeat, { signal })
    // The event also fires on an ordinary load, with `persisted` false. Only a page that comes
    // back from the browser's back/forward cache has to be opened again.
    window.addEventListener('pageshow', ({ persisted }) => persisted && this.#openAgain(), { signal })
    window.addEventListener('pagehide', () => this.#closePage(), { signal })
    document.addEventListener('visibilitychange', () => document.hidden && this.#saveForReturn(), { signal })
    return () => this.#end()
  }

  /** Sets how the media channel is left. Call the answer to take that back. */
  onLeave(leaveMedia: () => Promise<void>): () => void {
    this.#leaveMedia = leaveMedia
    return () => (this.#leaveMedia = null)
  }

  /** Sends the next heartbeat now. */
  readonly askForSeat = (): void => this.#askForSeat()

  /** Asks the door again, after a change or an answer to its question; the picture stays. */
  readonly askDoor = (): void => {
    this.#askForSeat()
    // A webinar without a seat asks for no token here, because #follow does so when the seat
    // comes.
    if (!this.attendee.isWebinar || this.state.get().seat) this.#askForToken()
  }

  readonly goTo: ViewerSession['goTo'] = (address, options = { replace: true }) => {
    if (this.signal.aborted) return
    dropViewerReturnSnapshot(this.attendee.roomId)
    this.#end()
    this.#page.navigate(address, options)
  }

  /** The one way out of a session. The first reason wins. */
  readonly leave = async (reason = 'left', end?: ViewerEnd): Promise<void> => {
    if (this.signal.aborted) return
    const { roomId, roomInput, webinarId } = this.attendee
    // The exit address is built while the session still runs. An end reported by the room takes
    // precedence over its current run.
    const exitUrl = this.#prepareExit(reason, end ?? this.room.currentRun())
    dropViewerReturnSnapshot(roomId)
    forgetViewerPrejoin([roomInput, roomId, webinarId])
    forgetPassedPrejoin(webinarId || roomInput)
    // Started here but awaited only after #end, so that a slow media channel doesn't hold up the
    // goodbye or the beacon.
    const mediaLeft = this.#leaveMedia?.().catch((error: unknown) =>
      logger.warn('[Viewer] leaveChannel failed during leave:', error),
    )
    if (reason !== 'rate_limited') this.room.sayGoodbye()
    this.#end(LEFT_ON_PURPOSE_REASONS.includes(reason))
    if (this.attendee.isWebinar) clearRoomAdmissionGrants(roomId)
    await withDeadline(Promise.resolve(mediaLeft), LEAVE_NAVIGATION_TIMEOUT_MS)
    // Being rate limited keeps the history entry, so the Back button leads to the room again.
    this.#page.navigate(exitUrl, { replace: reason !== 'rate_limited' })
  }

  #askForToken(): void {
    followMediaToken(this, this.#tokenRuns.begin())
  }

  #follow(now: ViewerSessionState, last: ViewerSessionState): void {
    if (now.isLeaving) return
    if (now.seat && !last.seat) this.#askForToken()
    if (!now.seat && last.seat) this.#tokenRuns.end()
    // Seats are compared as objects: a new seat object counts as new proof even if its fields are
    // equal. A change that leaves neither seat nor token joins nothing.
    const hasNewProof = now.seat !== last.seat || now.mediaToken !== last.mediaToken
    if (!hasNewProof || !(now.seat ?? now.mediaToken)) return
    this.#wasAdmitted = true
    this.room.join()
  }

  #followEnd(end: ViewerEnd): void {
    const { reason } = end
    if (ACCOUNT_REASONS.includes(reason)) return
    // A registered attendee whose seat moved to another device goes to the seat's own exit
    // address; without a registration the exit page gives 'opened-elsewhere' as the reason.
    if (reason !== 'joined-from-another-device') void this.leave(reason, end)
    else if (this.attendee.registrationToken) this.goTo(seatExitUrl(this))
    else void this.leave('opened-elsewhere', end)
  }

  isLiveStream(): boolean {
    return this.attendee.isLiveStream || this.room.isLiveStream()
  }

  /** Remembers what the exit page needs to offer the way back, and returns its address. */
  #prepareExit(reason: string, run: Pick<ViewerEnd, 'sessionId' | 'runStartMs'>): string {
    const { roomId, webinarId, isWebinar, meetingId, name, registrationToken } = this.attendee
    const { pathname, search } = window.location
    const join = { pathname, search, roomKey: roomId, isGuest: true, name }
    rememberMeetingJoin(join)
    rememberExitFeedbackName(roomId, name)
    if (isRejoinableExitReason(reason))
      rememberExitRegistrationToken(roomId, registrationToken, canonicalRoomPath(join))
    // With webinarId 'w1' and meetingId 'm1', the page gets 'w1' as meeting and 'm1' as room
    // document. Without a webinar both are 'm1'.
    const ids = { meetingId: webinarId || meetingId, roomDocumentId: meetingId }
    const kind = { isMeeting: !isWebinar, isLiveStream: this.isLiveStream() }
    return buildExitPageUrl({ ...join, ...run, ...ids, reason, ...kind })
  }

  /** Browsers report a page as hidden once more after they have closed it. */
  #saveForReturn(): void {
    // After #closePage a webinar's admission token is gone from session storage, so a second save
    // would replace the good snapshot with one that lacks it.
    if (this.#wasAdmitted && !this.#isClosed)
      saveViewerReturnSnapshot(this.attendee.roomId, this.attendee.webinarId)
  }

  #openAgain(): void {
    // Allows snapshots again. The door is asked too, since closing a webinar page gave up its
    // admission token.
    this.#isClosed = false
    this.askDoor()
  }

  #closePage(): void {
    // Must precede the beacon, which removes the admission token that the snapshot copies.
    this.#saveForReturn()
    this.#isClosed = true
    if (this.attendee.isWebinar) sendViewerLeaveBeacon(this.attendee)
  }

  #end(leftOnPurpose = false): void {
    if (this.signal.aborted) return
    // Aborting also removes the page listeners, so the navigation that follows can't send a second
    // beacon or save a snapshot through #closePage.
    this.#life.abort()
    this.state.patch({ isLeaving: true })
    releaseMeetingWakeLock()
    if (this.attendee.isWebinar) sendViewerLeaveBeacon(this.attendee, { leftOnPurpose })
  }
}
