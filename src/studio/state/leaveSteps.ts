import type { Studio } from './Studio'
import { studioPart } from './studioPart'

/** By then the page moves on, whatever step of the leave still hangs. */
export const LEAVE_NAVIGATION_TIMEOUT_MS = 10_000

/**
 * When a step of the leave runs: "capture" at once, to take something off the air; "streams" after the session is
 * saved, unless it goes on elsewhere; "release" just before the media channel is left.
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

/** Adds a step to the leave; gives back the function that takes it out. */
export function onLeave(studio: Studio, step: LeaveStep): () => void {
  const steps = leaveStepsOf(studio)
  steps.add(step)
  return () => void steps.delete(step)
}
