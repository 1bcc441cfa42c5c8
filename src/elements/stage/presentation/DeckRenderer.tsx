/*
 * Connects a presentation element to the slide renderer: it derives from the stage's view and
 * presenter key what this page may do, and turns page changes, the last slide and the end into
 * stage actions.
 */
import type { ElementRendererProps } from '../../layer/ElementStage'
import type { PresentationRuntime } from '../../records/media/presentation'
import { PresentationStageRenderer } from './PresentationStageRenderer'

const runtimeAt = (currentSlide: number): PresentationRuntime => ({ status: 'active', currentSlide })

/** A presentation element on a stage. One page presents it; any other that operates the stage may take over. */
export default function DeckRenderer({ element, isStaged, stage }: ElementRendererProps) {
  const { setRuntime, present, reportEnd, takeOff } = stage.actions
  // A staged deck needs no key. Otherwise the keys must match, and the first check keeps two
  // missing keys from counting as a match.
  const holdsDeck = isStaged || (!!stage.presenterKey && element._presenterKey === stage.presenterKey)
  // Presents the same data again from the viewer's current page, so the slide stays put.
  const takeOver = (page: number) =>
    void present?.(element, { ...element.data, _presentationRuntime: runtimeAt(page) }, { takeOver: true })
  return (
    <PresentationStageRenderer
      presentation={element}
      presentationState={
        stage.view === 'preview' ? undefined : (element.data._presentationRuntime ?? runtimeAt(1))
      }
      isHost={stage.view === 'host' && holdsDeck}
      isStaged={isStaged}
      isBare={stage.view === 'recorder'}
      onPageChange={(page) => setRuntime?.(element, { _presentationRuntime: runtimeAt(page) })}
      onLastSlide={() => reportEnd?.(element)}
      onEnd={() => takeOff?.(element)}
      onTakeOver={present && takeOver}
    />
  )
}
