import { CircleCheck, type LucideIcon } from 'lucide-react'
import type { ReactNode } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { Alert } from '@/components/ui/Alert'
import { Button, type ButtonProps } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { Spinner } from '@/components/ui/Spinner'
import { useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { agencyInitials } from '../records/agencyFormats'

interface AgencyPageHeaderProps {
  eyebrow?: string
  /**
   * A node and not a plain text, so that a badge or the like can stand beside the words within the
   * heading.
   */
  title: ReactNode
  subtitle?: string
  actions?: ReactNode
}

/**
 * Title and actions share one row and wrap when it gets too narrow. A long subtitle without spaces
 * may break anywhere, so it cannot push the page wider.
 */
export function AgencyPageHeader({ eyebrow, title, subtitle, actions }: AgencyPageHeaderProps) {
  return (
    <header className="flex flex-wrap items-end justify-between gap-4">
      <div className="min-w-0">
        {eyebrow && (
          <p className="mb-1 text-xs font-semibold tracking-wider text-primary uppercase">{eyebrow}</p>
        )}
        <h1 className="flex items-center gap-3 text-2xl font-semibold @3xl:text-3xl">{title}</h1>
        {subtitle && <p className="mt-1 text-sm text-muted-foreground wrap-anywhere">{subtitle}</p>}
      </div>
      {actions && <div className="flex flex-wrap gap-2">{actions}</div>}
    </header>
  )
}

/**
 * Green and red use theme variables, so in the branded portal green shows the agency's accent
 * color. Navy and purple are fixed and therefore need a second shade for the dark look.
 */
const TONES = {
  navy: 'text-blue-900 dark:text-blue-300',
  green: 'text-success',
  purple: 'text-violet-700 dark:text-violet-300',
  red: 'text-destructive',
}

interface AgencyMetricCardProps {
  label: string
  value: ReactNode
  note?: string
  tone?: keyof typeof TONES
  icon?: LucideIcon
}

/**
 * The tone colors the icon and the value alike, and navy applies when none is named. Digits have
 * equal widths, so a changing number does not shift.
 */
export function AgencyMetricCard({ label, value, note, tone = 'navy', icon: Icon }: AgencyMetricCardProps) {
  return (
    <Card className="flex flex-col gap-2 p-4 @3xl:p-5">
      <p className="flex items-center justify-between gap-2 text-sm text-muted-foreground">
        {label}
        {Icon && <Icon aria-hidden className={cn('size-4.5 shrink-0', TONES[tone])} />}
      </p>
      <p className={cn('text-2xl font-semibold tabular-nums @3xl:text-3xl', TONES[tone])}>{value}</p>
      {note && <p className="text-xs text-muted-foreground">{note}</p>}
    </Card>
  )
}

/** Metric cards in one row, as far as they fit. */
export const AgencyMetrics = ({ children }: { children: ReactNode }) => (
  <div className="flex flex-wrap gap-3 *:flex-1 *:basis-36 @3xl:gap-4">{children}</div>
)

/**
 * The title serves twice, as the visible heading and as the name of the section for screen
 * readers, which is why it must be plain text.
 */
interface AgencySectionProps {
  title: string
  note?: string
  /** Stands at the right of the title. */
  aside?: ReactNode
  className?: string
  children: ReactNode
}

/** A titled card. */
export function AgencySection({ title, note, aside, className, children }: AgencySectionProps) {
  return (
    <section
      aria-label={title}
      className={cn('flex min-w-0 flex-col gap-4 rounded-xl border bg-card p-4 @3xl:p-6', className)}
    >
      <div className="flex flex-wrap items-center justify-between gap-3">
        <div>
          <h2 className="text-base font-semibold tracking-tight">{title}</h2>
          {note && <p className="mt-0.5 text-sm text-muted-foreground">{note}</p>}
        </div>
        {aside}
      </div>
      {children}
    </section>
  )
}

/** Says that something is being loaded. */
const AgencyNotice = ({ title, message }: { title: string; message: string }) => (
  <p
    role="status"
    className="flex flex-wrap items-center gap-x-2 rounded-xl border px-4 py-3 text-sm text-muted-foreground"
  >
    <Spinner />
    <strong className="font-medium text-foreground">{title}</strong>
    {message}
  </p>
)

interface QueryNoticeProps {
  /**
   * Asks for three members only, so a page can pass a query as it is or an object that combines
   * several.
   */
  query: { isLoading: boolean; error: unknown; refetch: () => unknown }
  loading: { title: string; message: string }
  /**
   * The message is the fallback text handed to describeFailure along with the error itself.
   */
  failed: { title?: string; message: string }
}

/** How a tab's request stands, above whatever there is to show already. */
export function QueryNotice({ query, loading, failed }: QueryNoticeProps) {
  const t = useTranslation()
  // Loading is checked before the error, so a request that is loading again after a failure shows
  // the spinner and not the old message.
  if (query.isLoading) return <AgencyNotice {...loading} />
  // With neither loading nor error nothing is drawn, so a page can keep the notice in place at all
  // times.
  if (!query.error) return null
  // The result of refetch is dropped on purpose; the outcome comes back through the query prop.
  const retry = (
    <AgencyButton size="sm" onClick={() => void query.refetch()}>
      {t('Try again')}
    </AgencyButton>
  )
  return (
    <Alert title={failed.title} action={retry}>
      {describeFailure(t, query.error, failed.message)}
    </Alert>
  )
}

/** An outlined button, unless another variant is named. */
export const AgencyButton = ({ icon: Icon, children, ...props }: ButtonProps & { icon?: LucideIcon }) => (
  <Button type="button" variant="outline" {...props}>
    {Icon && <Icon aria-hidden />}
    {children}
  </Button>
)

/**
 * An empty text draws nothing, so a caller can pass a message that may be blank without a check of
 * its own.
 */
export const SuccessLine = ({ children }: { children: string }) =>
  children && (
    <p role="status" className="flex items-start gap-2 text-sm text-success">
      <CircleCheck aria-hidden className="mt-0.5 size-4 shrink-0" />
      {children}
    </p>
  )

/** Stands in place of a list without rows. */
export const EmptyLine = ({ children }: { children: string }) => (
  <p className="rounded-lg border border-dashed px-4 py-10 text-center text-sm text-muted-foreground">
    {children}
  </p>
)

/** A value in bold with a second one under it. */
export const TwoLines = ({ first, second }: { first: ReactNode; second?: ReactNode }) => (
  <span className="block min-w-0 wrap-anywhere">
    <span className="block font-medium">{first}</span>
    {second && <span className="line-clamp-2 text-xs font-normal text-muted-foreground">{second}</span>}
  </span>
)

/**
 * Either a name or ready-made initials will do for the fallback; initials win when both are given,
 * and an empty text counts as not given.
 */
interface AgencyAvatarProps {
  name?: string
  initials?: string
  src?: string
  /**
   * Empty by default, which marks the picture as decoration. That suits places where a name or a
   * labeled button already says whose it is.
   */
  alt?: string
  className?: string
}

/**
 * The caller's classes come last so that they can change the size, and the fallback inherits its
 * text size from them.
 */
export const AgencyAvatar = ({ name, initials, src, alt = '', className }: AgencyAvatarProps) => (
  <ProfilePhoto
    {...{ src, alt }}
    fallback={initials || agencyInitials(name)}
    className={cn('size-8 shrink-0 rounded-full text-xs font-semibold', className)}
    fallbackClassName="bg-primary bg-none text-[length:inherit] text-primary-foreground"
  />
)
