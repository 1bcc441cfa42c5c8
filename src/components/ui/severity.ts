/*
 * Finds the icon and color classes of a severity in one table keyed by the `Severity` type, so a
 * severity added there without a look fails to compile.
 */
import { CircleAlert, Info, TriangleAlert, type LucideIcon } from 'lucide-react'

export type Severity = 'error' | 'warning' | 'info'

interface SeverityLook {
  icon: LucideIcon
  box: string
  ink: string
}

const LOOKS: Record<Severity, SeverityLook> = {
  error: {
    icon: CircleAlert,
    box: 'border-destructive/35 dark:border-destructive/45 bg-destructive/7 dark:bg-destructive/12',
    ink: 'text-destructive',
  },
  warning: {
    icon: TriangleAlert,
    box: 'border-warning/35 dark:border-warning/40 bg-warning/7 dark:bg-warning/10',
    ink: 'text-warning',
  },
  info: {
    icon: Info,
    box: 'border-primary/30 dark:border-primary/45 bg-primary/7 dark:bg-primary/12',
    ink: 'text-primary',
  },
}

/** Icon and colors of a severity; one nobody knows is shown as an error rather than hidden. */
export function severityLook(severity: string): SeverityLook {
  // Checks own keys only: `toString`, for example, is inherited by the table and would otherwise
  // yield a function instead of a look.
  return Object.hasOwn(LOOKS, severity) ? LOOKS[severity as Severity] : LOOKS.error
}
