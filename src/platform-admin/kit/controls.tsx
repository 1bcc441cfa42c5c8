/*
 * Renders small controls for admin screens: a native select, a row of filter buttons, a fold-out
 * section and an icon button. None of them keeps React state: the select and the row show the
 * `value` they are given and report a choice through `onChange`, so the parent has to pass the new
 * value back. Both take their choices as pairs of value and translated label. Folding is left to
 * the browser's `details` element.
 */
import { ChevronDown, ChevronRight, type LucideIcon } from 'lucide-react'
import type { ComponentProps, ReactNode } from 'react'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { FIELD_CLASSES } from '@/components/ui/fieldClasses'
import { cn } from '@/lib/look/classNames'
import { formatAdminNumber } from './formats'

/** A value and its translated label. */
export type AdminOption<Value extends string = string> = readonly [value: Value, label: string]

/**
 * The native `value` and `onChange` give way to typed ones, and the callback gets the chosen value
 * instead of an event. Other attributes, such as `disabled`, reach the `select` element itself.
 */
interface AdminSelectProps<Value extends string> extends Omit<
  ComponentProps<'select'>,
  'value' | 'onChange'
> {
  value: Value
  onChange: (value: Value) => void
  /**
   * The values double as React keys, so they must be unique within one list.
   */
  options: readonly AdminOption<Value>[]
}

/** The browser's own select in the look of a field. */
export function AdminSelect<Value extends string>({
  onChange,
  options,
  className,
  ...props
}: AdminSelectProps<Value>) {
  // `className` lands on the wrapper, against which the arrow is positioned, so a caller sizes the
  // whole control with it. The arrow lets the pointer through; otherwise a press on it would not
  // open the select beneath.
  return (
    <div className={cn('relative min-w-0', className)}>
      <select
        className={cn(
          FIELD_CLASSES,
          'h-9 appearance-none truncate pr-9 pl-3 *:bg-popover pointer-coarse:h-11',
        )}
        onChange={({ target }) => onChange(target.value as Value)}
        {...props}
      >
        {options.map(([value, label]) => (
          <option key={value} value={value}>
            {label}
          </option>
        ))}
      </select>
      <ChevronDown
        aria-hidden
        className="pointer-events-none absolute top-1/2 right-3 size-4 -translate-y-1/2 opacity-50"
      />
    </div>
  )
}

interface AdminChoicesProps<Value extends string> {
  label: string
  value: Value
  onChange: (value: Value) => void
  options: readonly AdminOption<Value>[]
  /** How many entries stand behind each choice. */
  counts?: Partial<Record<Value, number>>
}

/** A row of buttons of which one is pressed: the filter of a list. */
export function AdminChoices<Value extends string>({
  label,
  value,
  onChange,
  options,
  counts,
}: AdminChoicesProps<Value>) {
  // A count is compared with `undefined`, so 0 still gets its pill while a choice without a count
  // gets none. `type="button"` keeps a press from submitting a surrounding form.
  return (
    <fieldset
      aria-label={label}
      className="flex w-fit max-w-full min-w-0 flex-wrap gap-1 rounded-[10px] bg-foreground/6 p-1"
    >
      {options.map(([choice, words]) => (
        <button
          key={choice}
          type="button"
          aria-pressed={choice === value}
          onClick={() => onChange(choice)}
          className={cn(
            'focus-ring flex h-7 items-center gap-1.5 rounded-md px-3 text-sm font-medium transition-colors pointer-coarse:h-11',
            choice === value
              ? 'bg-background shadow-sm dark:bg-accent'
              : 'text-muted-foreground hover:text-foreground',
          )}
        >
          {words}
          {counts?.[choice] !== undefined && (
            <span className="rounded-full bg-foreground/8 px-1.5 text-xs tabular-nums">
              {formatAdminNumber(counts[choice])}
            </span>
          )}
        </button>
      ))}
    </fieldset>
  )
}

/** What is seldom needed, folded under its title. */
export const AdminDisclosure = ({ title, children }: { title: string; children: ReactNode }) => (
  <details className="group text-left text-sm">
    <summary className="focus-ring flex min-h-8 w-fit cursor-pointer list-none items-center gap-1 rounded-sm font-medium text-muted-foreground hover:text-foreground pointer-coarse:min-h-11">
      <ChevronRight aria-hidden className="size-4 transition-transform group-open:rotate-90" />
      {title}
    </summary>
    <div className="pt-2">{children}</div>
  </details>
)

/** A quiet button with an icon. */
export const AdminActionButton = ({
  icon: Icon,
  label,
  ...props
}: ButtonProps & { icon: LucideIcon; label: string }) => (
  <Button type="button" variant="outline" {...props}>
    <Icon aria-hidden />
    {label}
  </Button>
)
