import type { ReactNode } from 'react'

/** What a view is about. It can take the focus, so that screen readers begin to read here. */
export const StepHeading = ({ title, children }: { title: string; children?: ReactNode }) => (
  <header className="flex flex-col gap-2">
    <h2 tabIndex={-1} data-step-heading className="text-xl font-semibold text-balance outline-none">
      {title}
    </h2>
    {children && <p className="text-pretty text-muted-foreground">{children}</p>}
  </header>
)
