import type { Studio } from './Studio'
import { studioPart } from './studioPart'

/** After this time the page leaves, even if a step still hangs. */
export const LEAVE_NAVIGATION_TIMEOUT_MS = 10_000

/**
 * When a step runs. "capture": at once, for what must stop being sent. "streams": after the session
 * is saved, unless it continues on another device. "release": just before the page leaves the media
 * channel.
 */
export type LeaveStage = 'capture' | 'streams' | 'release'

export interface LeaveStep {
  stage: LeaveStage
  /** What the log says when the step fails. The leave goes on. */
  failure: string
  run: () => unknown
}

/** What features want done when the page leaves its room. */
export const leaveStepsOf = studioPart(() => new Set<LeaveStep>())

/** Adds a step to the leave; returns the function that takes it out. */
export function onLeave(studio: Studio, step: LeaveStep): () => void {
  const steps = leaveStepsOf(studio)
  steps.add(step)
  return () => void steps.delete(step)
}
