import type { AnyRecord } from '@protocol/fields'
import type { StageLayoutId } from '@protocol/room/records'
import type { StageControls } from '@/elements/stage/stageControls'
import type { WaitingRoomEntry } from '@/entry/waiting-room/host/waitingList'
import type { BreakoutPerson, BreakoutPlan } from '@/realtime/room/client/actions/RoomActions'

/** A scene, a brand kit or an element, as far as the assistant needs to know it. */
export interface NamedRecord {
  id?: string
  _id?: string
  name?: string
}

export interface OxaElement extends NamedRecord {
  type: string
  title?: unknown
}

interface SwitchOutcome {
  ok: boolean
  warning?: string
  /** "busy", "loading" or another code. */
  reason?: string
}

/**
 * What the assistant can read and do on the host's page. Operations use the same controls as the
 * host, and `settleOxaOutcome` judges their answers. Facts are read at the moment of use.
 */
export interface StudioCapabilities {
  readonly isWebinarLike: boolean
  /** Attendees cannot speak until they are promoted. */
  readonly isAudienceOnly: boolean
  readonly audienceFollowsLayout: boolean
  sendToStage(participantId: string, name: string): unknown
  sendBackstage(participantId: string, name: string): unknown
  stopScreenShare(sharer: { participantId: string; rawUid?: string; name: string }): unknown
  setLaserDisabled(isDisabled: boolean): unknown
  setWaitingRoom(isOn: boolean): Promise<SwitchOutcome>
  setMeetingLocked(isLocked: boolean): Promise<SwitchOutcome>

  readonly layout: string
  selectLayout(layoutId: StageLayoutId): unknown
  readonly scenes: readonly NamedRecord[]
  readonly sceneId: string | null
  applyScene(sceneId: string, scene: NamedRecord): unknown
  readonly brandKits: readonly NamedRecord[]
  readonly brandKit: AnyRecord | null
  applyBrandKit(kit: NamedRecord): unknown

  /** The room's library. */
  readonly elements: readonly OxaElement[]
  /** What is on stage, by kind. */
  readonly activeElements: Readonly<Partial<Record<string, OxaElement>>>
  activateElement(element: OxaElement): unknown
  /** "removed" or "already_off". Any other answer means that it isn't certain. */
  deactivateElement(element: OxaElement): Promise<string>
  /** Saves a new element and puts it on stage; rejects with the reason when either fails. */
  createElement(element: { type: string; name: string; data: AnyRecord }): Promise<unknown>
  readonly controls: StageControls

  readonly isStartingRecording: boolean
  /** False when it did not start. */
  startRecording(): Promise<boolean>
  stopRecording(): unknown
  pauseRecording(): unknown
  resumeRecording(): unknown
  readonly isLive: boolean
  /** A destination is starting or running. */
  readonly streamsActive: boolean
  readonly canGoLive: boolean
  goLive(): unknown
  stopLive(): unknown
  readonly webinarStarted: boolean
  startWebinar(): unknown
  /** True when it has ended. */
  endWebinar(): Promise<boolean | undefined>
  endMeetingForAll(): unknown

  readonly waiting: readonly WaitingRoomEntry[]
  admit(guestId: string): unknown
  admitAll(
    guestIds?: readonly string[],
  ): Promise<{ count?: number; notWaiting?: number; code?: string; message?: string }>
  deny(guestId: string): unknown

  readonly breakoutPeople: readonly BreakoutPerson[]
  readonly breakoutRoomLimit: number
  startBreakouts(plan: BreakoutPlan): unknown
  endBreakouts(): unknown
  breakoutBroadcast(message: string): unknown
}
