import { TILE_SELECTOR } from '@/stage/chrome'
import type { DesignedLayerProps, StageView } from '../layer/ElementStage'
import type { LiveElementView } from './cards/LiveCardProps'
import { answerMemoryKey } from './layer/answerMemory'
import type { LiveElementActions } from './layer/liveRuntimes'
import { LiveElementStage } from './LiveElementStage'

const CARD_VIEWS: Record<StageView, LiveElementView> = {
  host: 'host',
  attendee: 'attendee',
  recorder: 'static',
  preview: 'static',
}

/** Passes votes, clicks and sign-ups to the stage, except those on a private preview. */
function cardActions({ entries, stage: { actions } }: DesignedLayerProps): LiveElementActions {
  const { vote, clickCta, clickProduct, spin, submitLead } = actions
  const onLive =
    <Details extends unknown[], Result>(
      act: (element: (typeof entries)[number]['element'], ...details: Details) => Result,
    ) =>
    ({ id }: { id: string }, ...details: Details) => {
      const entry = entries.find(({ element }) => element.id === id)
      return entry && !entry.preview ? act(entry.element, ...details) : undefined
    }
  const refuse = () => Promise.reject(new Error('This stage takes no answers.'))
  return {
    onLinkClick: clickCta && onLive(clickCta),
    onProductClick: clickProduct && onLive(clickProduct),
    onVote: onLive((element, option: number) => vote?.(element, [option]) ?? refuse()),
    onLeadSubmit: onLive((element, email: string) => submitLead?.(element, { email }) ?? refuse()),
    onSpin: spin && onLive(spin),
  }
}

/** The designed elements of a stage, for the Studio, the Viewer and the recorder alike. */
export default function DesignedLayer({ entries, stage }: DesignedLayerProps) {
  return (
    <LiveElementStage
      elements={entries}
      view={CARD_VIEWS[stage.view]}
      actions={cardActions({ entries, stage })}
      awaitServerSpin={stage.view === 'host'}
      frameSelector={stage.hasSmallTiles ? undefined : TILE_SELECTOR}
      frameScope="[data-element-layer]"
      memoryKey={answerMemoryKey(stage)}
    />
  )
}
