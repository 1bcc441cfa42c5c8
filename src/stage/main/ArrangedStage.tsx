/*
 * Turns a resolved stage into placed boxes and draws them: scene items, content, the pane
 * separator and the tiles in view. Size, page, scroll and pane width live in useArrangement, which
 * computes the arrangement again when its inputs change. What comes out is also told to others:
 * the content's box to the caller, the pager and scene flags to contentRoom, and the list of
 * visible videos to the report hook. Data flows back from contentRoom too, as the cards and the
 * question's height that the arrangement has to respect.
 */
import { type ReactNode, type RefObject, useLayoutEffect, useMemo, useRef, useState } from 'react'
import { useLive } from '@/lib/live/useLive'
import { useElementSize } from '@/lib/look/useElementSize'
import type { SubscriptionBudget } from '@/realtime/engine/subscriptions/budget'
import { SINGLE_TILE_MARK } from '../chrome'
import { contentRoom, takenEdges } from '../contentRoom'
import { type Box, DEFAULT_TILE_ASPECT } from '../geometry/boxes'
import { clearOf } from '../geometry/clearOf'
import type { SceneCanvasItem } from '../rules/scenes/sceneCanvas'
import type { StageParticipant } from '../tile/StageSurroundings'
import { PAGER_PX } from './arrangement/arrangeGallery'
import { PANE_RATIO, type StageScreen } from './arrangement/Arrangement'
import { arrangeStage } from './arrangement/arrangeStage'
import { tilesInView } from './arrangement/tilesInView'
import { useTileAspects } from './arrangement/useTileAspects'
import { GalleryPager } from './gallery/GalleryPager'
import { GalleryPageViewport } from './gallery/GalleryPageViewport'
import { PaneSeparator } from './plane/PaneSeparator'
import { PlacedTiles } from './plane/PlacedTiles'
import { SceneBox } from './plane/SceneBox'
import { Slot } from './plane/Slot'
import { StagePlane } from './plane/StagePlane'
import type { StageResolution } from './resolveStage'
import type { TileOrder } from './useArrivalOrder'
import { listVisibleVideos, type ReportVisibleVideos, useVisibleVideoReport } from './visibleVideos'

/**
 * One shared array, so that having no cards does not look like a new value to the useMemo in
 * useArrangement.
 */
const NO_CARDS: readonly Box[] = []
const PAGE_SIZE = { phone: 6, other: 25 }

interface ArrangedStageProps {
  resolution: StageResolution
  participants: readonly StageParticipant[]
  byArrival: TileOrder
  screen: StageScreen
  sceneItems: readonly SceneCanvasItem[]
  /** The share, whiteboard, medium or panel that this kind of stage shows. */
  content: ReactNode
  /** For a picture, which is of use in a smaller place, too: the height of the controls under it. */
  pictureFoot: number | null
  /**
   * Gets null when the content has no width or is gone.
   */
  onContentPlaced?: (box: Box | null) => void
  budget: SubscriptionBudget
  pinnedId: string | null
  paneRatioResetToken: number
  onPin: (tileId: string) => void
  onVisibleVideoUidsChange?: ReportVisibleVideos
}

/** Arranges a resolved stage for its size, and keeps what the viewer sets by hand: page, scroll and pane width. */
function useArrangement(
  { resolution, screen, sceneItems, content, budget, paneRatioResetToken }: ArrangedStageProps,
  cards: readonly Box[],
  questionPx: number,
) {
  const [size, stageRef] = useElementSize()
  const [aspects, measureAspect] = useTileAspects()
  const [page, setPage] = useState(0)
  const [scrolledPx, setScrolledPx] = useState(0)
  // The ratio is stored with the token it was set under. Once the token changes, the stored ratio
  // no longer counts and the usual one applies, without an effect to reset it.
  const [pane, setPane] = useState({ ratio: PANE_RATIO.usual, token: paneRatioResetToken })
  const [rowsKey, setRowsKey] = useState<string>()
  const paneRatio = pane.token === paneRatioResetToken ? pane.ratio : PANE_RATIO.usual
  // The smaller limit wins: a budget of 9 gives 6 on a phone stage and 9 elsewhere.
  const pageSize = Math.min(budget.VISIBLE_VIDEO_MAX, screen.isPhoneStage ? PAGE_SIZE.phone : PAGE_SIZE.other)
  const hasContent = !!content
  // A page that has gone must not come back with the next person, who would stand there alone.
  const lastPage = Math.max(0, Math.ceil(resolution.cameraParticipants.length / pageSize) - 1)
  // With 3 cameras at 2 a page the last page is 1; with 2 cameras it is 0, and a viewer on page 1
  // is moved there. Setting state during rendering makes React render again before anything is
  // shown.
  if (page > lastPage) setPage(lastPage)

  const arrangement = useMemo(() => {
    const aspectOf = ({ id }: StageParticipant) => aspects.get(id) ?? DEFAULT_TILE_ASPECT
    // The question is treated as one more card, a strip over the full width at the bottom. With a
    // height of 800 and a question of 120 it starts at 680.
    const question = { x: 0, y: size.height - questionPx, width: size.width, height: questionPx }
    const facts = {
      size,
      aspectOf,
      hasContent,
      sceneItems,
      cards: questionPx > 0 ? [...cards, question] : cards,
      page,
      pageSize,
      paneRatio,
      previousRowsKey: rowsKey,
    }
    // The facts are spread last, so they win over entries of the same name in the resolution or
    // the screen.
    return arrangeStage({ ...resolution, ...screen, ...facts })
  }, [
    resolution,
    screen,
    size,
    aspects,
    hasContent,
    sceneItems,
    cards,
    questionPx,
    page,
    pageSize,
    paneRatio,
    rowsKey,
  ])
  // The key goes back in as previousRowsKey on the next pass. arrangeStage must settle on one key
  // when given its own result, or this would render without end.
  if (arrangement.rowsKey !== rowsKey) setRowsKey(arrangement.rowsKey)
  // Kept apart from the arrangement, so that scrolling only selects tiles again and does not
  // arrange the stage anew.
  const inView = useMemo(() => tilesInView(arrangement, size, scrolledPx), [arrangement, size, scrolledPx])
  const setPaneRatio = (ratio: number) => setPane({ ratio, token: paneRatioResetToken })
  return {
    arrangement,
    inView,
    size,
    stageRef,
    measureAspect,
    setPage,
    setScrolledPx,
    paneRatio,
    setPaneRatio,
  }
}

/** Says where the content stands whenever that changes, and in the end that it is gone. */
function useContentReport(
  box: Box | undefined,
  frame: RefObject<HTMLElement | null>,
  report: ArrangedStageProps['onContentPlaced'],
) {
  // Taken apart into numbers, so that the effect runs when a value changes and not for each new
  // box object. A missing box becomes width 0, which is reported as null.
  const { x = 0, y = 0, width = 0, height = 0 } = box ?? {}
  useLayoutEffect(() => {
    // The box counts from the frame, which may itself start lower. A y of 10 in a frame with an
    // offsetTop of 40 is reported as 50.
    const top = frame.current?.offsetTop ?? 0
    report?.(width > 0 ? { x, y: y + top, width, height } : null)
  }, [report, frame, x, y, width, height])
  // A separate effect, because a cleanup in the one above would report null between any two boxes.
  // This one does so only on unmounting or when the callback changes, and then the old callback
  // hears null before the new one gets the box.
  useLayoutEffect(() => () => report?.(null), [report])
}

/** Tells the cards over the stage where the page buttons are. */
function usePagerReport(hasPager: boolean, isBeside: boolean) {
  useLayoutEffect(() => {
    if (!hasPager) return undefined
    contentRoom.patch({ pager: isBeside ? { right: PAGER_PX } : { bottom: PAGER_PX } })
    // Also runs when the pager changes sides, so the old edge is withdrawn before the new one is
    // set.
    return () => contentRoom.patch({ pager: null })
  }, [hasPager, isBeside])
}

/** Tells the cards that a scene has arranged the stage, or that a phone's has only people. */
function usePeopleReport(hasScene: boolean, makesRoom: boolean) {
  useLayoutEffect(() => {
    if (!hasScene && !makesRoom) return undefined
    // Both flags are written together and taken back together; a change of either one passes
    // through false for both.
    contentRoom.patch({ hasScene, makesRoom })
    return () => contentRoom.patch({ hasScene: false, makesRoom: false })
  }, [hasScene, makesRoom])
}

/** Draws a resolved stage, and tells the media engine which pictures that takes. */
export function ArrangedStage(props: ArrangedStageProps) {
  const { resolution, screen, pinnedId } = props
  // On a phone, cards would lie over the faces of those who speak.
  const makesRoom = screen.isPhoneStage && !props.content && props.sceneItems.length === 0
  // Reads as 0 where the stage makes no room, so changes in the question's height do not arrange
  // such a stage again.
  const questionPx = useLive(contentRoom, (room) => (makesRoom ? room.questionPx : 0))
  const keepsClear = makesRoom || props.pictureFoot !== null
  const cards = useLive(contentRoom, (room) => (keepsClear ? room.cards : NO_CARDS))
  // Cards act in one of two ways. Where the stage makes room they go into the arrangement and move
  // the people; otherwise they are held back here and only the content's box is moved clear of
  // them.
  const { arrangement, inView, size, stageRef, ...view } = useArrangement(
    props,
    makesRoom ? cards : NO_CARDS,
    questionPx,
  )
  const { separator, pages } = arrangement
  // With content and no pictureFoot, cards is NO_CARDS, so the foot of 0 is only a filler there.
  const content = arrangement.content && {
    ...arrangement.content,
    box: clearOf(arrangement.content.box, cards, props.pictureFoot ?? 0),
  }
  const shown = {
    ...resolution,
    inView,
    pinnedId,
    neighbors: pages?.neighbors ?? [],
    warmMax: props.budget.WARM_VIDEO_MAX,
  }
  const frameRef = useRef<HTMLDivElement>(null)
  useContentReport(content?.box, frameRef, props.onContentPlaced)
  // The same flag sets isUpright on the pager below, so the side reported and the way it is drawn
  // change together.
  usePagerReport(!!pages, screen.isCompactPhone)
  usePeopleReport(!!arrangement.sceneBoxes, makesRoom)
  // Before the stage has been measured its width is 0 and the tiles in view mean nothing, so null
  // is handed over instead of a list.
  const canReport = size.width > 0 && !resolution.resolutionError
  useVisibleVideoReport(canReport ? listVisibleVideos(shown) : null, props.onVisibleVideoUidsChange)

  // The viewport is drawn without a pager too, and then gets page 0 of 1.
  const paging = { page: pages?.page ?? 0, pageCount: pages?.pageCount ?? 1, onPageChange: view.setPage }
  return (
    <div
      ref={frameRef}
      className="absolute inset-0"
      style={useLive(contentRoom, takenEdges)}
      // A thumbnail beside a share or slides is no place for what follows the tiles.
      {...{ [SINGLE_TILE_MARK]: inView.length === 1 && !content ? '' : undefined }}
    >
      <div ref={stageRef} className="absolute inset-0">
        <GalleryPageViewport {...paging}>
          <StagePlane strip={arrangement.strip} onScrolled={view.setScrolledPx}>
            {arrangement.sceneBoxes?.map(({ item, box }, index) => (
              <Slot
                key={`${item.id}:${index}`}
                box={box}
                stage={size}
                z={Math.round(item.z)}
                className="[container-type:size]"
              >
                <SceneBox item={item} />
              </Slot>
            ))}
            {content && (
              <Slot {...content} stage={size} className="hv-stage-content">
                {props.content}
              </Slot>
            )}
            {separator && (
              <Slot box={separator} stage={size}>
                <PaneSeparator ratio={view.paneRatio} stageWidth={size.width} onChange={view.setPaneRatio} />
              </Slot>
            )}
            <PlacedTiles
              placed={inView}
              participants={props.participants}
              byArrival={props.byArrival}
              stage={size}
              isAnimated={!screen.isRecorderMode}
              pinnedId={pinnedId}
              onPin={props.onPin}
              onSourceAspectChange={view.measureAspect}
            />
          </StagePlane>
        </GalleryPageViewport>
        {pages && <GalleryPager {...paging} isUpright={screen.isCompactPhone} />}
      </div>
    </div>
  )
}
