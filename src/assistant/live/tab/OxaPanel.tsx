import { OxaWorkspacePanel } from '../../workspace/OxaWorkspacePanel'
import { OxaGoAheadCard, useWaitingCard } from '../island/goAhead'
import { useOxaLive } from '../useOxaLive'
import { OxaAskForm } from './OxaAskForm'
import { OxaAssistantCard } from './OxaAssistantCard'
import { OxaMeetCard } from './OxaMeetCard'

/** The assistant's tab: her invitation while she is away, else her workspace and the box to ask her. */
export default function OxaPanel() {
  const oxa = useOxaLive()
  const card = useWaitingCard(oxa.ask)
  if (!oxa.active)
    return (
      <div className="flex min-h-0 flex-1 overflow-y-auto">
        <OxaMeetCard oxa={oxa} />
      </div>
    )
  return (
    // With a key, so that nothing typed about one guest is left in a field for the next.
    <div key={oxa.state?.oxaSessionId} className="flex min-h-0 flex-1 flex-col">
      <OxaAssistantCard oxa={oxa} />
      <OxaGoAheadCard card={card} onDecide={oxa.confirm} className="shrink-0 px-3 pt-3" />
      <div className="flex min-h-0 flex-1 flex-col px-3 pt-3">
        <OxaWorkspacePanel assistant={oxa} />
      </div>
      <OxaAskForm oxa={oxa} />
    </div>
  )
}
