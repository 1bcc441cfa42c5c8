import { type CSSProperties, memo, useEffect, useMemo, useState } from 'react'
import { OnceLoaded } from '@/components/parts/OnceLoaded'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { STAGE_DOCKS, useStageDockRef, type StageDock } from '@/components/stage-docks/stageDocks'
import { useLive } from '@/lib/live/useLive'
import { cn } from '@/lib/look/classNames'
import { STAGE_VARIABLES } from '@/stage/chrome'
import { listStageElementsWithPreview } from '../records/common/liveElementList'
import { isDesignerElement } from '../records/designed/liveElementDesign'
import { footUnder, footUnderCards, sideOf } from './arrangeClassic'
import { ControlShelf } from './ControlShelf'
import { dismissedElements, dismissElement, forgetDismissalsExcept } from './dismissals'
import { DESIGNED_LAYER, rendererOf, type ElementPlace } from './elementRenderers'
import type { ElementStage, ShownElement } from './ElementStage'
import { StagedElementNotice } from './StagedElementNotice'
import { useWithLeaving, type DrawnElement } from './useWithLeaving'

const BOX = 'pointer-events-none absolute inset-0'

/** Above the tiles' own marks and the share's controls, and under drawings, hands and reactions. */
const LEVELS: Record<ElementPlace | 'cards' | 'docks' | 'controls', number> = {
  content: 36,
  overlay: 44,
  cards: 45,
  panel: 46,
  docks: 47,
  controls: 48,
}

/** Lifts an element over what lies along the stage's foot: the controls of a host's deck, a band of prices. */
const liftedBy = (rem: number) =>
  ({
    [STAGE_VARIABLES.bottom]: `calc(max(var(--hv-over-shelf, 0px), var(${STAGE_VARIABLES.canvasBottom}, 0px)) + ${rem}rem)`,
  }) as CSSProperties

const SIDES = {
  left: 'lg:right-[58%] max-lg:portrait:top-[54%]',
  right: 'lg:left-[42%] max-lg:portrait:bottom-[46%]',
  above: 'max-lg:portrait:bottom-[46%]',
}

interface ElementLayerProps {
  /** At most one of each kind. */
  elements: readonly ShownElement[]
  stage: ElementStage
}

const ClassicElement = memo(function ClassicElement({
  element,
  isStaged,
  isLeaving,
  stage,
  foot,
  side,
}: DrawnElement & { stage: ElementStage; foot: number; side?: keyof typeof SIDES }) {
  const row = rendererOf(element.type)
  if (!row || row.views?.includes(stage.view) === false) return null
  const { takeOff } = stage.actions
  const hide = stage.view === 'attendee' ? () => dismissElement(element.id) : undefined
  return (
    <div
      data-element-kind={element.type}
      className={cn(BOX, side && SIDES[side])}
      style={{ zIndex: LEVELS[row.place], ...(foot > 0 && row.place !== 'content' && liftedBy(foot)) }}
    >
      <PartBoundary id={element.type}>
        <OnceLoaded>
          {' '}
          <row.Renderer
            element={element}
            isStaged={isStaged}
            isLeaving={isLeaving}
            stage={stage}
            onClose={takeOff ? () => takeOff(element) : hide}
          />
        </OnceLoaded>
      </PartBoundary>
    </div>
  )
})

function DesignedElements({ elements, stage }: ElementLayerProps) {
  const entries = useMemo(() => {
    const activeElements = Object.fromEntries(elements.map(({ element }) => [element.type, element]))
    const isLive = (asked: unknown) =>
      elements.some(({ element, isStaged }) => element === asked && !isStaged)
    return listStageElementsWithPreview({ activeElements, isLive })
  }, [elements])
  const [wasNeeded, setNeeded] = useState(false)
  if (!wasNeeded && entries.length > 0) setNeeded(true)
  if (!wasNeeded) return null
  const foot = footUnderCards(
    elements.map(({ element }) => element),
    stage.view,
  )
  return (
    <div className={BOX} style={{ zIndex: LEVELS.cards, '--hve-foot-bars': `${foot}rem` } as CSSProperties}>
      <PartBoundary id="live-cards">
        <OnceLoaded>
          {' '}
          <DESIGNED_LAYER entries={entries} stage={stage} />
        </OnceLoaded>
      </PartBoundary>
    </div>
  )
}

function Dock({ name }: { name: StageDock }) {
  return (
    <div
      ref={useStageDockRef(name)}
      data-stage-dock={name}
      className={BOX}
      style={{ zIndex: LEVELS.docks }}
    />
  )
}

/** Draws the elements of a stage, each by the renderer of its kind. Mount it in the box that holds the tiles. */
export function ElementLayer({ elements, stage }: ElementLayerProps) {
  const dismissed = useLive(dismissedElements)
  useEffect(() => forgetDismissalsExcept(elements.map(({ element }) => element.id)), [elements])
  const classic = useWithLeaving(
    elements.filter(({ element }) => !isDesignerElement(element) && !dismissed.includes(element.id)),
  )
  const shown = classic.filter(({ isLeaving }) => !isLeaving).map(({ element }) => element)
  return (
    <div data-element-layer="" className={BOX}>
      <ControlShelf level={LEVELS.controls}>
        {/* A change of order would reload frames and players, so the page keeps one of its own. */}
        {classic
          .toSorted((one, other) => one.element.type.localeCompare(other.element.type))
          .map((drawn) => (
            <ClassicElement
              key={drawn.element.id}
              {...drawn}
              stage={stage}
              foot={footUnder(drawn.element.type, shown, stage.view)}
              side={sideOf(drawn.element.type, shown)}
            />
          ))}
        <DesignedElements elements={elements} stage={stage} />
        <div className="absolute inset-x-2 top-2 z-55 flex flex-col items-start gap-1.5">
          {elements
            .filter(({ element, isStaged }) => isStaged && element.type !== 'prompter')
            .map(({ element }) => (
              <StagedElementNotice key={element.id} element={element} onGoLive={stage.actions.goLive} />
            ))}
        </div>
        {STAGE_DOCKS.map((name) => (
          <Dock key={name} name={name} />
        ))}
      </ControlShelf>
    </div>
  )
}
