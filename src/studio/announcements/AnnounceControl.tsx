/*
 * Renders a studio control that asks the shared panels to open the dialog named 'broadcast'; it
 * keeps no state and sends nothing itself.
 */
import { Megaphone } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { StudioControl } from '../controls/StudioControl'
import { useStudio } from '../state/useStudio'

/** Opens the dialog for an announcement. */
export function AnnounceControl() {
  const t = useTranslation()
  const { panels } = useStudio()
  return (
    <StudioControl
      icon={Megaphone}
      caption={t('Announce')}
      tooltip={t('Session Announcement')}
      onClick={() => panels.openDialog('broadcast')}
    />
  )
}
