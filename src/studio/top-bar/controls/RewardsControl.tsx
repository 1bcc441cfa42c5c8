import { Coins } from 'lucide-react'
import { use } from 'react'
import { RewardsBalanceButton } from '@/console/rewards/RewardsBalanceButton'
import { useTranslation } from '@/lib/language/translate'
import { ControlPlace, StudioControl } from '../../controls/StudioControl'
import { useStudio } from '../../state/useStudio'

/** The balance of digital rewards. Where room is short it opens the rewards panel instead of its popover. */
export default function RewardsControl() {
  const t = useTranslation()
  const { panels } = useStudio()
  const { place, hidesCaptions } = use(ControlPlace)
  const openPanel = () => panels.openDialog('rewards')
  if (place === 'sheet') return <StudioControl icon={Coins} caption={t('Rewards')} onClick={openPanel} />
  return (
    <RewardsBalanceButton compact={hidesCaptions} onOpenRewards={hidesCaptions ? openPanel : undefined} />
  )
}
