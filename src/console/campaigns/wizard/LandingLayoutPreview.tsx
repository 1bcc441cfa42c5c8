/*
 * Draws a small picture of a landing page layout from a table of rectangles. The layout id picks
 * the list of blocks, and each block names an ink that is turned into a fill and an opacity when
 * drawn. Only the active preview looks at the brand kit; the others stay in faint white.
 */
import { type AnyRecord, recordOf } from '@protocol/fields'
import { normalizeHexColor } from '@/lib/look/hexColors'
import { DEFAULT_BRAND_ACCENT, DEFAULT_BRAND_PRIMARY } from '@/public/model/page/landingTemplate'

/** "strong" is a headline or a button, "soft" a text or a field. The card measures 160 by 90. */
type Block = readonly [ink: 'panel' | 'strong' | 'soft', x: number, y: number, width: number, height: number]

const rows = (x: number, tops: number[], width: number, height: number) =>
  tops.map((y): Block => ['soft', x, y, width, height])

/**
 * Blocks are painted in list order, so a panel must come before what lies on it. The top left
 * corner is the React key, so no two blocks of one layout may share it.
 */
const WIREFRAMES: Record<string, readonly Block[] | undefined> = {
  classic_saas: [
    ['panel', 8, 8, 80, 74],
    ['strong', 15, 20, 58, 9],
    ...rows(15, [36, 44], 64, 4),
    ['strong', 15, 59, 30, 10],
    ['panel', 94, 8, 58, 74],
    ['strong', 101, 18, 28, 5],
    ...rows(101, [31, 46, 61], 44, 10),
  ],
  centered_big_promise: [
    ['strong', 16, 19, 128, 12],
    ...rows(32, [39, 47], 96, 4),
    ['strong', 60, 60, 40, 11],
  ],
  background_card: [['panel', 20, 16, 120, 58], ['strong', 40, 29, 80, 10], ...rows(34, [47, 55], 92, 4)],
  agenda_first: [
    ['strong', 10, 14, 52, 8],
    ...rows(10, [31, 47, 63], 74, 12),
    ['strong', 94, 28, 56, 14],
    ['soft', 94, 49, 56, 14],
  ],
  editorial_event: [
    ['soft', 10, 16, 24, 3],
    ['strong', 10, 26, 76, 10],
    ['strong', 10, 40, 56, 10],
    ...rows(10, [59, 67], 70, 4),
    ['soft', 96, 8, 56, 74],
  ],
}

const OTHER_WIREFRAME: readonly Block[] = [
  ['strong', 10, 14, 72, 48],
  ['soft', 10, 69, 56, 4],
  ...rows(92, [20, 36], 58, 11),
  ['strong', 92, 56, 58, 12],
]

interface LandingLayoutPreviewProps {
  layoutId: string
  active: boolean
  brandKit?: AnyRecord
}

/** A wireframe of a page's layout; the chosen one has the brand's colors. */
export function LandingLayoutPreview({ layoutId, active, brandKit }: LandingLayoutPreviewProps) {
  const { primary, accent } = recordOf(brandKit?.colors)
  const inks = {
    panel: { fill: 'white', opacity: 0.05 },
    strong: active
      ? { fill: normalizeHexColor(primary, DEFAULT_BRAND_PRIMARY), opacity: 0.7 }
      : { fill: 'white', opacity: 0.15 },
    soft: active
      ? { fill: normalizeHexColor(accent, DEFAULT_BRAND_ACCENT), opacity: 0.3 }
      : { fill: 'white', opacity: 0.1 },
  }
  const backdrop =
    layoutId === 'background_card' ? 'bg-linear-to-br from-slate-700 to-slate-950' : 'bg-slate-950'
  // The own-property check keeps out inherited names such as "constructor", which would yield a
  // function instead of a list. Unknown and empty ids get the general wireframe.
  const wireframe = (Object.hasOwn(WIREFRAMES, layoutId) && WIREFRAMES[layoutId]) || OTHER_WIREFRAME
  return (
    <svg aria-hidden viewBox="0 0 160 90" className={`w-full rounded-lg border ${backdrop}`}>
      {wireframe.map(([ink, x, y, width, height]) => (
        <rect key={`${x} ${y}`} {...{ x, y, width, height }} rx={Math.min(3, height / 2)} {...inks[ink]} />
      ))}
    </svg>
  )
}
