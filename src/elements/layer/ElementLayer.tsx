import { type CSSProperties, memo, type ReactNode, useCallback, useEffect, useMemo, useState } from 'react'
import { PartBoundary } from '@/components/parts/PartBoundary'
import { STAGE_DOCKS, useStageDockRef, type StageDock } from '@/components/stage-docks/stageDocks'
import { useLive } from '@/lib/live/useLive'
import { useElementSize } from '@/lib/look/useElementSize'
import { STAGE_VARIABLES } from '@/stage/chrome'
import { contentRoom } from '@/stage/contentRoom'
import { listStageElementsWithPreview } from '../records/common/liveElementList'
import { isDesignerElement } from '../records/designed/liveElementDesign'
import {
  bandsOf,
  DESIGNED_CARDS,
  footUnder,
  footUnderCards,
  isLargeCard,
  placeOf,
  type SharedPlace,
  TICKER_BAND_REM,
} from './arrangeClassic'
import { ControlShelf } from './ControlShelf'
import { dismissedElements, dismissElement, foldedElements, forgetDismissalsExcept } from './dismissals'
import { DESIGNED_LAYER, rendererOf, type ElementPlace } from './elementRenderers'
import { type ElementStage, isForGuest, type ShownElement } from './ElementStage'
import { StagedElementNotice } from './StagedElementNotice'
import { NO_CARDS, useCardReport } from './useCardReport'
import { useCardsOnContract } from './useCardsOnContract'
import { BESIDE_PEOPLE, NO_CONTROLS, useContentRoom } from './useContentRoom'
import { useFormsBehind } from './useFormsBehind'
import { useWithHeld } from './useWithHeld'
import { useWithLeaving, type DrawnElement } from './useWithLeaving'

const BOX = 'pointer-events-none absolute inset-0'

/** Above the tiles' own marks and the share's controls, and under drawings, hands and reactions. */
const LEVELS: Record<ElementPlace | 'cards' | 'docks' | 'front' | 'controls', number> = {
  content: 36,
  overlay: 44,
  cards: 45,
  panel: 46,
  docks: 47,
  front: 48,
  controls: 49,
}

/** Lifts an element over what lies along the stage's foot: the controls of a host's deck, a band of prices. */
const liftedBy = (rem: number) =>
  ({
    [STAGE_VARIABLES.bottom]: `calc(max(var(--hv-over-shelf, 0px), var(${STAGE_VARIABLES.canvasBottom}, 0px)) + ${rem}rem)`,
  }) as CSSProperties

/** Keeps an element under the band that runs along the stage's top. */
const UNDER_BAND = {
  [STAGE_VARIABLES.top]: `calc(var(--studio-top-inset, 0px) + ${TICKER_BAND_REM}rem)`,
} as CSSProperties

const LOW_STAGE_PX = 352
/** On a narrower stage a card of full width would lie on the slides. */
const ROOMY_WIDTH_PX = 736
/** A phone held sideways has room for a speaker and a card side by side. With a panel open only a poll is narrow enough. */
const ROOM_FOR_TWO_PX = 600

/** Whether cards stand one under the other. Open panels make even a wide window's stage upright. */
const isUprightStage = ({ width, height }: { width: number; height: number }) =>
  width > 0 && (width < 440 || width < 0.9 * height)

const FREE_OF_CONTROLS = {
  top: 'max(var(--hv-stage-ui-top, 0px), var(--studio-top-inset, 0px))',
  bottom:
    'max(var(--hv-stage-ui-bottom, 0px), var(--studio-canvas-bottom-inset, 0px)) + var(--hve-foot-bars, 0px)',
}
interface ShareProps {
  place: SharedPlace | null
  isUpright: boolean
  children: ReactNode
}

/**
 * The part of the stage that an element has to itself. Both cases nest equally deep, so that the
 * element stays mounted when others come and go.
 */
function Share({ place, isUpright, children }: ShareProps) {
  if (!place)
    return (
      <div className="contents">
        <div className="contents">{children}</div>
      </div>
    )
  const { before, after, top, bottom } = place
  const free = {
    top: `calc(${FREE_OF_CONTROLS.top} + min(${top}rem, 22%))`,
    bottom: `calc(${FREE_OF_CONTROLS.bottom} + min(${bottom}rem, 22%))`,
  }
  const inset = isUpright ? `${before}% 0 ${after}%` : `0 ${after}% 0 ${before}%`
  return (
    <div className="absolute inset-x-0" style={free}>
      <div className="absolute" style={{ ...NO_CONTROLS, inset }}>
        {children}
      </div>
    </div>
  )
}

interface ElementLayerProps {
  /** At most one of each kind. */
  elements: readonly ShownElement[]
  stage: ElementStage
}

const isDrawnFor = ({ view }: ElementStage, kind: string) => {
  const row = rendererOf(kind)
  return !!row && row.views?.includes(view) !== false
}

/** Guests close these for themselves, also as co-hosts. Another guest may be in the middle of ordering. */
const OWN_FORMS = ['checkout', 'lead_capture']

const ClassicElement = memo(function ClassicElement({
  element,
  isStaged,
  isLeaving,
  stage,
}: DrawnElement & { stage: ElementStage }) {
  const row = rendererOf(element.type)
  if (!row) return null
  const isForm = isForGuest(stage) && !isStaged && OWN_FORMS.includes(element.type)
  const takeOff = isForm ? undefined : stage.actions.takeOff
  const hide = isForGuest(stage) ? () => dismissElement(element.id) : undefined
  return (
    <PartBoundary id={element.type}>
      <row.Renderer
        element={element}
        isStaged={isStaged}
        isLeaving={isLeaving}
        stage={stage}
        onClose={takeOff ? () => takeOff(element) : hide}
      />
    </PartBoundary>
  )
})

/**
 * Designed cards lie over the video tiles. They use the whole stage if they share it with other
 * elements, if a scene has small tiles, or if people on a phone keep clear of the cards.
 */
function DesignedElements({
  elements,
  stage,
  isLow,
  style,
  ...share
}: ElementLayerProps & Omit<ShareProps, 'children'> & { isLow: boolean; style?: CSSProperties }) {
  const live = useMemo(() => {
    const activeElements = Object.fromEntries(elements.map(({ element }) => [element.type, element]))
    const isLive = (asked: unknown) =>
      elements.some(({ element, isStaged }) => element === asked && !isStaged)
    return listStageElementsWithPreview({ activeElements, isLive })
  }, [elements])
  const designed = elements.filter(({ element }) => isDesignerElement(element))
  // Behind the cards on stage come those that stay for somebody who is typing in them.
  const held = useWithHeld(designed).filter((shown) => !designed.includes(shown))
  const entries =
    held.length > 0 ? [...live, ...held.map(({ element }) => ({ element, preview: false }))] : live
  const isElsewhere = useLive(contentRoom, (room) => room.hasScene || room.makesRoom)
  const hasSmallTiles = share.place !== null || isLow || isElsewhere
  const ownStage = useMemo(
    () => (hasSmallTiles ? { ...stage, hasSmallTiles } : stage),
    [stage, hasSmallTiles],
  )
  const [wasNeeded, setNeeded] = useState(false)
  if (!wasNeeded && entries.length > 0) setNeeded(true)
  if (!wasNeeded) return null
  const foot = footUnderCards(
    elements.map(({ element }) => element),
    stage.view,
  )
  const { place, isUpright } = share
  const isSingleInColumn = place && !isUpright && entries.length === 1
  const variables = {
    '--hve-foot-bars': `${foot}rem`,
    '--hve-widen': isSingleInColumn ? 100 / (100 - place.before - place.after) : 1,
  }
  return (
    <div className={BOX} style={{ zIndex: LEVELS.cards, ...variables, ...style } as CSSProperties}>
      <Share {...share}>
        <PartBoundary id="live-cards">
          <DESIGNED_LAYER entries={entries} stage={ownStage} />
        </PartBoundary>
      </Share>
    </div>
  )
}

function Dock({
  name,
  style,
  ...share
}: { name: StageDock; style?: CSSProperties } & Omit<ShareProps, 'children'>) {
  return (
    <div data-stage-dock={name} className={BOX} style={{ zIndex: LEVELS.docks, ...style }}>
      <Share {...share}>
        <div ref={useStageDockRef(name)} className={BOX} />
      </Share>
    </div>
  )
}

/** Draws the elements of a stage, each by the renderer of its kind. Mount it in the box that holds the tiles. */
export function ElementLayer({ elements, stage }: ElementLayerProps) {
  const dismissed = useLive(dismissedElements)
  const folded = useLive(foldedElements)
  const [stageSize, measureSize] = useElementSize()
  const isUpright = isUprightStage(stageSize)
  useEffect(() => forgetDismissalsExcept(elements.map(({ element }) => element.id)), [elements, dismissed])
  const present = elements.filter(
    ({ element }) =>
      !isDesignerElement(element) && !dismissed.includes(element.id) && isDrawnFor(stage, element.type),
  )
  const withHeld = useWithHeld(present)
  const classic = useWithLeaving(isForGuest(stage) ? withHeld : present)
  const drawn = classic.map(({ element }) => element)
  const staying = classic.filter(({ isLeaving }) => !isLeaving).map(({ element }) => element)
  const hasDesignedCards = elements.some(({ element }) => isDesignerElement(element))
  const [shelf, measureShelf] = useElementSize()
  const contentStyleOf = useContentRoom(staying, shelf.height)
  const onContract = useCardsOnContract(LEVELS.front)
  const isBehind = useFormsBehind(elements.map(({ element }) => element))
  const cardStyleOf = (kind: string) =>
    isLargeCard(kind) ? onContract(staying.filter(({ type }) => type === kind)) : undefined
  const hasBandOnTop = bandsOf(staying).top > 0
  const hasCards = elements.some(({ element: { type } }) => rendererOf(type)?.place !== 'content')
  const reportCards = useCardReport(hasCards)
  const measureStage = useCallback(
    (layer: HTMLElement | null) => {
      measureSize(layer)
      reportCards(layer)
    },
    [measureSize, reportCards],
  )
  const pager = useLive(contentRoom, (room) => room.pager)
  const hasContract = useLive(contentRoom, (room) => room.contractSince !== null)
  // What fills the stage hides the gallery with its page buttons.
  const isGalleryHidden = hasContract || staying.some(({ type }) => rendererOf(type)?.place === 'content')
  const isNarrowBesideSlides =
    !isUpright && stageSize.width < ROOMY_WIDTH_PX && staying.some(({ type }) => BESIDE_PEOPLE.includes(type))
  const makesRoom = useLive(contentRoom, (room) => room.makesRoom)
  const isMeasured = stageSize.width > 0
  const fitsBesideSpeaker = (kind: string) => kind === 'poll' || stageSize.width >= ROOM_FOR_TWO_PX
  const isBesideSpeaker = (kind: string) => makesRoom && isMeasured && !isUpright && fitsBesideSpeaker(kind)
  const shareOf = (kind: string) => ({
    isUpright,
    place: placeOf(kind, drawn, {
      hasDesignedCards,
      isUpright,
      folded,
      leavesLeftSide: isNarrowBesideSlides || isBesideSpeaker(kind),
    }),
  })
  return (
    <div
      ref={measureStage}
      data-element-layer=""
      className={BOX}
      style={(!isGalleryHidden && pager) || undefined}
    >
      <ControlShelf level={LEVELS.controls} height={shelf.height} measure={measureShelf}>
        {/* Sorted by kind, always: moving an element would reload its frames and players. */}
        {classic
          .toSorted((one, other) => one.element.type.localeCompare(other.element.type))
          .map((shown) => {
            const { id, type } = shown.element
            const place = rendererOf(type)?.place ?? 'overlay'
            const isContent = place === 'content'
            const foot = isContent ? 0 : footUnder(type, staying, stage.view)
            const isUnderBand = hasBandOnTop && !isContent && type !== 'crypto_ticker'
            return (
              <div
                key={id}
                data-element-kind={type}
                {...(isContent && { [NO_CARDS]: '' })}
                className={BOX}
                style={{
                  zIndex: LEVELS[isBehind(shown.element) ? 'overlay' : place],
                  ...(foot > 0 && liftedBy(foot)),
                  ...(isUnderBand && UNDER_BAND),
                  ...contentStyleOf(type),
                  ...cardStyleOf(type),
                }}
              >
                <Share {...shareOf(type)}>
                  <ClassicElement {...shown} stage={stage} />
                </Share>
              </div>
            )
          })}
        <DesignedElements
          elements={elements}
          stage={stage}
          isLow={stageSize.height > 0 && stageSize.height < LOW_STAGE_PX}
          style={onContract(elements.flatMap(({ element }) => (isDesignerElement(element) ? element : [])))}
          {...shareOf(DESIGNED_CARDS)}
        />
        <div className="absolute inset-x-2 top-2 z-55 flex flex-col items-start gap-1.5">
          {elements
            .filter(({ element, isStaged }) => isStaged && element.type !== 'prompter')
            .map(({ element }) => (
              <StagedElementNotice key={element.id} element={element} onGoLive={stage.actions.goLive} />
            ))}
        </div>
        {STAGE_DOCKS.map((name) => (
          <Dock
            key={name}
            name={name}
            style={name === 'leaderboard' ? cardStyleOf(name) : undefined}
            {...shareOf(name)}
          />
        ))}
      </ControlShelf>
    </div>
  )
}
