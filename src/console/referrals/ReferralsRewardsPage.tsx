import { Gift } from 'lucide-react'
import { useEffect } from 'react'
import { PageHeader } from '@/components/ui/PageHeader'
import { setOwnerTitle } from '@/lib/branding/tabTitle'
import { useTranslation } from '@/lib/language/translate'
import { REFERRALS_TAB_LABEL } from './programme'
import { ReferralsRewardsContent } from './ReferralsRewardsContent'

const TITLE_OWNER = Symbol('referrals')

/** The console's section in which people follow what their links and their sessions earn. */
export default function ReferralsRewardsPage() {
  const t = useTranslation()
  const label = t(REFERRALS_TAB_LABEL)
  useEffect(() => {
    setOwnerTitle(TITLE_OWNER, `${label} · Halvo Studio`)
    return () => setOwnerTitle(TITLE_OWNER, null)
  }, [label])
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-4">
      <PageHeader
        icon={Gift}
        title={label}
        subtitle={t('Track referrals, rewards, payouts and referral links')}
      />
      <ReferralsRewardsContent />
    </div>
  )
}
