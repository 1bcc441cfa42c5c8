/*
 * Forwards an older setup link to the address that setupTarget reads from its query, replacing the
 * history entry.
 */
import { Navigate, useSearchParams } from 'react-router'
import { setupTarget } from './setupTarget'

export default function SetupRedirect() {
  const [query] = useSearchParams()
  return <Navigate to={setupTarget(query)} replace />
}
