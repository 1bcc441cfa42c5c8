/*
 * Shows the layout button and keeps the menu's code behind a dynamic import, so that it isn't part
 * of this module.
 */
import { LayoutGrid } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { openedByPress } from '../controls/openedByPress'
import { StudioControl } from '../controls/StudioControl'

const LayoutMenu = openedByPress('menu', () => import('./LayoutMenu'))

export function LayoutControl() {
  const t = useTranslation()
  return (
    <LayoutMenu
      renderTrigger={(props) => <StudioControl icon={LayoutGrid} caption={t('Layout')} {...props} />}
    />
  )
}
