/**
 * Builds the class string of a button from a variant for the colors, a size for the measures, and
 * whether the label may wrap. The option types take their keys from the two tables, so a new entry
 * in a table is at once a valid option. The pieces are joined with plain spaces, and no conflict
 * between classes is resolved here.
 */
const VARIANTS = {
  default:
    'bg-primary text-primary-foreground shadow-xs inset-ring inset-ring-primary-edge hover:bg-primary-hover active:bg-primary-hover',
  outline: 'border border-input bg-field hover:bg-accent hover:text-accent-foreground active:bg-accent/70',
  ghost: 'hover:bg-accent hover:text-accent-foreground active:bg-accent/70',
  destructive:
    'bg-destructive text-destructive-foreground shadow-xs hover:bg-destructive-hover active:bg-destructive-hover',
} as const

/**
 * `line` applies to a label on one line, `wrap` to one that may take several, and `box` to both.
 * At `sm` that is `h-8` against `min-h-8`, which can grow.
 */
const SIZES = {
  sm: { line: 'h-8', wrap: 'min-h-8 py-1.5', box: 'gap-1.5 px-3 text-xs' },
  default: { line: 'h-9', wrap: 'min-h-9 py-2', box: 'gap-2 px-4 text-sm' },
  lg: { line: 'h-11', wrap: 'min-h-11 py-2.5', box: 'gap-2 px-6 text-base' },
  icon: { line: 'size-9', wrap: 'size-9', box: 'text-sm pointer-coarse:min-w-11' },
} as const

export interface ButtonLook {
  variant?: keyof typeof VARIANTS
  size?: keyof typeof SIZES
  /** Lets a long label take several lines. Pair it with a full width and left-aligned text. */
  wrap?: boolean
}

/** The classes of a button, for other elements that look like one. */
export function buttonClasses({
  variant = 'default',
  size = 'default',
  wrap = false,
}: ButtonLook = {}): string {
  // Renamed because `wrap` is already the option.
  const { line, wrap: grown, box } = SIZES[size]
  return [
    'focus-ring relative inline-flex max-w-full shrink-0 items-center justify-center rounded-lg font-medium select-none',
    'transition-colors disabled:pointer-events-none disabled:opacity-50 disabled:aria-busy:opacity-80 aria-disabled:pointer-events-none aria-disabled:opacity-50 aria-disabled:aria-busy:opacity-80',
    'pointer-coarse:min-h-11 [&_svg]:pointer-events-none [&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-4',
    VARIANTS[variant],
    box,
    wrap ? `${grown} wrap-anywhere whitespace-normal` : `${line} whitespace-nowrap`,
  ].join(' ')
}
