/*
 * Keeps every overlay mounted under its id, so that it can still animate after it has been hidden
 * or has left the list.
 */
import { useState, type ReactNode } from 'react'
import { useLingering } from '@/lib/motion/useLingering'
import type { StageOverlay } from '../../rules/overlays/stageOverlay'
import './streamOverlays.css'

const EXIT_MS = 300

type Draw = (overlay: StageOverlay) => ReactNode

function Lingering({ overlay, draw }: { overlay: StageOverlay | undefined; draw: Draw }) {
  const { shown, isLeaving } = useLingering(overlay, EXIT_MS)
  if (!shown) return null
  return (
    <div className="contents" data-overlay={shown.type} data-leaving={isLeaving ? '' : undefined}>
      {draw(shown)}
    </div>
  )
}

/** Draws the visible overlays in their order. One that is hidden or deleted stays for its exit. */
export function VisibleOverlays({ overlays, draw }: { overlays: readonly StageOverlay[]; draw: Draw }) {
  const listed = overlays.map(({ id }) => id)
  const [known, setKnown] = useState(listed)
  // Listed ids come first and set the order; those that left follow. Known a, b and listed b, c
  // give b, c, a.
  const ids = [...new Set([...listed, ...known])]
  // Setting state during render is fine here: the next pass finds equal lengths and stops.
  if (ids.length > known.length) setKnown(ids)
  return ids.map((id) => (
    <Lingering
      key={id}
      overlay={overlays.find((overlay) => overlay.id === id && overlay.isVisible)}
      draw={draw}
    />
  ))
}
