/*
 * Keeps the zoom and the pan of one viewer's page, and supplies the buttons and drag handlers that
 * change them. The pan is in pixels from the centred position and is held within the edges of the
 * enlarged page.
 */
import { ZoomIn, ZoomOut } from 'lucide-react'
import { type PointerEvent, useRef, useState } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { BarButton } from '../playback/barControls'

const ZOOM_STEPS = [1, 1.25, 1.5, 2, 3, 4]
const WHOLE = { zoom: 1, panX: 0, panY: 0 }

/** How one person looks at a page; nobody else sees it. A zoomed page is moved by dragging. */
export function useSlideZoom(page: number) {
  const t = useTranslation()
  const [held, setHeld] = useState({ ...WHOLE, page })
  // On another page the zoom stays but the pan starts at the centre, without an effect or an extra
  // render.
  const view = held.page === page ? held : { ...WHOLE, zoom: held.zoom, page }
  const grip = useRef<{ x: number; y: number }>(null)
  const isZoomed = view.zoom > 1

  const zoomTo = (zoom = view.zoom) => {
    // Scales the pan with the room to move: from 2 to 3 a pan of 100 becomes 200, and at 1 it
    // becomes 0. Unzoomed, the division would be by zero.
    const share = isZoomed ? (zoom - 1) / (view.zoom - 1) : 0
    setHeld({ page, zoom, panX: view.panX * share, panY: view.panY * share })
  }
  const within = (pan: number, length: number) => {
    // A box 800 wide at zoom 1.5 can move 200 to either side.
    const farthest = (length * (view.zoom - 1)) / 2
    return Math.max(-farthest, Math.min(farthest, pan))
  }
  const dragging = {
    onPointerDown({ button, clientX, clientY, currentTarget, pointerId }: PointerEvent) {
      if (button !== 0) return
      // Capture keeps the moves coming outside the box, and its loss, on release or cancel, ends
      // the drag.
      currentTarget.setPointerCapture(pointerId)
      // With the pointer at 300 and a pan of 50 the grip is 250, so moving to 320 gives a pan of
      // 70.
      grip.current = { x: clientX - view.panX, y: clientY - view.panY }
    },
    onPointerMove({ clientX, clientY, currentTarget: box }: PointerEvent) {
      if (!grip.current) return
      const panX = within(clientX - grip.current.x, box.clientWidth)
      setHeld({ ...view, panX, panY: within(clientY - grip.current.y, box.clientHeight) })
    },
    onLostPointerCapture: () => void (grip.current = null),
  }

  // Works because each zoom set here is one of the steps.
  const step = ZOOM_STEPS.indexOf(view.zoom)
  const cluster = (
    <>
      <BarButton
        icon={ZoomOut}
        title={t('Zoom out')}
        disabled={!isZoomed}
        onClick={() => zoomTo(ZOOM_STEPS[step - 1])}
      />
      <button
        type="button"
        title={t('Reset zoom')}
        className="hv-bar-button focus-ring w-12 px-0 tabular-nums"
        onClick={() => zoomTo(1)}
      >
        {view.zoom * 100}%
      </button>
      <BarButton
        icon={ZoomIn}
        title={t('Zoom in')}
        disabled={step === ZOOM_STEPS.length - 1}
        onClick={() => zoomTo(ZOOM_STEPS[step + 1])}
      />
    </>
  )
  return { view, isZoomed, cluster, dragging: isZoomed ? dragging : undefined, reset: () => zoomTo(1) }
}

export type SlideZoom = ReturnType<typeof useSlideZoom>
