import { useState } from 'react'
import { listOf, recordOf, type AnyRecord } from '@protocol/fields'
import { getServerNow } from '@/realtime/room/socket/serverClock'
import type { LiveElementView } from '../../../live/cards/LiveCardProps'
import type { LiveElementActions } from '../../../live/layer/liveRuntimes'
import { LiveElementStage } from '../../../live/LiveElementStage'
import { withDesignStartedAt } from '../../../records/common/liveElementList'
import type { LiveElementType } from '../../../records/designed/liveElementCatalog'
import { draftElementData, type DraftCard } from '../rules/designerDraft'

const BACKDROP = {
  // The designer may lie over a stage whose insets would reach this one.
  '--hv-stage-ui-top': '0px',
  '--hv-stage-ui-bottom': '0px',
  '--studio-canvas-bottom-inset': '0px',
  background: 'radial-gradient(120% 100% at 50% 20%, #27344f, #0f1729 60%, #070b14)',
}

/** The vote and the clicks that were tried in the preview; they count nowhere else. */
function useTriedAnswers(data: AnyRecord) {
  const [vote, setVote] = useState(-1)
  const [clicks, setClicks] = useState(0)
  const click = () => setClicks((count) => count + 1)
  const actions: LiveElementActions = {
    onVote: (_model, option) => setVote(option),
    onLinkClick: click,
    onProductClick: click,
    onSpin: () => {},
  }
  const counts = {
    options: listOf(data.options).map((option, index) => ({
      ...recordOf(option),
      votes: Number(index === vote),
    })),
    _clickCount: clicks,
    _clickStats: Object.fromEntries(
      listOf(data.products).map((product) => [String(recordOf(product).id), clicks]),
    ),
  }
  return { actions, counts }
}

interface PreviewStageProps {
  type: LiveElementType
  name: string
  card: DraftCard
  view: LiveElementView
}

/** A draft on a make-believe stage, drawn by the same layer as on the real one. Its clocks start when it is mounted. */
export function PreviewStage({ type, name, card, view }: PreviewStageProps) {
  const [startedAt] = useState(getServerNow)
  const data = withDesignStartedAt(draftElementData(type, card), startedAt)
  const { actions, counts } = useTriedAnswers(data)
  const element = { id: 'designer-preview', type, name, data: { ...data, ...counts } }
  return (
    <div className="absolute inset-0" style={BACKDROP}>
      <div className="absolute inset-x-[33%] bottom-0 h-[62%] rounded-t-full bg-linear-to-b from-white/7 to-white/2" />
      <LiveElementStage elements={[{ element }]} view={view} actions={actions} />
    </div>
  )
}
