import { textOf } from '@protocol/fields'
import { HandoffLogsPage } from '@/clinic/history/HandoffLogsPage'
import { useWorkspace } from '../access/WorkspaceProvider'

export default function HandoffLogsSection() {
  return <HandoffLogsPage timezone={textOf(useWorkspace().account?.timezone)} />
}
