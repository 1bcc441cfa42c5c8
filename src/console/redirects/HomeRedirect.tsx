/*
 * Forwards to the dashboard, replacing the history entry so that Back doesn't return here.
 */
import { Navigate } from 'react-router'
import { createPageUrl } from '@/lib/links/pageUrl'

export default function HomeRedirect() {
  return <Navigate to={createPageUrl('Dashboard')} replace />
}
