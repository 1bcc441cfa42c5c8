import { SESSION_ID_PATTERN } from '@protocol/room/records'

export interface SessionStart {
  readonly startedAt: number
  readonly sessionId: string
}

/** The newest start of the room's session; anything older or without a proper id changes nothing. */
export function mergeSessionStart(
  current: SessionStart | null,
  startedAt: number | null | undefined,
  sessionId: unknown,
): SessionStart | null {
  if (!startedAt || typeof sessionId !== 'string' || !SESSION_ID_PATTERN.test(sessionId)) return current
  return current && startedAt <= current.startedAt ? current : { startedAt, sessionId }
}

/** Whether an end notice means another launch of the webinar than the one that runs here. */
export function isOtherWebinarLaunch(
  event: { launchedAt?: unknown } | null | undefined,
  currentLaunchedAt: unknown,
): boolean {
  const [ended, current] = [Number(event?.launchedAt), Number(currentLaunchedAt)]
  return !!ended && !!current && ended !== current
}

/** A promotion this soon after the host's invitation to speak counts as its result. */
export const PRESENTER_INVITE_WINDOW_MS = 30_000
