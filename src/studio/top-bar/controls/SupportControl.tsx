import { LifeBuoy } from 'lucide-react'
import { useTranslation } from '@/lib/language/translate'
import { StudioControl } from '../../controls/StudioControl'
import { useStudio } from '../../state/useStudio'

export function SupportControl() {
  const t = useTranslation()
  const { panels } = useStudio()
  return <StudioControl icon={LifeBuoy} caption={t('Support')} onClick={() => panels.openDialog('support')} />
}
