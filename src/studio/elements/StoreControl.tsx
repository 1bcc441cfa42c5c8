/*
 * Draws a toggle for the room's store, pressed while the store's id is absent from the dismissed
 * elements; a click hands over to toggleStoreButton.
 */
import { ShoppingBag } from 'lucide-react'
import { dismissedElements } from '@/elements/layer/dismissals'
import { useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'
import { isStore, toggleStoreButton } from './toggleStoreButton'

/** Lets somebody who attends close the room's store and find it again. */
export default function StoreControl() {
  const t = useTranslation()
  const studio = useStudio()
  const storeId = useLive(studio.room, ({ activeElements }) => activeElements.find(isStore)?.id)
  const isOpen = !useLive(dismissedElements).includes(storeId ?? '')
  // This return must stay below both useLive calls, because React needs the same hooks in the same
  // order on each render.
  if (!storeId) return null
  return (
    <StudioControl
      icon={ShoppingBag}
      caption={t('Store')}
      tone={isOpen ? 'on' : 'plain'}
      aria-pressed={isOpen}
      onClick={() => toggleStoreButton(studio)}
    />
  )
}
