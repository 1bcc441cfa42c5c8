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

/** Whether a later card that people answer covers this element: a covered poll gets no votes. */
export const isBehindAnswered = (active: readonly StageElement[], element: StageElement): boolean =>
  active.slice(active.indexOf(element) + 1).some(({ type }) => isAnsweredKind(type) || type === 'auction')
