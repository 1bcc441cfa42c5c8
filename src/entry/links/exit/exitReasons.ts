/** Live pages and the exit page use different names for these reasons. */
const EXIT_REASON_ALIASES: Readonly<Record<string, string>> = {
  removed_by_host: 'removed',
  banned_by_host: 'banned',
  meeting_ended: 'ended',
  webinar_ended: 'webinar-ended',
}

/** After these the exit page offers the way back in. */
const REJOINABLE_EXIT_REASONS: ReadonlySet<string> = new Set([
  'left',
  'opened-elsewhere',
  'removed',
  'rate_limited',
  'session_state_unavailable',
  'visit_state_recovering',
])

export const toExitReason = (reason: string): string =>
  Object.hasOwn(EXIT_REASON_ALIASES, reason) ? (EXIT_REASON_ALIASES[reason] ?? reason) : reason

export const isRejoinableExitReason = (reason: string): boolean =>
  REJOINABLE_EXIT_REASONS.has(toExitReason(reason))
