import type { ComponentProps } from 'react'
import { cn } from '@/lib/look/classNames'
import { DoorCard } from '../../frame/DoorCard'

/** A door's card as a light sheet on the dark page. A brand's own colour goes with it. */
export function LightCard({ className, ...props }: ComponentProps<typeof DoorCard>) {
  return (
    <div className="contents [--sheet-ink:var(--primary-foreground)] [--sheet-primary:var(--primary)]">
      <DoorCard
        className={cn(
          'light bg-card text-card-foreground [--primary-foreground:var(--sheet-ink)] [--primary:var(--sheet-primary)] md:bg-card md:backdrop-blur-none',
          className,
        )}
        {...props}
      />
    </div>
  )
}
