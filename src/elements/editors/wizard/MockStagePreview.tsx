/*
 * Draws a make-believe video stage and lays an element's preview over it. The scaled variant
 * renders the full stage at a fixed size and shrinks or enlarges the result as a whole, so the
 * preview's layout does not depend on the space at hand. Layers are stacked in source order:
 * tiles, then a darkening vignette, then the preview on top.
 */
import type { ReactNode } from 'react'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useElementSize } from '@/lib/look/useElementSize'

/**
 * The order matters, since the small stage shows only the first entries. The initials serve as
 * React keys and must stay unique.
 */
const SAMPLE_PEOPLE = [
  { name: '', initials: 'Y', colors: 'from-violet-900 to-indigo-950' },
  { name: 'Maya R.', initials: 'MR', colors: 'from-teal-900 to-slate-950' },
  { name: 'Jon K.', initials: 'JK', colors: 'from-sky-900 to-slate-950' },
  { name: 'Ana L.', initials: 'AL', colors: 'from-rose-950 to-slate-950' },
] as const

/**
 * The font size set in grid also scales the tiles, which are measured in em: initials of 3.5em
 * come to 28px at the 8px of "mini".
 */
const SIZES = {
  mini: { people: 2, dotsPx: 16, grid: 'gap-1 p-1.5 text-[8px]' },
  full: { people: 4, dotsPx: 24, grid: 'gap-3 p-4 text-sm' },
} as const

/**
 * A person with an empty name is shown as the viewer, with a translated "You", a brighter border
 * and a dot in the success color.
 */
function SampleTile({ name, initials, colors }: (typeof SAMPLE_PEOPLE)[number]) {
  const t = useTranslation()
  return (
    <div
      className={cn(
        'relative grid place-items-center rounded-[0.9em] border border-white/8 bg-linear-to-br',
        colors,
        !name && 'border-white/25 inset-ring inset-ring-white/10',
      )}
    >
      <span className="text-[3.5em] font-semibold text-white/15">{initials}</span>
      <span className="absolute bottom-[0.6em] left-[0.6em] flex items-center gap-[0.45em] rounded-full bg-black/45 px-[0.7em] py-[0.2em] text-white/80">
        <span className={cn('size-[0.5em] rounded-full', name ? 'bg-stage-muted' : 'bg-stage-success')} />
        {name || t('You')}
      </span>
    </div>
  )
}

/** A stage with sample people, to lay the preview of an element over. */
export function MockStagePreview({
  size = 'mini',
  className,
  children,
}: {
  size?: keyof typeof SIZES
  className?: string
  children?: ReactNode
}) {
  const { people, dotsPx, grid } = SIZES[size]
  return (
    <div
      className={cn(
        'relative isolate size-full overflow-hidden rounded-xl bg-linear-to-br from-stage to-stage-tile',
        className,
      )}
    >
      <div
        aria-hidden
        className={cn(
          'absolute inset-0 grid auto-rows-fr grid-cols-2 bg-[radial-gradient(#ffffff12_1px,transparent_1px)]',
          grid,
        )}
        style={{ backgroundSize: `${dotsPx}px ${dotsPx}px` }}
      >
        {SAMPLE_PEOPLE.slice(0, people).map((person) => (
          <SampleTile key={person.initials} {...person} />
        ))}
      </div>
      <div className="absolute inset-0 bg-radial from-transparent from-50% to-black/40" />
      {children && <div className="absolute inset-0">{children}</div>}
    </div>
  )
}

/**
 * Layout size in pixels, before scaling.
 */
const STAGE_SIZE = { width: 960, height: 540 }

/** The mock stage at the size of a real one, scaled to fit its box: elements keep the proportions they have live. */
export function ScaledStagePreview({ children }: { children: ReactNode }) {
  const [box, measure] = useElementSize()
  // The smaller ratio wins, so the whole stage fits. A box of 480 by 400 gives 0.5 and about 0.74;
  // at 0.5 the stage measures 480 by 270 and is centered with space above and below.
  const scale = Math.min(box.width / STAGE_SIZE.width, box.height / STAGE_SIZE.height)
  return (
    <div ref={measure} className="relative size-full overflow-hidden">
      <div className="absolute top-1/2 left-1/2 -translate-1/2" style={{ ...STAGE_SIZE, scale }}>
        <MockStagePreview size="full" className="rounded-3xl border-2 border-white/10">
          {children}
        </MockStagePreview>
      </div>
    </div>
  )
}
