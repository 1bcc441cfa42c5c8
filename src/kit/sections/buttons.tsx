/*
 * Shows the button in its variants, states, sizes and contents. One table drives the state rows:
 * each variant is drawn five times, with hover and focus held by the forced classes instead of a
 * real pointer or keyboard. Sizes, icons, links and long labels follow in a grid, written out by
 * hand because they do not repeat per variant.
 */
import { ArrowRight, Mic, Plus, Trash2 } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import { Spinner } from '@/components/ui/Spinner'
import { FORCED_FOCUS, FORCED_HOVER } from '../forcedStates'
import type { KitSection } from '../kitSection'
import { LONG_TEXT, Specimen, SpecimenGrid } from '../Specimen'

/**
 * `as const` keeps each variant a literal type. Without it they would widen to string and no
 * longer fit a prop that accepts only certain names.
 */
const VARIANTS = [
  { variant: 'default', name: 'default: the one most important thing', label: 'Go live' },
  { variant: 'outline', name: 'outline: the others', label: 'Invite' },
  { variant: 'ghost', name: 'ghost: tools and rows', label: 'Details' },
  { variant: 'destructive', name: 'destructive: says what is lost', label: 'End for everyone' },
] as const

/**
 * The second and third button of a row look like the first until installForcedStates has run,
 * since the rules for those two classes are made there. The busy button is disabled as well as
 * aria-busy: aria-busy alone announces the state but does not stop a press.
 */
function Buttons() {
  // Buttons with only an icon carry an aria-label, because the icon is hidden from screen readers
  // and would leave them nameless. In the last example the cut text sits in its own span: an
  // ellipsis needs a block that can shrink, and loose text in a flex row is not one.
  return (
    <div className="flex flex-col gap-8">
      {VARIANTS.map(({ variant, name, label }) => (
        <Specimen key={variant} name={`${name} · at rest, hover, focus, disabled, busy`}>
          <Button variant={variant}>{label}</Button>
          <Button variant={variant} className={FORCED_HOVER}>
            {label}
          </Button>
          <Button variant={variant} className={FORCED_FOCUS}>
            {label}
          </Button>
          <Button variant={variant} disabled>
            {label}
          </Button>
          <Button variant={variant} disabled aria-busy>
            <Spinner />
            {label}
          </Button>
        </Specimen>
      ))}
      <SpecimenGrid>
        <Specimen name="Sizes: sm, default, lg, icon">
          <Button size="sm">Save</Button>
          <Button>Save</Button>
          <Button size="lg">Save</Button>
          <Button size="icon" aria-label="Microphone">
            <Mic aria-hidden />
          </Button>
        </Specimen>
        <Specimen name="With icons, and as a link">
          <Button variant="outline">
            <Plus aria-hidden /> New event
          </Button>
          <Button variant="ghost" size="icon" aria-label="Delete">
            <Trash2 aria-hidden />
          </Button>
          <Button asChild variant="ghost">
            <a href="#buttons">
              Recordings <ArrowRight aria-hidden />
            </a>
          </Button>
        </Specimen>
        <Specimen name="A long label: wrap, or one line with its end cut">
          <Button wrap variant="outline" className="w-full justify-start text-left">
            {LONG_TEXT}
          </Button>
          <Button variant="outline" className="w-full justify-start">
            <span className="truncate">{LONG_TEXT}</span>
          </Button>
        </Specimen>
      </SpecimenGrid>
    </div>
  )
}

/**
 * The id is also the target of the "Recordings" link above, so change both together.
 */
export const section: KitSection = {
  id: 'buttons',
  title: 'Buttons',
  about: 'One primary button on a screen at most. The label says what happens.',
  order: 200,
  Content: Buttons,
}
