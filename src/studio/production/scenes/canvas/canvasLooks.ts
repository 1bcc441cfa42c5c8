/*
 * Maps the kind of a box to its icon and colors, and its measures to inline styles. Thumbnails and
 * the editable canvas both draw from here, so a box has the same icon and place in each.
 */
import {
  Image,
  MessageCircleQuestion,
  Monitor,
  MousePointerClick,
  PanelBottom,
  Type,
  Video,
} from 'lucide-react'
import type { SceneCanvasItem } from '@/stage/rules/scenes/sceneCanvas'
import './canvas.css'

/**
 * Also the look of a kind that has no entry below, `text` included, so a lookup cannot come back
 * empty.
 */
const TEXT = { Icon: Type, colors: 'border-white/25 bg-white/10 text-white' }

const LOOKS = new Map([
  ['camera', { Icon: Video, colors: 'border-purple-400/70 bg-purple-500/25 text-purple-100' }],
  ['screen_share', { Icon: Monitor, colors: 'border-sky-400/70 bg-sky-500/20 text-sky-100' }],
  ['image', { Icon: Image, colors: 'border-emerald-400/70 bg-emerald-500/20 text-emerald-100' }],
  ['lower_third', { Icon: PanelBottom, colors: 'border-purple-300/70 bg-brand-purple text-white' }],
  ['cta', { Icon: MousePointerClick, colors: 'border-pink-400 bg-pink-600/80 text-white' }],
  ['qa', { Icon: MessageCircleQuestion, colors: 'border-amber-400/70 bg-amber-500/20 text-amber-100' }],
  ['background', { Icon: Image, colors: 'scene-canvas-background border-white/10' }],
])

/** The icon of a kind of box, and its colors in a thumbnail. */
export const canvasLookOf = (type: string) => LOOKS.get(type) ?? TEXT

/** Where a box stands on its canvas. */
export const canvasPlaceOf = ({ x, y, w, h, z }: SceneCanvasItem) => ({
  left: `${x}%`,
  top: `${y}%`,
  width: `${w}%`,
  height: `${h}%`,
  zIndex: z,
})
