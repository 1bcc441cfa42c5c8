import { type CSSProperties, useLayoutEffect } from 'react'
import type { StageElement } from '@protocol/room/records'
import { useLive } from '@/lib/live/useLive'
import { useMeetingState } from '@/realtime/room/useMeetingState'
import { STAGE_VARIABLES } from '@/stage/chrome'
import { contentRoom } from '@/stage/contentRoom'
import { readVideo } from '../records/media/video'
import { normalizeWebOverlayConfig } from '../records/webOverlay'
import { bandsOf } from './arrangeClassic'

/** What stands beside the people where there is room for both. */
export const BESIDE_PEOPLE = ['presentation', 'image']
const CLEAR_OF_BANDS = [...BESIDE_PEOPLE, 'video']
/** Silent content, hidden while something is on that was shown later: a screen, the whiteboard or other content. */
const GIVES_WAY = [...BESIDE_PEOPLE, 'web_overlay']
/** Above the level of content, and under that of overlays. */
const OVER_VIDEO = 37

/** For a box that keeps clear of the stage's controls and bands: what is inside needs no insets. */
export const NO_CONTROLS: Record<string, string> = {
  [STAGE_VARIABLES.top]: '0px',
  [STAGE_VARIABLES.bottom]: '0px',
  [STAGE_VARIABLES.canvasBottom]: '0px',
  '--studio-top-inset': '0px',
  '--hv-control-shelf': '0px',
  '--hve-foot-bars': '0px',
}

/** Whether content leaves no room for other content: a small video or web page does, and a video behind the people. */
function takesStage({ type, data }: StageElement): boolean {
  if (type === 'video') return readVideo(data).display_mode === 'fullscreen'
  if (type === 'web_overlay') return normalizeWebOverlayConfig(data).position === 'fullscreen'
  return BESIDE_PEOPLE.includes(type)
}

/**
 * Where slides and documents stand: beside the people where the stage has room for both, else over
 * all of it, but clear of running prices. Also tells the stage how much to leave free.
 */
export function useContentRoom(
  elements: readonly StageElement[],
  shelfPx: number,
): (kind: string) => CSSProperties | undefined {
  const sharedSince = useMeetingState(({ screenShareState: { isSharing, audioOnly, startedAt } }) =>
    isSharing && !audioOnly ? (startedAt ?? 0) : 0,
  )
  const boardSince = useLive(contentRoom, (room) => room.boardSince ?? 0)
  const onWholeStage = elements.filter(takesStage)
  // A host's own preview has no time, and stands in front.
  const shownSince = onWholeStage.map(({ _shownAt = Infinity }) => _shownAt)
  const isBehind = (element: StageElement) => {
    const { type, _shownAt = Infinity } = element
    const others = onWholeStage.includes(element) ? shownSince : []
    return GIVES_WAY.includes(type) && _shownAt < Math.max(sharedSince, boardSince, ...others)
  }
  // What is shown later than a video covers it.
  const hasVideo = onWholeStage.some(({ type }) => type === 'video')
  const isWanted =
    !hasVideo && elements.some((element) => BESIDE_PEOPLE.includes(element.type) && !isBehind(element))
  const bands = bandsOf(elements)
  const top = bands.top > 0 ? `calc(var(--studio-top-inset, 0px) + ${bands.top}rem)` : undefined
  // A sound's bar stays while it plays, so slides keep clear of it. Other controls show briefly.
  const hasSoundBar = shelfPx > 0 && elements.some(({ type }) => type === 'audio')
  const bottom =
    bands.foot > 0 || hasSoundBar
      ? `calc(${shelfPx}px + var(${STAGE_VARIABLES.canvasBottom}, 0px) + ${bands.foot}rem)`
      : undefined
  const box = useLive(contentRoom, (room) => room.box)
  useLayoutEffect(() => {
    contentRoom.patch({ isWanted, taken: { top, bottom } })
    return () => contentRoom.patch({ isWanted: false, taken: {} })
  }, [isWanted, top, bottom])
  return (kind) => {
    if (elements.some((element) => element.type === kind && isBehind(element))) return { display: 'none' }
    const isCover = hasVideo && BESIDE_PEOPLE.includes(kind)
    if (box && BESIDE_PEOPLE.includes(kind) && !isCover)
      return { inset: 'auto', left: box.x, top: box.y, width: box.width, height: box.height }
    const clear = (top || bottom) && CLEAR_OF_BANDS.includes(kind) && { ...NO_CONTROLS, top, bottom }
    return { ...clear, ...(isCover && { zIndex: OVER_VIDEO }) }
  }
}
