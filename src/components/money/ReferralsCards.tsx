import type { ReactNode } from 'react'
import { cn } from '@/lib/look/classNames'

export interface ReferralsSectionCardProps {
  title?: string
  /** Stands at the end of the title's line. */
  action?: ReactNode
  className?: string
  children: ReactNode
}

/** A card of a money screen. It can be narrower than its content, so that a wide table scrolls inside it. */
export function ReferralsSectionCard({ title, action, className, children }: ReferralsSectionCardProps) {
  return (
    <section className={cn('flex min-w-0 flex-col gap-4 rounded-xl border bg-card p-4 sm:p-5', className)}>
      {title && (
        <div className="flex items-center justify-between gap-3">
          <h3 className="text-base font-semibold tracking-tight">{title}</h3>
          {action}
        </div>
      )}
      {children}
    </section>
  )
}

const TONES = { plain: '', green: 'text-success', violet: 'text-primary' }

export interface ReferralsStatCardProps {
  label: string
  value: ReactNode
  note?: ReactNode
  /** Green for an amount that is ready now, violet for a secondary figure. */
  tone?: keyof typeof TONES
  className?: string
}

/** One figure with what it is. */
export function ReferralsStatCard({ label, value, note, tone = 'plain', className }: ReferralsStatCardProps) {
  return (
    <ReferralsSectionCard className={cn('gap-1', className)}>
      <p className="text-xs font-medium text-muted-foreground">{label}</p>
      <p
        className={cn(
          'text-xl font-semibold tracking-tight tabular-nums wrap-anywhere sm:text-2xl',
          TONES[tone],
        )}
      >
        {value}
      </p>
      {note && <p className="text-xs text-muted-foreground">{note}</p>}
    </ReferralsSectionCard>
  )
}

/** A label with its value. `false`, `null` and `undefined` are left out. */
export type Fact = readonly [label: string, value: ReactNode] | false | null | undefined

/** Labels at the left, their values at the right. */
export function Facts({ of, className }: { of: readonly Fact[]; className?: string }) {
  return (
    <dl className={cn('divide-y text-sm', className)}>
      {of.map(
        (fact) =>
          fact && (
            <div key={fact[0]} className="flex justify-between gap-6 py-2.5 first:pt-0 last:pb-0">
              <dt className="shrink-0 text-muted-foreground">{fact[0]}</dt>
              <dd className="min-w-0 text-right font-medium tabular-nums wrap-anywhere">{fact[1]}</dd>
            </div>
          ),
      )}
    </dl>
  )
}
