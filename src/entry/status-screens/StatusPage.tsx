import type { ComponentProps, ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

/** The whole window, lit from above as every page on the way into a room is, with its content in the middle. */
export function StatusPage({ className, ...props }: ComponentProps<'main'>) {
  return (
    <main
      className={cn(
        'flex min-h-dvh flex-col items-center justify-center gap-6 bg-background px-6 py-12 text-center sideways:gap-4 sideways:py-3',
        'bg-[radial-gradient(ellipse_90%_62%_at_50%_0,hsl(var(--primary)/0.16),transparent_72%)]',
        className,
      )}
      {...props}
    />
  )
}

interface StatusWordsProps {
  title: ReactNode
  role?: 'status' | 'alert'
  children?: ReactNode
}

/** The heading of a `StatusPage` and the line under it. */
export function StatusWords({ title, role, children }: StatusWordsProps) {
  return (
    <div role={role} className="flex flex-col items-center gap-2 motion-safe:animate-rise">
      <h1 className="max-w-lg text-2xl font-semibold text-balance wrap-anywhere">{title}</h1>
      {children && <p className="max-w-md text-base text-balance text-muted-foreground">{children}</p>}
    </div>
  )
}

/** The picture above the heading, on pages where nothing is loading. */
export function StatusPicture({ children }: { children: ReactNode }) {
  return (
    <span
      aria-hidden
      className="grid size-16 place-items-center rounded-full border border-primary/30 bg-primary/12 text-2xl font-semibold text-primary ring-8 ring-primary/5 [&_svg]:size-7"
    >
      {children}
    </span>
  )
}

/** The name of the room's host or of the product. */
export function BrandLine({ children }: { children: ReactNode }) {
  return <p className="text-xs font-semibold tracking-widest text-muted-foreground uppercase">{children}</p>
}
