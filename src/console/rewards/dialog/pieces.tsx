import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

/** A track filled to `value` percent, in the color of its text. Give it an `aria-label`. */
export function ProgressBar({ value = 0, className, ...props }: ComponentProps<'div'> & { value?: number }) {
  return (
    <div
      // oxlint-disable-next-line jsx-a11y/prefer-tag-over-role -- the native element's fill cannot glide
      role="progressbar"
      aria-valuenow={Math.round(value)}
      className={cn('h-2 w-full overflow-hidden rounded-full bg-foreground/10', className)}
      {...props}
    >
      <div
        className="h-full rounded-full bg-current transition-[translate]"
        style={{ translate: `${value - 100}%` }}
      />
    </div>
  )
}

interface RewardsCardProps {
  title?: ReactNode
  /** Stands at the right of the title. */
  aside?: ReactNode
  className?: string
  children: ReactNode
}

/** One block of the rewards dialog. */
export function RewardsCard({ title, aside, className, children }: RewardsCardProps) {
  return (
    <section className={cn('flex flex-col gap-3 rounded-xl border bg-card p-4 text-sm', className)}>
      {title && (
        <div className="flex items-center justify-between gap-3">
          <h4 className="flex items-center gap-2 font-semibold text-foreground [&>svg]:size-4 [&>svg]:shrink-0">
            {title}
          </h4>
          {aside && <span className="text-right text-xs text-muted-foreground tabular-nums">{aside}</span>}
        </div>
      )}
      {children}
    </section>
  )
}

/** Something at the left and its figure at the right. */
export function Line({
  label,
  className,
  children,
}: {
  label: ReactNode
  className?: string
  children: ReactNode
}) {
  return (
    <div className={cn('flex items-baseline justify-between gap-3', className)}>
      <span>{label}</span>
      <span className="text-right font-medium tabular-nums">{children}</span>
    </div>
  )
}

export const Hint = ({ children }: { children: ReactNode }) => (
  <p className="text-xs text-pretty text-muted-foreground">{children}</p>
)

/** What a tab is about. */
export const TabHeading = ({ title, line }: { title: string; line: string }) => (
  <div>
    <h3 className="text-base font-semibold">{title}</h3>
    <Hint>{line}</Hint>
  </div>
)
