/*
 * Shows the fixed payout rules of one program as a card: the request windows with their pay dates,
 * a note on how dates move around weekends and February, and a list of terms. The rules come from
 * one constant table looked up by the program, so nothing is computed from today's date or from
 * the account. The strings are wrapped in text() at module level and pass through t() while
 * rendering, because the translator comes from a hook.
 */
import type { PayoutProgram } from '@protocol/partners/payouts'
import { Facts, ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { text, useTranslation } from '@/lib/language/translate'

/**
 * PayoutSchedulePanel indexes this table with the program directly, so a new PayoutProgram value
 * needs an entry here. `as const` keeps each window and term a two-item tuple, which the
 * destructuring in the render relies on. The second text of a window also serves as its React key
 * and must be unique within its program.
 */
const SCHEDULES = {
  referral: {
    title: text('Referral payout schedule'),
    windows: [
      [text('Requests from the 27th to the 12th'), text('Paid on the 15th')],
      [text('Requests from the 13th to the 26th'), text('Paid on the 30th')],
    ],
    minimum: '$100',
    terms: [
      [text('Maturing period'), text('30 days, or 60 for annual plans')],
      [text('Paid in'), text('USD via PayPal or Rally Digital Rewards')],
      [text('Fees'), text('$0.25 for W-9, 2% capped at $20 for W-8BEN and W-8BEN-E')],
    ],
  },
  studio: {
    title: text('Studio Rewards payout schedule'),
    windows: [
      [text('Requests from the 27th of last month to the 26th'), text('Paid once a month, on the 30th')],
    ],
    minimum: text('$100 in Studio Rewards'),
    terms: [
      [text('Value'), text('Today’s Rally rate, never below $0.40')],
      [text('Maturing period'), text('None')],
      [text('Paid in'), text('Rally Digital Rewards only')],
      [text('Fees'), text('None')],
    ],
  },
} as const

/** When a kind of payout is made, and on which terms. */
export function PayoutSchedulePanel({
  program,
  hasMinimum,
}: {
  program: PayoutProgram
  /** False for people who earn no new commission: the rest is paid, whatever the amount. */
  hasMinimum: boolean
}) {
  const t = useTranslation()
  // Both programs have a minimum text, but it becomes a row only when hasMinimum is true;
  // otherwise Facts gets `false` in that place.
  const { title, windows, minimum, terms } = SCHEDULES[program]
  return (
    <ReferralsSectionCard title={t(title)}>
      <div className="flex flex-col gap-2">
        {windows.map(([requests, paid]) => (
          <div key={paid} className="rounded-lg bg-foreground/4 p-3">
            <p className="text-xs text-muted-foreground">{t(requests)}</p>
            <p className="text-sm font-semibold">{t(paid)}</p>
          </div>
        ))}
      </div>
      <p className="text-xs text-pretty text-muted-foreground">
        {t(
          'If a payout date falls on a Saturday, you’re paid on Friday. If it falls on a Sunday, you’re paid on Monday. In February, the 30th payout is on March 1. All dates are UTC.',
        )}
      </p>
      <Facts
        of={[
          hasMinimum && [t('Minimum payout'), t(minimum)],
          ...terms.map(([term, value]): [string, string] => [t(term), t(value)]),
        ]}
      />
    </ReferralsSectionCard>
  )
}
