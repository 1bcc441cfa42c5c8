/*
 * Draws a row of round swatches from pairs of key and color. A key such as "primary_dark" is
 * announced as "primary dark" with its color, and keys have to be unique within a row.
 */
import { cn } from '@/lib/look/classNames'

/** Colors in a row, each named by its key. */
export function ColorDots({
  colors,
  className,
}: {
  colors: readonly (readonly [string, string])[]
  className?: string
}) {
  return (
    <div className={cn('flex flex-wrap gap-1.5 *:size-5', className)}>
      {colors.map(([key, color]) => (
        <span
          key={key}
          role="img"
          title={color.toUpperCase()}
          aria-label={`${key.replaceAll('_', ' ')}: ${color}`}
          className="rounded-full inset-ring inset-ring-foreground/20"
          style={{ backgroundColor: color }}
        />
      ))}
    </div>
  )
}
