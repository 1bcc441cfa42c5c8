/*
 * Matches the timeline's videos to elements in the stage's DOM, sets the file videos to the time
 * and lists the visible embeds for the caller. The SteppedVideo of an element is kept between
 * calls, because its still and its state must carry over from one moment to the next.
 */
import type { TimelineVideoEntry, TimelineVideos } from '../timeline/videoRuntime'
import { SteppedVideo } from './SteppedVideo'

const stepped = new WeakMap<HTMLVideoElement, { mediaKey: string; video: SteppedVideo }>()

function steppedVideoOf(element: HTMLVideoElement): SteppedVideo {
  const mediaKey = element.dataset.renderMediaKey || element.currentSrc || element.src
  const known = stepped.get(element)
  if (known?.mediaKey === mediaKey) return known.video
  // A SteppedVideo may have hidden the element behind its still, so the old one must uncover it
  // before another takes over.
  known?.video.uncover()
  const video = new SteppedVideo(element)
  stepped.set(element, { mediaKey, video })
  return video
}

function findOnStage<Found extends HTMLElement>(selector: string, videos: TimelineVideos) {
  // With a single video in the timeline, an element whose own id is not in it still gets that
  // video; with several there is no such fallback.
  const only = videos.size === 1 ? [...videos.keys()][0] : undefined
  return [...document.querySelectorAll<Found>(`[data-studio-stage-overlay] ${selector}`)].flatMap(
    (element) => {
      const id = [element.dataset.renderElementId, only].find((one) => one && videos.has(one)) ?? ''
      const entry = videos.get(id)
      return entry ? [{ element, id, entry }] : []
    },
  )
}

/** Sets the stage's file videos to a time. The players of hosting services are only listed: the renderer moves them. */
export async function alignTimelineVideos(
  videos: TimelineVideos,
  t: number,
): Promise<{ moving: boolean; embeds: { id: string; entry: TimelineVideoEntry }[] }> {
  const files = findOnStage<HTMLVideoElement>('video[data-render-element-id]', videos)
  const moves = await Promise.all(files.map(({ element, entry }) => steppedVideoOf(element).align(entry, t)))
  const embeds = findOnStage('[data-render-embed="true"]', videos).filter(
    ({ element, entry }) => entry.embed && element.getClientRects().length > 0,
  )
  return { moving: moves.includes(true), embeds }
}
