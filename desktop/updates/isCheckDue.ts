/*
 * Decides by the clock alone whether a check may run; the caller rules out meetings and checks
 * already running.
 */
import type { UpdateCheckReason } from './UpdateControls'

/**
 * Also used by the timer that starts the first check, so both waits stay equal.
 */
export const UPDATE_CHECK_STARTUP_DELAY_MS = 12_000
const UPDATE_CHECK_FOCUS_COOLDOWN_MS = 120_000
const UPDATE_CHECK_SETTINGS_COOLDOWN_MS = 15_000

interface CheckTimes {
  nowMs: number
  /** 0 before the first check. */
  lastCheckAtMs: number
  readyAtMs: number
}

/** Whether enough time has passed for a check that was asked for this reason. */
export function isCheckDue(
  reason: UpdateCheckReason,
  { nowMs, lastCheckAtMs, readyAtMs }: CheckTimes,
): boolean {
  const isFirst = lastCheckAtMs === 0
  const sinceLast = nowMs - lastCheckAtMs
  switch (reason) {
    case 'startup':
      return isFirst
    case 'interval':
      // The cooldown only keeps the four-hour timer from repeating a check made moments before.
      return isFirst || sinceLast >= UPDATE_CHECK_FOCUS_COOLDOWN_MS
    case 'focus':
      // Before any check has counted, a return to the app can't overtake the startup delay.
      return isFirst
        ? nowMs - readyAtMs >= UPDATE_CHECK_STARTUP_DELAY_MS
        : sinceLast >= UPDATE_CHECK_FOCUS_COOLDOWN_MS
    case 'settings':
      return isFirst || sinceLast >= UPDATE_CHECK_SETTINGS_COOLDOWN_MS
    case 'deferred':
    case 'manual':
      return true
  }
}
