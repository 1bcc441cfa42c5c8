import type { StageElement } from '@protocol/room/records'

const ANSWERED_KINDS = [
  'poll',
  'cta',
  'product_showcase',
  'spin_wheel',
  'lead_capture',
  'checkout',
  'contract',
]

/**
 * Whether attendees do something with an element, so that the Viewer draws it itself, also over a stream. The
 * captured picture leaves these out unless it is being recorded.
 */
export const isAnsweredKind = (kind: string): boolean => ANSWERED_KINDS.includes(kind)

/** In the order in which elements came on stage. In the room's list, one that was edited is the last. */
export const inOrderShown = (active: readonly StageElement[]): readonly StageElement[] =>
  active.toSorted((one, other) => (one._shownAt ?? 0) - (other._shownAt ?? 0))

/** Whether a later card that people answer covers this element: a covered poll gets no votes. */
export function isBehindAnswered(active: readonly StageElement[], element: StageElement): boolean {
  const inOrder = inOrderShown(active)
  const later = inOrder.slice(inOrder.indexOf(element) + 1)
  return later.some(({ type }) => isAnsweredKind(type) || type === 'auction')
}
