/*
 * Draws the scales behind the layout: distances, corner radii, depth and stacking layers. The
 * distances and corners come from the lists below, while the layers are read from LAYERS itself,
 * so that table follows the real values without an edit here.
 */
import { cn } from '@/lib/look/classNames'
import { LAYERS } from '@/lib/look/layers'
import type { KitSection } from '../kitSection'
import { Specimen, SpecimenGrid } from '../Specimen'

/**
 * The class draws the bar and the size is the number printed beside it, so the two must change
 * together: w-6 is 6 × 4 = 24 pixels at the usual root font size. Class names are spelled out in
 * full because Tailwind finds them by scanning the source and would miss one put together at run
 * time.
 */
const STEPS = [
  { className: 'w-1', size: 4 },
  { className: 'w-2', size: 8 },
  { className: 'w-3', size: 12 },
  { className: 'w-4', size: 16, use: 'inside cards' },
  { className: 'w-6', size: 24, use: 'between groups' },
  { className: 'w-8', size: 32, use: 'around pages' },
  { className: 'w-12', size: 48, use: 'around pages' },
]

const CORNERS = [
  { className: 'rounded-lg', name: '8 controls' },
  { className: 'rounded-xl', name: '12 cards' },
  { className: 'rounded-2xl', name: '16 dialogs' },
]

function Space() {
  // A step without a use prints nothing after its bar, as React skips undefined. In the layers
  // table, the contents class takes each wrapping div out of the layout, so that dt and dd fall
  // straight into the two columns of the dl; with an ordinary div, each pair would share a single
  // cell.
  return (
    <SpecimenGrid>
      <Specimen name="Steps of 4" className="flex-col items-start gap-2">
        {STEPS.map(({ className, size, use }) => (
          <div key={size} className="flex items-center gap-3 text-xs text-muted-foreground">
            <span className="w-5 text-right tabular-nums">{size}</span>
            <span className={cn('h-3 rounded-[2px] bg-primary', className)} />
            {use}
          </div>
        ))}
      </Specimen>
      <Specimen name="Corners">
        {CORNERS.map(({ className, name }) => (
          <div
            key={name}
            className={cn('grid size-20 place-items-center border bg-card text-center text-xs', className)}
          >
            {name}
          </div>
        ))}
      </Specimen>
      <Specimen name="Depth: a border, and one shadow for what floats">
        <div className="grid size-20 place-items-center rounded-xl border bg-card text-xs">border</div>
        <div className="grid size-20 place-items-center rounded-xl border bg-popover text-xs shadow-float">
          float
        </div>
      </Specimen>
      <Specimen name="Layers">
        <dl className="grid grid-cols-[auto_auto] gap-x-4 gap-y-1 text-xs">
          {Object.entries(LAYERS).map(([name, layer]) => (
            <div key={name} className="contents">
              <dt className="text-muted-foreground">{name}</dt>
              <dd className="text-right tabular-nums">{layer}</dd>
            </div>
          ))}
        </dl>
      </Specimen>
    </SpecimenGrid>
  )
}

export const section: KitSection = {
  id: 'space',
  title: 'Space and depth',
  about: 'One scale of distances, three corners, one shadow.',
  order: 120,
  Content: Space,
}
