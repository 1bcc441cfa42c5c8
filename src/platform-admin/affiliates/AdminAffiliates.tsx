import { Navigate } from 'react-router'
import { REFERRALS_MANAGEMENT_TAB } from '@/console/referrals/program'
import { createPageUrl } from '@/lib/links/pageUrl'
import { useAuth } from '@/lib/session/AuthProvider'
import { isSuperAdmin } from '@/lib/staffRoles'

/** The console's older address: it leads super admins to its section, and everybody else home. */
export default function AdminAffiliates() {
  const query = isSuperAdmin(useAuth().user) ? `?tab=${REFERRALS_MANAGEMENT_TAB}` : ''
  return <Navigate replace to={createPageUrl('Dashboard') + query} />
}
