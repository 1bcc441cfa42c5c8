/*
 * Chooses between two views in the same console section: the member's own referrals, or the
 * management view for staff. The tab in the address asks for management, and the user's role
 * decides whether it is granted.
 */
import { Gift } from 'lucide-react'
import { PageHeader } from '@/components/ui/PageHeader'
import { useTabTitle } from '@/lib/branding/useTabTitle'
import { useBrandAppName } from '@/lib/branding/WhiteLabelBrandingProvider'
import { useTranslation } from '@/lib/language/translate'
import { lazyPage } from '@/lib/lazy/lazyPage'
import { isPlatformAdmin, isSuperAdmin } from '@/lib/staffRoles'
import { useWorkspace } from '../access/WorkspaceProvider'
import { useConsoleAddress } from '../navigation/useConsoleAddress'
import { REFERRALS_MANAGEMENT_TAB, REFERRALS_TAB_LABEL } from './program'
import { ReferralsRewardsContent } from './ReferralsRewardsContent'

/**
 * Imported dynamically, so that members don't load the staff code with this page.
 */
const AdminAffiliatesContent = lazyPage(() => import('@/platform-admin/affiliates/AdminAffiliatesContent'))

/** The console's section in which people follow what their links and their sessions earn, and staff manage it all. */
export default function ReferralsRewardsPage() {
  const t = useTranslation()
  const { user } = useWorkspace()
  // Both conditions are needed: anyone else who opens the management address gets the member view.
  const adminMode = useConsoleAddress().tabValue === REFERRALS_MANAGEMENT_TAB && isPlatformAdmin(user)
  const label = t(REFERRALS_TAB_LABEL)
  // Runs before the view is chosen, so both views share the title and the hooks keep their order.
  useTabTitle(`${label} · ${useBrandAppName()}`)
  // Platform admins who aren't super admins get the management view with reviewOnly set.
  return (
    <div className="mx-auto flex w-full max-w-300 flex-col gap-4">
      {adminMode ? (
        <AdminAffiliatesContent reviewOnly={!isSuperAdmin(user)} />
      ) : (
        <>
          <PageHeader
            icon={Gift}
            title={label}
            subtitle={t('Track referrals, rewards, payouts and referral links')}
          />
          <ReferralsRewardsContent />
        </>
      )}
    </div>
  )
}
