import { numberOrNull } from '@protocol/fields'
import type { HostControls } from '@protocol/room/records'
import { textOrNull } from '../fields'

/** Where a copy of the host controls stands in the order in which the server issued them. */
export interface HostControlsOrder {
  readonly sessionId: string | null
  /** 0 while unknown. */
  readonly sessionStartedAt: number
  /** Null until a copy carried one. */
  readonly waitingRoomRevision: number | null
  readonly revision: number | null
}

export const EMPTY_HOST_CONTROLS_ORDER: HostControlsOrder = Object.freeze({
  sessionId: null,
  sessionStartedAt: 0,
  waitingRoomRevision: null,
  revision: null,
})

export type HostControlsVerdict =
  | { readonly isTaken: true; readonly order: HostControlsOrder }
  | { readonly isTaken: false; readonly because: 'older-session' | 'out-of-order' }

/** The order of a copy. If the copy names no session, the session of its message counts. */
export function readHostControlsOrder(
  controls: Partial<HostControls>,
  session: { sessionId?: unknown; sessionStartedAt?: unknown } = {},
): HostControlsOrder {
  return {
    sessionId: textOrNull(controls.__policySessionId) ?? textOrNull(session.sessionId),
    sessionStartedAt: Number(controls.__policySessionStartedAt) || Number(session.sessionStartedAt) || 0,
    waitingRoomRevision: numberOrNull(controls.__waitingRoomPolicyRevision),
    revision: numberOrNull(controls.__policyRevision),
  }
}

/** A mark is behind when it is lower, or absent where one is known already. */
const compareMarks = (incoming: number | null, current: number | null) =>
  current === null ? 0 : Math.sign((incoming ?? Number.NEGATIVE_INFINITY) - current)

function isOlder(incoming: HostControlsOrder, current: HostControlsOrder): boolean {
  const lead =
    compareMarks(incoming.waitingRoomRevision, current.waitingRoomRevision) ||
    compareMarks(incoming.revision, current.revision)
  return lead < 0
}

const highest = (mark: number | null, other: number | null) =>
  mark === null || other === null ? (mark ?? other) : Math.max(mark, other)

function advance(current: HostControlsOrder, incoming: HostControlsOrder): HostControlsOrder {
  const hasAdvanced = (incoming.waitingRoomRevision ?? 0) > (current.waitingRoomRevision ?? 0)
  const revision = highest(incoming.revision, current.revision)
  return {
    sessionId: incoming.sessionId ?? current.sessionId,
    sessionStartedAt: Math.max(incoming.sessionStartedAt, current.sessionStartedAt),
    waitingRoomRevision: highest(incoming.waitingRoomRevision, current.waitingRoomRevision),
    // Revisions may start again with each change of the waiting room.
    revision: hasAdvanced && revision !== null ? (incoming.revision ?? 0) : revision,
  }
}

/** Whether a copy of the host controls replaces the held one. Copies travel several ways and overtake each other. */
export function judgeHostControls(
  current: HostControlsOrder,
  incoming: HostControlsOrder,
): HostControlsVerdict {
  const areStartsKnown = current.sessionStartedAt > 0 && incoming.sessionStartedAt > 0
  if (areStartsKnown && incoming.sessionStartedAt < current.sessionStartedAt)
    return { isTaken: false, because: 'older-session' }
  const isNewSession = areStartsKnown
    ? incoming.sessionStartedAt > current.sessionStartedAt
    : !!current.sessionId && !!incoming.sessionId && current.sessionId !== incoming.sessionId
  const sessionStartedAt = Math.max(incoming.sessionStartedAt, current.sessionStartedAt)
  if (isNewSession) return { isTaken: true, order: { ...incoming, sessionStartedAt } }
  if (isOlder(incoming, current)) return { isTaken: false, because: 'out-of-order' }
  return { isTaken: true, order: advance(current, incoming) }
}
