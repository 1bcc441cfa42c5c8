/*
 * Lays out the color roles and measures how readable the text is on them. Colors puts sample boxes
 * on the page with their role classes, and a Contrast inside a box reads the computed colors of
 * its own place in the tree. The figures therefore come from what is really applied, not from a
 * table. Each Contrast measures after mounting and again when the root element's class or style
 * changes.
 */
import { useEffect, useRef, useState } from 'react'
import { cn } from '@/lib/look/classNames'
import { measuredContrast } from '../contrast'
import type { KitSection } from '../kitSection'
import { Specimen } from '../Specimen'

/** Grounds with the ink that belongs on them. */
const SURFACES = [
  { name: 'background', className: 'bg-background text-foreground' },
  { name: 'card', className: 'bg-card text-card-foreground' },
  { name: 'popover', className: 'bg-popover text-popover-foreground' },
  { name: 'muted', className: 'bg-muted text-muted-foreground' },
  { name: 'secondary', className: 'bg-secondary text-secondary-foreground' },
  { name: 'accent', className: 'bg-accent text-accent-foreground' },
  { name: 'primary', className: 'bg-primary text-primary-foreground' },
  { name: 'destructive', className: 'bg-destructive text-destructive-foreground' },
]

/**
 * The class names are written out although they repeat the names: Tailwind finds classes by
 * scanning the source text, so one joined from parts would get no CSS.
 */
const INKS = [
  { name: 'foreground', className: 'text-foreground' },
  { name: 'muted-foreground', className: 'text-muted-foreground' },
  { name: 'primary', className: 'text-primary' },
  { name: 'success', className: 'text-success' },
  { name: 'warning', className: 'text-warning' },
  { name: 'destructive', className: 'text-destructive' },
]

/**
 * Each ground is combined with each ink: three times six, so 18 measurements.
 */
const INK_GROUNDS = ['bg-background', 'bg-card', 'bg-popover']

/**
 * Backgrounds alone, without an ink, so these are drawn as swatches and get no contrast figure.
 */
const STAGE = [
  { name: 'stage', className: 'bg-stage' },
  { name: 'stage-tile', className: 'bg-stage-tile' },
  { name: 'stage-success', className: 'bg-stage-success' },
  { name: 'stage-warning', className: 'bg-stage-warning' },
  { name: 'stage-error', className: 'bg-stage-error' },
  { name: 'stage-muted', className: 'bg-stage-muted' },
  { name: 'highlight', className: 'bg-highlight' },
  { name: 'brand-gradient', className: 'bg-brand-gradient' },
]

/** Measured in the page, so that it stays true when a color or a brand changes. */
function Contrast() {
  const ref = useRef<HTMLSpanElement>(null)
  // Zero until the first measurement. Real ratios start at 1, so 0.0 on screen means not measured
  // yet.
  const [ratio, setRatio] = useState(0)
  // Runs after mounting, because computed styles can be read only from an element that is in the
  // page. The empty list keeps one observer per instance.
  useEffect(() => {
    // The ref is null once the span is gone, and then nothing is measured or set.
    const measure = () => ref.current && setRatio(measuredContrast(ref.current))
    // The observer reports later changes only, so the first figure needs a call of its own.
    measure()
    const themeChanges = new MutationObserver(measure)
    // Only these two attributes of the root element are watched. A theme set on an inner element
    // would change the colors without a new measurement.
    themeChanges.observe(document.documentElement, { attributes: true, attributeFilter: ['class', 'style'] })
    return () => themeChanges.disconnect()
  }, [])
  // The underline uses the unrounded ratio: 4.46 is shown as 4.5 and still underlined. The data
  // attribute keeps two decimals for whoever needs the finer value. The span sets no color or
  // ground itself, so it measures what it inherits.
  return (
    <span
      ref={ref}
      data-contrast={ratio.toFixed(2)}
      className={cn('tabular-nums', ratio < 4.5 && 'underline')}
    >
      {ratio.toFixed(1)}
    </span>
  )
}

/**
 * A Contrast has to sit inside the element that carries the ink, with the ground on that element
 * or one further out. In the second block the ground is on the list and the ink on the row.
 */
function Colors() {
  return (
    <div className="flex flex-col gap-6">
      <Specimen name="Surfaces, with their ink and its contrast" className="grid grid-cols-2 sm:grid-cols-4">
        {SURFACES.map(({ name, className }) => (
          <div
            key={name}
            className={cn(
              'flex h-20 flex-col justify-between rounded-xl border p-3 text-xs font-medium',
              className,
            )}
          >
            <span className="truncate">{name}</span>
            <Contrast />
          </div>
        ))}
      </Specimen>
      <Specimen name="Inks on the three grounds" className="grid grid-cols-1 sm:grid-cols-3">
        {INK_GROUNDS.map((ground) => (
          <ul key={ground} className={cn('flex flex-col gap-2 rounded-xl border p-4 text-sm', ground)}>
            {INKS.map(({ name, className }) => (
              <li key={name} className={cn('flex justify-between gap-2', className)}>
                <span className="truncate">{name}</span>
                <Contrast />
              </li>
            ))}
          </ul>
        ))}
      </Specimen>
      <Specimen name="Fixed: stage and mark" className="grid grid-cols-2 sm:grid-cols-4">
        {STAGE.map(({ name, className }) => (
          <div key={name} className="flex min-w-0 items-center gap-3">
            <span className={cn('size-10 shrink-0 rounded-lg border', className)} />
            <span className="truncate text-xs text-muted-foreground">{name}</span>
          </div>
        ))}
      </Specimen>
    </div>
  )
}

export const section: KitSection = {
  id: 'colors',
  title: 'Colors',
  about:
    'Screens name a role, never a color: a brand replaces the variables and all of it follows. Text needs a contrast of 4.5; what falls short is underlined.',
  order: 100,
  Content: Colors,
}
