import { rememberExitFeedbackName, rememberExitOfPatient } from '@/entry/links/exit/exitFeedbackName'
import { rememberMeetingJoin } from '@/entry/links/exit/rejoinMemory'
import { wait } from '@/lib/async/wait'
import { unsavedWork } from '@/lib/guards/unsavedWork'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { forgetAdmission, forgetPrejoin } from '../../gate/prejoinMemory'
import { isPatient } from '../../state/isPatient'
import { LEAVE_NAVIGATION_TIMEOUT_MS, leaveStepsOf, type LeaveStage } from '../../state/leaveSteps'
import type { Studio } from '../../state/Studio'
import { studioPart } from '../../state/studioPart'
import { HANDOFF_THANKS_PATH, roomExitUrl, roomLocationOf, studioExitUrl } from '../routing/exitAddresses'
import { attempt } from './attempt'
import { finishTranscript } from './finishTranscript'
import { saveSession } from './saveSession'

const LEAVE_CHANNEL_TIMEOUT_MS = 3_000
const LEAVE_SOCKET_TIMEOUT_MS = 2_000
/** Whoever has saved may go on writing at once. */
const EDITORS_IDLE_MS = 2_000
const EDITORS_ASKED_EVERY_MS = 250

export interface LeaveOptions {
  /** Wins over every other rule. */
  destination?: string | null
  /** Go to the room's own exit address, if it has one. */
  useExitUrl?: boolean
  /** Wait for the last captions and close the transcript. */
  finalizeSharedSession?: boolean
  /** After this time the page moves on, whatever step still hangs. */
  navigationTimeoutMs?: number
  leftOnPurpose?: boolean
  endedByHost?: boolean
  revokeWaitingRoomAdmission?: boolean
  /**
   * The person continues the session on another device. Nothing is saved, stopped or forgotten
   * here.
   */
  movedScreens?: boolean
  /** A later call can't change the destination. */
  keepDestination?: boolean
  /** Stay on the page, off the air, until what is being written in an editor was saved or discarded. */
  awaitsEditors?: boolean
}

function destinationOf(studio: Studio, { destination, useExitUrl }: LeaveOptions): string {
  const { isSpecialist, room } = studio.entry.get()
  if (destination) return destination
  if (isSpecialist) return HANDOFF_THANKS_PATH
  return (useExitUrl && roomExitUrl(room.record)) || '/'
}

function timeoutOf({ navigationTimeoutMs: ms = LEAVE_NAVIGATION_TIMEOUT_MS }: LeaveOptions): number {
  return Number.isFinite(ms) && ms >= 0 ? ms : LEAVE_NAVIGATION_TIMEOUT_MS
}

/** Runs all steps of a leave in order. If one of them hangs, a timer moves on to the next page. */
class Leave {
  readonly #studio: Studio
  readonly #options: LeaveOptions
  /** Copied at the start, because features remove their steps when the page is unmounted. */
  readonly #steps
  #destination: string
  #watchdog: { deadline: number; timer: ReturnType<typeof setTimeout> } | null = null
  #navigation: Promise<void> | null = null

  constructor(studio: Studio, options: LeaveOptions) {
    this.#studio = studio
    this.#options = options
    this.#steps = [...leaveStepsOf(studio)]
    this.#destination = destinationOf(studio, options)
  }

  async run(label: string): Promise<void> {
    const studio = this.#studio
    const { endedByHost = false, finalizeSharedSession = false, movedScreens } = this.#options
    this.#arm(timeoutOf(this.#options))
    const isWriting = this.#options.awaitsEditors === true && unsavedWork.size > 0
    studio.leaving.set({ at: 'leaving', endedByHost, destination: this.#destination, isWriting })
    // Off the air first: saving may take seconds.
    void attempt(label, studio.media.get().beginTeardown)
    void this.#runSteps('capture')
    void attempt(label, () => this.#closeEntry())

    if (!movedScreens)
      await attempt(label, () => saveSession(studio, { awaitsCaptions: finalizeSharedSession }))
    if (finalizeSharedSession) await attempt(label, () => finishTranscript(studio))
    if (!movedScreens) await this.#runSteps('streams')
    await this.#runSteps('release')
    await attempt('agora leaveChannel failed', studio.media.get().leaveChannel, LEAVE_CHANNEL_TIMEOUT_MS)
    await this.#navigate()
  }

  /** A second call starts nothing, but may ask for less patience. */
  hurry(options: LeaveOptions): void {
    const timeoutMs = timeoutOf(options)
    if (!this.#watchdog || timeoutMs >= LEAVE_NAVIGATION_TIMEOUT_MS) return
    const { keepDestination, leftOnPurpose } = this.#options
    if (!keepDestination && !leftOnPurpose) this.#destination = destinationOf(this.#studio, options)
    this.#arm(Math.min(timeoutMs, this.#watchdog.deadline - Date.now()))
  }

  #arm(delayMs: number): void {
    clearTimeout(this.#watchdog?.timer)
    this.#watchdog = {
      deadline: Date.now() + delayMs,
      timer: setTimeout(() => void this.#navigate(), delayMs),
    }
  }

  async #runSteps(stage: LeaveStage): Promise<void> {
    const steps = this.#steps.filter((step) => step.stage === stage)
    await Promise.all(steps.map(({ failure, run }) => attempt(failure, run)))
  }

  /** Stores in this tab what the exit page and a return to the room need, and forgets the rest. */
  #closeEntry(): void {
    const { leftOnPurpose, endedByHost, revokeWaitingRoomAdmission, movedScreens } = this.#options
    const { room, requestedRoom, name, search } = this.#studio.entry.get()
    const rooms = [room.key, requestedRoom, room.documentId].filter(Boolean)
    if (leftOnPurpose) this.#studio.room.get().beginDeliberateLeave()
    rememberMeetingJoin({ ...roomLocationOf(this.#studio), credentialSearch: search, name })
    rememberExitFeedbackName(room.key, name)
    if (isPatient(this.#studio.entry.get())) rememberExitOfPatient(room.key)
    if (!movedScreens) forgetPrejoin({ returnsTo: endedByHost ? rooms : [] })
    if (leftOnPurpose || revokeWaitingRoomAdmission || endedByHost) forgetAdmission(rooms)
  }

  #navigate(): Promise<void> {
    return (this.#navigation ??= this.#sayGoodbyeAndGo())
  }

  async #awaitEditors(): Promise<void> {
    const { leaving } = this.#studio
    const state = leaving.get()
    if (state.at !== 'leaving' || !state.isWriting) return
    const notice = toast.info(translate('You are no longer in this session.'), {
      description: translate('What you are writing is still here. Save it before you go on.'),
      duration: Infinity,
    })
    for (let idleMs = 0; idleMs < EDITORS_IDLE_MS; idleMs += EDITORS_ASKED_EVERY_MS) {
      await wait(EDITORS_ASKED_EVERY_MS)
      if (unsavedWork.size > 0) idleMs = 0
    }
    toast.dismiss(notice)
    leaving.set({ ...state, isWriting: false })
  }

  async #sayGoodbyeAndGo(): Promise<void> {
    const { room, gate } = this.#studio
    const leaveSocket = () =>
      room.get().leaveMeetingStateSocket({ leftOnPurpose: this.#options.leftOnPurpose })
    await attempt('[Leave] Room socket leave failed:', leaveSocket, LEAVE_SOCKET_TIMEOUT_MS)
    clearTimeout(this.#watchdog?.timer)
    this.#watchdog = null
    await this.#awaitEditors()
    const destination = this.#destination
    // Another site could send this tab back into the room. The person would then be on camera
    // without having pressed Join.
    if (!destination.startsWith('/')) forgetPrejoin()
    if (await attempt('Navigation failed during leave flow:', () => gate.navigate(destination))) return
    await attempt('Navigation fallback failed during leave flow:', () => window.location.assign(destination))
  }
}

const leaveOf = studioPart((): { running: Leave | null } => ({ running: null }))

/** Takes this person out of the room and on to the next page. `label` heads the log of a step that fails. Never rejects. */
export async function leaveStudio(studio: Studio, label: string, options: LeaveOptions = {}): Promise<void> {
  const leave = leaveOf(studio)
  if (leave.running) return leave.running.hurry(options)
  leave.running = new Leave(studio, options)
  await leave.running.run(label)
}

/** The person pressed Leave. */
export function leaveOnPurpose(studio: Studio, label = 'Error leaving the session:'): Promise<void> {
  const destination = studio.entry.get().isSpecialist ? null : studioExitUrl(studio, 'left')
  return leaveStudio(studio, label, { leftOnPurpose: true, destination })
}
