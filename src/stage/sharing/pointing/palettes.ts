import { text } from '@/lib/language/text'
import {
  LASER_COLOR_IDS,
  normalizeLaserColorId,
  type LaserColorId,
} from '@/realtime/room/records/stage/laserPointer'

export const DEFAULT_PEN_COLOR = '#a855f7'

/** The pens, in the order of the toolbar. */
export const ANNOTATION_COLORS = [
  { id: 'purple', label: text('Purple'), hex: DEFAULT_PEN_COLOR },
  { id: 'red', label: text('Red'), hex: '#ef4444' },
  { id: 'orange', label: text('Orange'), hex: '#f97316' },
  { id: 'yellow', label: text('Yellow'), hex: '#facc15' },
  { id: 'green', label: text('Green'), hex: '#22c55e' },
  { id: 'blue', label: text('Blue'), hex: '#3b82f6' },
  { id: 'white', label: text('White'), hex: '#f9fafb' },
] as const

const PINK = { label: text('Pink'), hex: '#ec4899' }

/** A laser is a white core in a glow of its color; a dark hairline keeps it visible on a white page. */
function laserOf(id: LaserColorId) {
  const { label, hex } = ANNOTATION_COLORS.find((pen) => pen.id === id) ?? PINK
  return {
    id,
    label,
    gradient: `radial-gradient(circle, #fff 0 18%, ${hex} 58%)`,
    glow: `0 0 0 1px #0004, 0 0 10px 3px ${hex}cc, 0 0 24px 8px ${hex}55`,
    trailColor: hex,
    trailGlow: `0 0 8px 2px ${hex}99`,
  }
}

export const LASER_COLORS = LASER_COLOR_IDS.map(laserOf)

/** The look of a laser color; pink for an unknown one. */
export const laserColorById = (id: unknown) => laserOf(normalizeLaserColorId(id))
