import { cn } from '@/lib/look/classNames'

interface CountBadgeProps {
  count: number
  /** The number only informs: nothing waits for attention. */
  isQuiet?: boolean
  className?: string
}

/** A small number on an icon; nothing for none. The name of what it stands on says the number in words. */
export function CountBadge({ count, isQuiet = false, className }: CountBadgeProps) {
  if (!(count > 0)) return null
  return (
    <span
      aria-hidden
      className={cn(
        'grid h-4.5 min-w-4.5 place-items-center rounded-full px-1 text-[10px] leading-none font-semibold tabular-nums',
        isQuiet ? 'bg-accent text-foreground' : 'bg-destructive text-destructive-foreground',
        className,
      )}
    >
      {count > 99 ? '99+' : count}
    </span>
  )
}
