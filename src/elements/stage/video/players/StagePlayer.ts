import { isMobileRuntime } from '@/lib/platform/device'

/** What a player tells about itself. A report carries only what has changed. */
export interface PlayerReport {
  /** The player now takes commands. */
  isLoaded?: boolean
  /** 0 to 100. */
  volume?: number
  isMuted?: boolean
  lastAudibleVolume?: number
  duration?: number
  currentTime?: number
  isPlaying?: boolean
  isBuffering?: boolean
  ended?: boolean
  autoplayBlocked?: boolean
  /** A sentence for the translator; null when an earlier one no longer holds. */
  error?: string | null
  /** A periodic look at the position, which does not mean that anything has changed. */
  sample?: boolean
  /** The browser has paused it by itself, since nobody sees this page. */
  isUnseen?: boolean
}

export type ReportPlayer = (report: PlayerReport) => void

/** A file in the page's own video element, or the player of a hosting service. */
export interface StagePlayer {
  play: () => void
  pause: () => void
  seekTo: (seconds: number) => void
  setMuted: (isMuted: boolean) => void
  setVolume: (volume: number) => void
  /** The position right now, where that is known better than from the last report. */
  position?: () => number
  /** False while it seeks or waits for data, when another jump would only make it wait longer. */
  isSteady?: () => boolean
}

/** Whether a pause is the browser's: on computers it pauses silent videos of a hidden page, and plays all others on. */
export const isPausedUnseen = (isSilent: boolean) => isSilent && document.hidden && !isMobileRuntime()

export const DEFAULT_AUDIBLE_VOLUME = 50

/** The first of two volumes that can be heard. */
export const pickAudibleVolume = (volume: number, fallback: number): number =>
  [volume, fallback].find((candidate) => candidate > 0) ?? DEFAULT_AUDIBLE_VOLUME
