/*
 * Draws a type specimen for the kit: one row per entry of a size table, then two fixed rows for
 * figures and for codes. Each row has a label, a sample and a note on use. The exported record
 * carries the component with its title, blurb and order.
 */
import { cn } from '@/lib/look/classNames'
import type { KitSection } from '../kitSection'

/**
 * `size` is printed as the label and serves as the React key, so it must stay unique. The sample
 * takes its real size from `className`; change both together.
 */
const SIZES = [
  { className: 'text-3xl font-semibold', size: 32, use: 'text-3xl, the number people came for' },
  { className: 'text-2xl font-semibold', size: 24, use: 'text-2xl, page titles' },
  { className: 'text-xl font-semibold', size: 20, use: 'text-xl, dialogs and groups' },
  { className: 'text-base font-semibold', size: 16, use: 'text-base, cards' },
  { className: 'text-sm', size: 14, use: 'text-sm, everything to be read' },
  { className: 'text-xs', size: 12, use: 'text-xs, second facts' },
]

/**
 * The two fixed rows repeat the grid classes of the mapped ones so that the columns line up; a new
 * column width has to go into all three.
 */
function Type() {
  return (
    <div className="flex flex-col divide-y">
      {SIZES.map(({ className, size, use }) => (
        <div
          key={size}
          className="grid items-baseline gap-x-6 gap-y-1 py-3 sm:grid-cols-[3rem_minmax(0,1fr)_16rem]"
        >
          <span className="text-xs text-muted-foreground tabular-nums">{size}</span>
          <span className={cn('truncate', className)}>Everyone can hear you now</span>
          <span className="text-xs text-muted-foreground">{use}</span>
        </div>
      ))}
      <div className="grid items-baseline gap-x-6 gap-y-1 py-3 sm:grid-cols-[3rem_minmax(0,1fr)_16rem]">
        <span className="text-xs text-muted-foreground">00:00</span>
        <span className="text-2xl font-semibold tabular-nums">01:17:41 · $1,174.10</span>
        <span className="text-xs text-muted-foreground">tabular-nums, for clocks, money and counts</span>
      </div>
      <div className="grid items-baseline gap-x-6 gap-y-1 py-3 sm:grid-cols-[3rem_minmax(0,1fr)_16rem]">
        <span className="text-xs text-muted-foreground">code</span>
        <span className="font-mono text-sm">rtmp://live/K7QF-2M9X-0O1l</span>
        <span className="text-xs text-muted-foreground">font-mono, for codes and keys</span>
      </div>
    </div>
  )
}

/**
 * `about` names the count of sizes, so it changes with the rows of `SIZES`.
 */
export const section: KitSection = {
  id: 'type',
  title: 'Type',
  about: 'Inter in six sizes. Titles are semibold and set a little tighter; weight and color do the rest.',
  order: 110,
  Content: Type,
}
