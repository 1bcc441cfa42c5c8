import type { StageElement } from '@protocol/room/records'
import { useLive } from '@/lib/live/useLive'
import { isLargeCard } from './arrangeClassic'
import { heldElements } from './dismissals'

/** They take the middle of the stage, and would hide the next offer. */
const FORMS = ['lead_capture', 'contract']

/**
 * Tells whether an element is a sign-up form or a contract that steps back behind a later card. A form that is being filled
 * in stays in front.
 */
export function useFormsBehind(
  elements: readonly StageElement[],
): (element: Pick<StageElement, 'id' | 'type' | '_shownAt'>) => boolean {
  const held = useLive(heldElements)
  return ({ id, type, _shownAt: since = Infinity }) => {
    const isAtWork = held.some((hold) => hold.id === id && !hold.isSent)
    const isLaterCard = (other: StageElement) =>
      isLargeCard(other.type) && (other._shownAt ?? Infinity) > since
    return FORMS.includes(type) && !isAtWork && elements.some(isLaterCard)
  }
}
