/*
 * Renders a labelled column of buttons, one for each option, while the choice itself stays with
 * the caller. During render the caller's isSelected and isDisabled decide how an option looks, and
 * a click goes back through onSelect. Keys are heard on the column and only move the focus;
 * pressing the focused button is what chooses.
 */
import { useEffect, useRef, type KeyboardEvent, type Ref } from 'react'
import { cn } from '@/lib/look/classNames'

interface WheelOption<Value> {
  /**
   * Also serves as the React key, so two options of one list must not share a value.
   */
  value: Value
  label: string
}

interface WheelListProps<Value> {
  options: readonly WheelOption<Value>[]
  isSelected: (value: Value) => boolean
  isDisabled?: (value: Value) => boolean
  onSelect: (value: Value) => void
  label: string
  /**
   * Goes to the button of the selected option, so a caller can scroll to it; with nothing selected
   * it is attached to no button.
   */
  scrollRefForSelected?: Ref<HTMLButtonElement>
}

/** Keeps scroll events from a dialog around the list, which would block them. */
function useOwnScrolling() {
  const columnRef = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const column = columnRef.current
    if (!column) return undefined
    // React delivers its own events from the root, after they have passed the native listeners in
    // between. Stopping them early takes a listener on the element itself. It never prevents the
    // default, so it can be passive and the column still scrolls.
    const keep = (event: Event): void => event.stopPropagation()
    column.addEventListener('wheel', keep, { passive: true })
    column.addEventListener('touchmove', keep, { passive: true })
    return () => {
      column.removeEventListener('wheel', keep)
      column.removeEventListener('touchmove', keep)
    }
  }, [])
  return columnRef
}

function moveFocus(event: KeyboardEvent<HTMLElement>): void {
  // Disabled buttons are left out, so the indexes below count only options that can take the
  // focus.
  const options = [...event.currentTarget.querySelectorAll<HTMLButtonElement>('button:not(:disabled)')]
  const current = options.findIndex((option) => option === document.activeElement)
  // Both ends wrap around. With three options, ArrowDown on index 2 gives 3 % 3 = 0, and ArrowUp
  // on index 0 gives -1, which `at` reads as the last. When no option has the focus, `current` is
  // -1: ArrowDown goes to the first and ArrowUp to the last.
  const targets: Record<string, number> = {
    Home: 0,
    End: -1,
    ArrowDown: (current + 1) % options.length,
    ArrowUp: Math.max(current, 0) - 1,
  }
  const target = targets[event.key]
  // Tab, Enter, Space and other keys keep their usual effect.
  if (target === undefined) return
  event.preventDefault()
  options.at(target)?.focus()
}

/** A scrolling column of options, as the wheels of a clock. */
export function WheelList<Value extends string | number>({
  options,
  isSelected,
  isDisabled,
  onSelect,
  label,
  scrollRefForSelected,
}: WheelListProps<Value>) {
  const columnRef = useOwnScrolling()
  return (
    <fieldset aria-label={label} className="flex min-w-0 flex-1 flex-col gap-1">
      <span aria-hidden className="text-center text-xs text-muted-foreground">
        {label}
      </span>
      {/* The buttons inside take the focus; the column only hears their keys. */}
      {/* oxlint-disable-next-line jsx-a11y/no-static-element-interactions */}
      <div ref={columnRef} onKeyDown={moveFocus} className={COLUMN_CLASSES}>
        {options.map(({ value, label: name }) => {
          const isChosen = isSelected(value)
          const isOff = isDisabled?.(value) ?? false
          return (
            <button
              key={value}
              ref={isChosen ? scrollRefForSelected : undefined}
              type="button"
              aria-pressed={isChosen}
              aria-disabled={isOff}
              disabled={isOff}
              onClick={() => onSelect(value)}
              className={cn(WHEEL_OPTION_CLASSES, isChosen && WHEEL_CHOSEN_CLASSES)}
            >
              {name}
            </button>
          )
        })}
      </div>
    </fieldset>
  )
}

/** Shows three whole options, and half an option fading out at each end as a hint to scroll. */
const COLUMN_CLASSES = [
  'relative max-h-44 touch-pan-y snap-y snap-proximity overflow-y-auto overscroll-contain py-5.5',
  '[mask-image:linear-gradient(transparent,black_1.375rem,black_calc(100%-1.375rem),transparent)]',
  '[scrollbar-width:none]',
].join(' ')

/**
 * The height matters to COLUMN_CLASSES: min-h-11 is 2.75rem, so its 11rem hold four rows, seen as
 * three whole and two halves. Its padding and fade of 1.375rem are half a row; change them
 * together.
 */
export const WHEEL_OPTION_CLASSES = [
  'flex min-h-11 w-full snap-center items-center justify-center rounded-lg text-sm tabular-nums transition-colors',
  'outline-none hover:bg-accent focus-visible:ring-2 focus-visible:ring-ring focus-visible:ring-inset',
  'disabled:pointer-events-none disabled:opacity-35',
].join(' ')

export const WHEEL_CHOSEN_CLASSES = 'bg-primary font-medium text-primary-foreground hover:bg-primary/85'
