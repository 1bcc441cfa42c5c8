import { HandoffLogsPage } from '@/clinic/history/HandoffLogsPage'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { normalizeTimezoneName } from '@/lib/time/zonePreference'
import { useWorkspace } from '../access/WorkspaceProvider'

/** The filters' days and the exported times need a zone: until the clinic has chosen one, that of the browser. */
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
