/*
 * Draws a three-state check box on a `button`, since the look and the dash are its own. It keeps a
 * state of its own, which a `checked` prop overrides, so it works with or without a parent that
 * holds the value. A click runs the caller's handler first, then stores and reports the new value.
 */
import { Check, Minus } from 'lucide-react'
import { useState, type ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'

type Checked = boolean | 'indeterminate'

interface CheckboxProps extends Omit<ComponentProps<'button'>, 'defaultChecked'> {
  checked?: Checked
  defaultChecked?: Checked
  onCheckedChange?: (checked: boolean) => void
  /**
   * Reaches the element as `aria-required`; a `button` has no native check for it.
   */
  required?: boolean
}

function stateOf(checked: Checked) {
  if (checked === 'indeterminate') return checked
  return checked ? 'checked' : 'unchecked'
}

/** A check box; `checked="indeterminate"` shows a dash. */
export function Checkbox(props: CheckboxProps) {
  // `onClick` is taken out here because `rest` is spread last and would replace the handler below.
  const { className, checked, defaultChecked = false, onCheckedChange, onClick, required, ...rest } = props
  const [own, setOwn] = useState(defaultChecked)
  // `??` lets `false` from the parent count; only null or undefined falls back to the own state.
  const shown = checked ?? own
  return (
    <button
      type="button"
      role="checkbox"
      aria-checked={shown === 'indeterminate' ? 'mixed' : shown}
      aria-required={required}
      data-state={stateOf(shown)}
      className={cn(
        'focus-ring peer group relative size-4.5 shrink-0 rounded-[5px] border border-control transition-colors',
        'after:absolute after:-inset-3.5 hover:border-foreground aria-invalid:border-destructive',
        'data-[state=checked]:border-primary data-[state=checked]:ring data-[state=checked]:ring-primary-edge data-[state=checked]:bg-primary data-[state=checked]:text-primary-foreground',
        'data-[state=indeterminate]:border-primary data-[state=indeterminate]:ring data-[state=indeterminate]:ring-primary-edge data-[state=indeterminate]:bg-primary data-[state=indeterminate]:text-primary-foreground',
        'disabled:cursor-not-allowed disabled:opacity-50',
        className,
      )}
      onClick={(event) => {
        onClick?.(event)
        // A caller can veto the change with `preventDefault`.
        if (event.defaultPrevented) return
        // From `false` or `'indeterminate'` this gives `true`, from `true` it gives `false`, so a
        // click never leads to the dash. With a `checked` prop the stored value stays unseen.
        setOwn(shown !== true)
        onCheckedChange?.(shown !== true)
      }}
      // Space ticks a box; Enter belongs to the form around it.
      onKeyDown={(event) => event.key === 'Enter' && event.preventDefault()}
      {...rest}
    >
      {shown !== false && (
        <span className="grid place-items-center">
          {shown === true ? (
            <Check aria-hidden className="size-3.5 stroke-3" />
          ) : (
            <Minus aria-hidden className="size-3.5 stroke-3" />
          )}
        </span>
      )}
    </button>
  )
}
