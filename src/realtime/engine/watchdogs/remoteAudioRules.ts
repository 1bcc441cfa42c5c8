import { SILENT_OUTPUT_TICKS } from '../timings'

/** Ticks in a row without new bytes, or with a muted track, that make a stall. */
const STALL_TICKS = 3
const MISSING_TRACK_TICKS = 2
const REPLAYS_MAX = 3
const RESUBSCRIBES_MAX = 2
export const RESUBSCRIBE_STEP_MS = 15_000
const START_OVER_MS = 120_000

/** Counts the ticks in which the received bytes did not move. A counter that shrank belongs to a new stream. */
export function trackByteStall(facts: {
  receiveBytes: number | undefined
  previousReceiveBytes: number | undefined
  previousByteStallTicks: number
}) {
  const { receiveBytes, previousReceiveBytes, previousByteStallTicks } = facts
  if (typeof receiveBytes !== 'number')
    return { byteStallTicks: previousByteStallTicks, previousReceiveBytes }
  const byteStallTicks = receiveBytes === previousReceiveBytes ? previousByteStallTicks + 1 : 0
  return { byteStallTicks, previousReceiveBytes: receiveBytes }
}

/** What the watchdog remembers of one remote's sound. */
export interface AudioTrouble {
  plays: number
  resubscribes: number
  isRecovering: boolean
  nextRecoveryAt: number
  mutedTicks: number
  byteStallTicks: number
  lastReceiveBytes: number | undefined
  missingTrackTicks: number
  /** Ticks in which sound arrived and the player gave none. */
  silentTicks: number
}

export const NO_TROUBLE: Readonly<AudioTrouble> = {
  plays: 0,
  resubscribes: 0,
  isRecovering: false,
  nextRecoveryAt: 0,
  mutedTicks: 0,
  byteStallTicks: 0,
  lastReceiveBytes: undefined,
  missingTrackTicks: 0,
  silentTicks: 0,
}

export interface AudioFacts {
  isGone: boolean
  isRendering: boolean
  /** The sender is making sound right now. */
  isAudible: boolean
  isMobile: boolean
  /** All remote sound is flat, or muted by a phone call. */
  isFlatline: boolean
  isInterrupted: boolean
  now: number
}

export type AudioRemedy = 'healthy' | 'wait' | 'replay' | 'restart-player' | 'resubscribe' | 'start-over'

/** Whether a subscribed track gets no frames. */
export const isAudioStalled = (trouble: AudioTrouble, { isGone, isInterrupted }: AudioFacts): boolean =>
  !isGone && !isInterrupted && Math.max(trouble.byteStallTicks, trouble.mutedTicks) >= STALL_TICKS

/** The mildest step that may bring a remote's sound back. */
export function chooseAudioRemedy(trouble: AudioTrouble, facts: AudioFacts): AudioRemedy {
  const { isGone, isRendering, isFlatline, now } = facts
  const isStalled = isAudioStalled(trouble, facts)
  const isSilent = trouble.silentTicks >= SILENT_OUTPUT_TICKS
  const isPlaying = !isGone && isRendering
  // On a computer, the stage stops tracks on purpose, so a track that does not play is no fault.
  const isMissing = trouble.missingTrackTicks >= MISSING_TRACK_TICKS
  if (!facts.isMobile && !isPlaying && !isStalled && !isMissing) return 'wait'
  if (isFlatline && !isGone && trouble.byteStallTicks > 0 && trouble.mutedTicks < STALL_TICKS) return 'wait'
  if (isPlaying && !isStalled && !isSilent) return 'healthy'
  if (isSilent && !isStalled && !facts.isAudible) return 'wait'
  if (!isGone && !isStalled && trouble.plays < REPLAYS_MAX) return isSilent ? 'restart-player' : 'replay'
  if (trouble.isRecovering) return 'wait'
  if (trouble.resubscribes < RESUBSCRIBES_MAX) return now >= trouble.nextRecoveryAt ? 'resubscribe' : 'wait'
  return now - trouble.nextRecoveryAt >= START_OVER_MS ? 'start-over' : 'wait'
}
