/*
 * Draws an icon-only button whose label serves both as its accessible name and as its tooltip.
 * Other button props are spread after these defaults, so a caller can replace them, for example
 * with a title that is shorter than the label. Only className is merged instead of replaced.
 */
import type { LucideIcon } from 'lucide-react'
import type { ComponentProps } from 'react'
import { PlainButton } from '@/components/ui/PlainButton'
import { cn } from '@/lib/look/classNames'

interface CardActionProps extends ComponentProps<'button'> {
  icon: LucideIcon
  label: string
}

/** A small icon button on a message. */
export function CardAction({ icon: Icon, label, className, ...props }: CardActionProps) {
  return (
    <PlainButton
      type="button"
      aria-label={label}
      title={label}
      className={cn(
        'focus-ring grid size-7 shrink-0 place-items-center rounded-md text-muted-foreground transition-colors pointer-coarse:size-11',
        'hover:bg-accent hover:text-foreground disabled:opacity-50 aria-disabled:opacity-50',
        className,
      )}
      {...props}
    >
      <Icon aria-hidden className="size-4" />
    </PlainButton>
  )
}
