/*
 * Draws the button that opens the settings dialog through the store's `panels`; it keeps no state
 * itself.
 */
import { Settings } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'

export function SettingsControl() {
  const t = useTranslation()
  const { panels } = useStudio()
  return (
    <StudioControl icon={Settings} caption={t('Settings')} onClick={() => panels.openDialog('settings')} />
  )
}
