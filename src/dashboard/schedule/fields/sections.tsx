/*
 * Draws the layout pieces of a settings form: a box that folds, a switch that reveals further
 * controls, a card around such a switch, and pills for a few choices. What is on or chosen comes
 * in through props, and a press calls back without changing it here. The folding box is the
 * exception: it keeps its own open state unless the parent takes that over. The card hands its
 * props on to the switch row, so both read the same `checked` flag.
 */
import { ChevronDown, type LucideIcon } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { SwitchRow, type SwitchRowProps } from '@/components/ui/SwitchRow'
import { cn } from '@/lib/look/classNames'

export interface CollapsibleSectionProps {
  id?: string
  title: string
  icon?: LucideIcon
  /**
   * Left out only when undefined, so a count of 0 still gets its badge.
   */
  badge?: ReactNode
  /**
   * Read at the first render alone, since it just seeds the state; changing it later neither opens
   * nor closes the section.
   */
  defaultOpen?: boolean
  /** Given together with `onOpenChange`, if the form itself can open the section. */
  isOpen?: boolean
  /**
   * Receives the wanted state, the opposite of the one shown. It replaces the section's own
   * setter, so a parent that passes it without `isOpen` gets the calls while the section stays as
   * it was.
   */
  onOpenChange?: (isOpen: boolean) => void
  className?: string
  /**
   * Stay mounted while the section is closed, so their state survives. `inert` and `invisible`
   * then keep them away from focus and screen readers.
   */
  children: ReactNode
}

/** A box of settings that opens and closes. */
export function CollapsibleSection({
  id,
  title,
  icon: Icon,
  badge,
  className,
  children,
  ...state
}: CollapsibleSectionProps) {
  const [ownOpen, setOwnOpen] = useState(state.defaultOpen ?? false)
  const { isOpen = ownOpen, onOpenChange = setOwnOpen } = state
  return (
    <section id={id} className={cn('rounded-xl border', className)}>
      <h3>
        <button
          type="button"
          aria-expanded={isOpen}
          onClick={() => onOpenChange(!isOpen)}
          className="focus-ring flex min-h-12 w-full items-center gap-3 rounded-xl px-4 py-2 text-left text-sm font-semibold transition-colors hover:bg-accent/40"
        >
          {Icon && <Icon aria-hidden className="size-4 shrink-0 text-muted-foreground" />}
          <span className="min-w-0 flex-1 wrap-anywhere">{title}</span>
          {badge !== undefined && <Badge variant="secondary">{badge}</Badge>}
          <ChevronDown
            aria-hidden
            className={cn('size-4 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
          />
        </button>
      </h3>
      <div
        inert={!isOpen}
        className={cn(
          'grid transition-[grid-template-rows,opacity,visibility] duration-200 motion-reduce:transition-none',
          isOpen ? 'grid-rows-[1fr]' : 'invisible grid-rows-[0fr] opacity-0',
        )}
      >
        <div className="relative min-h-0 min-w-0 overflow-hidden">
          <div className="flex flex-col gap-5 p-4 pt-2">{children}</div>
        </div>
      </div>
    </section>
  )
}

/**
 * `checked` also decides whether the children are mounted: unlike in a closed section, they lose
 * their own state when the switch goes off, so values to keep belong in the form.
 */
export interface SettingToggleRowProps extends Omit<SwitchRowProps, 'className' | 'disabled'> {
  /** Further controls, shown while the switch is on. */
  children?: ReactNode
}

/** A switch that may bring settings of its own. */
export const SettingToggleRow = ({ children, ...row }: SettingToggleRowProps) => (
  <div className="flex flex-col gap-4">
    <SwitchRow {...row} />
    {row.checked && children && (
      <div className="flex flex-col gap-4 border-l-2 border-primary/40 pl-4 motion-safe:animate-fade-in">
        {children}
      </div>
    )}
  </div>
)

/** A box with one switch, for a feature that brings settings of its own. */
export const FeatureCard = ({ icon: Icon, ...row }: SettingToggleRowProps & { icon: LucideIcon }) => (
  <div
    className={cn(
      'flex gap-3 rounded-xl border p-4 transition-colors',
      row.checked && 'border-primary/35 bg-primary/4',
    )}
  >
    <span className="grid size-9 shrink-0 place-items-center rounded-lg bg-foreground/6 text-muted-foreground max-sm:hidden">
      <Icon aria-hidden className="size-4" />
    </span>
    <div className="min-w-0 flex-1">
      <SettingToggleRow {...row} />
    </div>
  </div>
)

/** One of a few choices that stand side by side. */
export const Chip = ({
  isChosen,
  onClick,
  children,
}: {
  isChosen: boolean
  onClick: () => void
  children: ReactNode
}) => (
  <button
    type="button"
    aria-pressed={isChosen}
    onClick={onClick}
    className={cn(
      'focus-ring h-8 rounded-full border px-3 text-xs font-medium transition-colors pointer-coarse:h-11',
      isChosen
        ? 'border-primary bg-primary text-primary-foreground'
        : 'border-input text-muted-foreground hover:bg-accent hover:text-foreground',
    )}
  >
    {children}
  </button>
)
