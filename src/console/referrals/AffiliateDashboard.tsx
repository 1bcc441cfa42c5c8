import { Navigate, useLocation } from 'react-router'
import { createPageUrl } from '@/lib/links/pageUrl'
import { AFFILIATE_PROGRAM_ENABLED } from '../access/sectionAccess'
import { REFERRALS_TAB } from './program'

/** The program's older address: it leads to its section of the console. */
export default function AffiliateDashboard() {
  const { search, hash } = useLocation()
  if (!AFFILIATE_PROGRAM_ENABLED) return <Navigate replace to={createPageUrl('UserEvents')} />
  const query = new URLSearchParams(search)
  query.set('tab', REFERRALS_TAB)
  return <Navigate replace to={`${createPageUrl('Dashboard')}?${query}${hash}`} />
}
