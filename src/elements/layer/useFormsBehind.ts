import type { StageElement } from '@protocol/room/records'
import { useLive } from '@/lib/live/useLive'
import { isLargeCard } from './arrangeClassic'
import { heldElements } from './dismissals'

/**
 * Tells whether an element is a sign-up form that steps back behind a later card. It takes the whole stage, and would hide
 * the next offer. A form that is being filled in stays in front.
 */
export function useFormsBehind(
  elements: readonly StageElement[],
): (element: Pick<StageElement, 'id' | 'type' | '_shownAt'>) => boolean {
  const held = useLive(heldElements)
  return ({ id, type, _shownAt: since = Infinity }) => {
    const isAtWork = held.some((hold) => hold.id === id && !hold.isSent)
    const isLaterCard = (other: StageElement) => isLargeCard(other.type) && (other._shownAt ?? 0) > since
    return type === 'lead_capture' && !isAtWork && elements.some(isLaterCard)
  }
}
