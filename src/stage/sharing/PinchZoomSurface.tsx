/*
 * Tracks the fingers on a shared picture and turns their movement into a shift and a scale for its
 * content. Each press or lift stores a grip, the zoom and finger positions at that moment, and
 * each move computes the new zoom from that grip. Finger positions live in refs, while the zoom is
 * state because it is drawn.
 */
import { type PointerEvent, type ReactNode, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { fitAspectBox, type Size } from '../geometry/boxes'
import { NO_ZOOM, type Point, type Zoom, zoomAfterMove } from './pinchZoom'

/** The size of the picture inside a container that shows its video whole. */
function sharedContentBox(container: HTMLElement): Size {
  const { clientWidth: width, clientHeight: height } = container
  const video = container.querySelector('video')
  // Before the video's size is known its width is 0, so the whole container counts as the picture.
  return video?.videoWidth
    ? fitAspectBox(width, height, video.videoWidth / video.videoHeight)
    : { width, height }
}

function pointOf({ currentTarget, clientX, clientY }: PointerEvent): Point {
  const { left, top, width, height } = currentTarget.getBoundingClientRect()
  // Measured from the middle of the surface: in one 400 wide at the left edge, a press at 300
  // gives x = 100. The surface itself is not scaled, so the zoom does not distort these points.
  return { x: clientX - left - width / 2, y: clientY - top - height / 2 }
}

/** Lets two fingers zoom into a shared screen and one move it. Give it a key to start anew for another share. */
export function PinchZoomSurface({ enabled, children }: { enabled: boolean; children: ReactNode }) {
  const t = useTranslation()
  const [zoom, setZoom] = useState(NO_ZOOM)
  const fingers = useRef(new Map<number, Point>())
  const start = useRef<{ zoom: Zoom; fingers: Point[] }>({ zoom, fingers: [] })
  // Resets during rendering, so no zoomed picture is drawn while disabled. The comparison with
  // `NO_ZOOM` ends the repeat.
  if (!enabled && zoom !== NO_ZOOM) setZoom(NO_ZOOM)

  // Without a new grip whenever a finger comes or goes, the picture would jump.
  const takeGrip = () => (start.current = { zoom, fingers: [...fingers.current.values()] })
  // `delete` returns false for an unknown pointer, which then leaves the grip alone.
  const lift = ({ pointerId }: PointerEvent) => fingers.current.delete(pointerId) && takeGrip()
  const gestures = {
    onPointerDown(event: PointerEvent) {
      // `isPrimary` marks the first finger. Older ones were lifted while a pen took the events.
      if (event.isPrimary) fingers.current.clear()
      fingers.current.set(event.pointerId, pointOf(event))
      // Capture keeps moves and the lift coming here after the finger leaves the surface.
      event.currentTarget.setPointerCapture(event.pointerId)
      takeGrip()
    },
    onPointerMove(event: PointerEvent<HTMLElement>) {
      // Skips pointers that hover without a press.
      if (!fingers.current.has(event.pointerId)) return
      // Replacing a value keeps its place in the map, so fingers stay in the same order as in the
      // grip.
      fingers.current.set(event.pointerId, pointOf(event))
      const sizes = {
        surface: event.currentTarget.getBoundingClientRect(),
        picture: sharedContentBox(event.currentTarget),
      }
      setZoom(zoomAfterMove(start.current, [...fingers.current.values()], sizes))
    },
    onPointerUp: lift,
    onPointerCancel: lift,
  }

  return (
    <>
      <div
        className={cn('absolute inset-0 overflow-hidden', enabled && 'touch-none')}
        {...(enabled && gestures)}
      >
        <div
          className="absolute inset-0"
          style={{ transform: `translate(${zoom.x}px, ${zoom.y}px) scale(${zoom.scale})` }}
        >
          {children}
        </div>
      </div>
      {zoom.scale > 1.01 && (
        <button
          type="button"
          aria-label={t('Reset zoom on the shared content')}
          className="hv-stage-button hv-share-corner focus-ring mx-13 px-3 tabular-nums"
          onClick={() => setZoom(NO_ZOOM)}
        >
          {zoom.scale.toFixed(1)}x
        </button>
      )}
    </>
  )
}
