import { HandoffLogsPage } from '@/clinic/history/HandoffLogsPage'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { normalizeTimezoneName } from '@/lib/time/zonePreference'
import { useWorkspace } from '../access/WorkspaceProvider'

/** Filters and export need a time zone: the browser's, until the clinic has chosen one. */
export default function HandoffLogsSection() {
  const { account, access } = useWorkspace()
  const chosen = normalizeTimezoneName(account?.timezone, account?.timezoneExplicit)
  return (
    <HandoffLogsPage
      timezone={chosen ?? getBrowserTimeZone()}
      canOpenSessions={access.canAccessTab('sessions')}
    />
  )
}
