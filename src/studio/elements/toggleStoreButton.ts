import { dismissedElements, dismissElement, restoreElement } from '@/elements/layer/dismissals'
import type { LibraryElement } from '@/elements/records/common/elementRecord'
import { isDesignerElement } from '@/elements/records/designed/liveElementDesign'
import { translate } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import type { Studio } from '../state/Studio'
import { stageElementsOf } from './StageElements'

/** Whether an element is the room's store: a classic product showcase, not a designed card. */
export const isStore = (element: LibraryElement): boolean =>
  element.type === 'product_showcase' && !!element.data && !isDesignerElement(element)

/** Opens or closes the store: for everybody when the person operates the stage, else on their own screen. */
export function toggleStoreButton(studio: Studio, library: readonly LibraryElement[] = []): void {
  const stage = stageElementsOf(studio)
  const shown = stage
    .get()
    .map(({ element }) => element)
    .find(isStore)
  if (!studio.role.get().controlsStage) {
    if (shown) (dismissedElements.get().includes(shown.id) ? restoreElement : dismissElement)(shown.id)
    return
  }
  if (shown) return void stage.deactivateElement(shown)
  const stored = library.find(isStore)
  if (stored) return stage.activateElement(stored)
  toast(translate('Store not set up yet'), {
    description: translate('Add a product showcase element to enable the store button for this room.'),
    duration: 4_000,
  })
}
