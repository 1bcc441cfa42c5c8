import type { ComponentType, ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

export interface PageHeaderProps {
  icon?: ComponentType<{ className?: string }>
  title: ReactNode
  subtitle?: ReactNode
  /** Controls at the right; they keep their width. */
  actions?: ReactNode
  /** Stands right after the title. */
  badge?: ReactNode
  /** Lets a light run along the line under the header. */
  animatedAccent?: boolean
  // Each of these replaces all classes of its element.
  titleClassName?: string
  subtitleClassName?: string
  subtitleOverflowClassName?: string
  iconClassName?: string
  iconSizeClassName?: string
  iconContainerClassName?: string
  accentClassName?: string
}

/** The head of a page: what it is, and what can be done here. */
export function PageHeader({
  icon: Icon,
  title,
  subtitle,
  actions,
  badge,
  animatedAccent = false,
  titleClassName = 'line-clamp-2 text-2xl font-semibold sm:block sm:truncate',
  subtitleClassName = 'text-sm text-muted-foreground',
  subtitleOverflowClassName = 'line-clamp-2 sm:block sm:truncate',
  iconClassName = 'text-white',
  iconSizeClassName = 'size-5',
  iconContainerClassName = 'grid size-11 shrink-0 place-items-center rounded-xl bg-brand-gradient',
  accentClassName = 'h-px bg-linear-to-r from-brand-purple via-brand-green to-transparent',
}: PageHeaderProps) {
  return (
    <header className="relative motion-safe:animate-rise">
      <div aria-hidden className="page-header-glow" />
      <div className="relative flex flex-col gap-4 pb-4 sm:flex-row sm:items-center sm:justify-between">
        <div className="flex min-w-0 items-center gap-3">
          {Icon && (
            <span className={iconContainerClassName}>
              <Icon aria-hidden className={cn(iconSizeClassName, iconClassName)} />
            </span>
          )}
          <div className="min-w-0">
            <div className="flex min-w-0 items-center gap-2">
              <h2 className={titleClassName}>{title}</h2>
              {badge}
            </div>
            {subtitle && <p className={cn(subtitleClassName, subtitleOverflowClassName)}>{subtitle}</p>}
          </div>
        </div>
        {actions && <div className="flex shrink-0 flex-wrap items-center gap-2">{actions}</div>}
      </div>
      {animatedAccent ? (
        <div aria-hidden className="vibe-header-flow-line">
          <div className="vibe-header-flow-line-inner" />
        </div>
      ) : (
        <div aria-hidden className={accentClassName} />
      )}
    </header>
  )
}
