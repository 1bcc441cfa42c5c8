/*
 * Lays out the referrals overview: four headline figures, two referral links, link activity,
 * earnings by source and the next payout date. It all comes from one summary object, and
 * isOrvaneMember decides whether the headline figures and the main payout date concern Studio
 * Rewards or commission. Two functions with the same signature build the figures as tuples, and
 * the tab turns these into cards. Nothing is fetched here: openTab leads to other tabs, and
 * refresh runs after a link was renamed.
 */
import { ArrowRight } from 'lucide-react'
import type { ReactNode } from 'react'
import { payoutOffer } from '@protocol/partners/payoutOffer'
import { rewardsValueCents } from '@protocol/partners/payouts'
import {
  earnsCommission,
  hasEarlierCommission,
  type ReferralProgramSummary,
} from '@protocol/partners/referrals'
import { formatUtcLongDate } from '@protocol/utcDays'
import { formatCentsAsUsd, formatRewardAmount } from '@/components/money/moneyTexts'
import { ReferralsSectionCard, ReferralsStatCard } from '@/components/money/ReferralsCards'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { PlainButton } from '@/components/ui/PlainButton'
import { getIntlLocale } from '@/lib/language/activeLocale'
import { text, type Translate, useTranslation } from '@/lib/language/translate'
import { signUpAddress } from '@/lib/links/signUpAddress'
import { Note } from '../controls'
import { withdrawalNote } from '../payouts/describeOffer'
import { formatRewardsWeekRange } from '../program'
import { buildWhiteLabelReferralLink } from '../referralsApi'
import { ReferralLinkCard } from './ReferralLinkCard'

/**
 * The label doubles as the React key of its card, so labels must differ within one set. The first
 * tuple of a set gets the green card, which makes the order matter.
 */
type Figure = [label: string, value: string, note: ReactNode]

/**
 * Finds the entry whose _id is the start of the running week. It gives undefined if the list has
 * no such entry, so callers must allow for that.
 */
const currentWeekOf = ({ rewards }: ReferralProgramSummary) =>
  rewards.weeks.find(({ _id }) => _id === rewards.weekStart)

/**
 * The third parameter is a shorthand, not an input: its default unpacks the summary from the
 * second one. The tab passes two arguments, the same two that rewardFigures takes, so that either
 * function can be called in the same place.
 */
const commissionFigures = (
  t: Translate,
  { summary, openTab }: ReferralsOverviewTabProps,
  { affiliate, commissions } = summary,
): Figure[] => [
  [
    t('Commission available'),
    formatCentsAsUsd(commissions.available),
    withdrawalNote(t, affiliate, payoutOffer('referral', summary)),
  ],
  [
    t('Commission maturing'),
    formatCentsAsUsd(commissions.maturing),
    t('30 days for monthly plans, 60 days for annual plans'),
  ],
  [
    t('Commission requested or paid'),
    formatCentsAsUsd(commissions.requestedOrPaid),
    <PlainButton
      key="history"
      type="button"
      className="focus-ring rounded-sm text-left underline decoration-current/35 underline-offset-4 hover:text-foreground pointer-coarse:-my-3 pointer-coarse:py-3"
      onClick={() => openTab('payouts')}
    >
      {t('See your payout history')}
    </PlainButton>,
  ],
  [
    t('Lifetime commission'),
    formatCentsAsUsd(commissions.lifetime),
    earnsCommission(affiliate)
      ? t('{percent}% on every new payment', { percent: affiliate.commissionPercent })
      : t('New payments earn you nothing'),
  ],
]

/**
 * The counterpart of commissionFigures for Orvane members. It has to keep the same parameters and
 * tuple shape, because the tab calls whichever of the two applies.
 */
function rewardFigures(t: Translate, { summary }: ReferralsOverviewTabProps): Figure[] {
  const { available, rate, weekStart, requestedOrPaid, lifetime } = summary.rewards
  // Converts the reward balance into cents at the summary's rate, so the note can give a rough
  // dollar value beside a figure counted in rewards.
  const amount = formatCentsAsUsd(rewardsValueCents(available, rate))
  const dates = formatRewardsWeekRange(weekStart)
  return [
    [
      t('Studio Rewards ready'),
      formatRewardAmount(available),
      t('About {amount}. Request at $100', { amount }),
    ],
    [
      t('Earned this week'),
      formatRewardAmount(currentWeekOf(summary)?.rewards),
      t('{dates}, still counting', { dates }),
    ],
    [t('Requested or paid'), formatRewardAmount(requestedOrPaid), t('Studio Rewards in payout history')],
    [t('Lifetime Studio Rewards'), formatRewardAmount(lifetime), t('Digital Rewards earned in total')],
  ]
}

function LinkActivity({
  summary: { clicks, payingCustomers, conversionRate },
}: {
  summary: ReferralProgramSummary
}) {
  const t = useTranslation()
  // Numbers follow the locale of the chosen language, which may differ from the browser's own
  // default.
  const locale = getIntlLocale()
  // conversionRate is a fraction, since the percent style multiplies by 100: 0.1234 shows as 12.3%
  // in an English locale, with at most one decimal.
  const tiles = [
    [t('Clicks'), clicks.toLocaleString(locale)],
    [t('Paying customers'), payingCustomers.toLocaleString(locale)],
    [t('Conversion'), conversionRate.toLocaleString(locale, { style: 'percent', maximumFractionDigits: 1 })],
  ]
  return (
    <ReferralsSectionCard title={t('Link activity')}>
      <dl className="grid grid-cols-3 gap-2">
        {tiles.map(([label, value]) => (
          <div key={label} className="flex flex-col justify-between gap-1 rounded-lg bg-foreground/4 p-3">
            <dt className="text-xs text-muted-foreground">{label}</dt>
            <dd className="text-xl font-semibold tabular-nums">{value}</dd>
          </div>
        ))}
      </dl>
      <Note>{t('Only customers who came by a link count here.')}</Note>
    </ReferralsSectionCard>
  )
}

/**
 * One source of earnings with its total and its explanations.
 */
function EarningsRow({
  heading,
  lines,
  value,
}: {
  heading: string
  /**
   * A false entry is skipped, so callers can write a condition in front of a line. The text serves
   * as the React key, so two lines of one row must not be equal.
   */
  lines: (string | false)[]
  value: string
}) {
  return (
    <div className="py-3 first:pt-0">
      <div className="mb-1 flex justify-between gap-4 text-sm font-semibold">
        <h4>{heading}</h4>
        <p className="shrink-0 tabular-nums">{value}</p>
      </div>
      {lines.map((line) => line && <Note key={line}>{line}</Note>)}
    </div>
  )
}

/**
 * Lists up to three sources. The first row depends on membership: members read that Orvane pays
 * them, others see their percentage and lifetime commission. The earlier commission row has its
 * own test on the summary, and Studio Rewards are listed for both groups.
 */
function EarningsSources({ summary, isOrvaneMember, openTab }: ReferralsOverviewTabProps) {
  const t = useTranslation()
  // Without an entry for the running week this is 0, and the line about signup rewards is left
  // out.
  const signupRewards = currentWeekOf(summary)?.signupRewards ?? 0
  const percent = summary.affiliate.commissionPercent
  // Maturing commission counts as not yet requested too: 1200 cents available and 800 maturing
  // make 2000 cents. At 0 the sentence about it is dropped.
  const unrequested = summary.commissions.available + summary.commissions.maturing
  return (
    <ReferralsSectionCard title={t('Where your earnings come from')} className="lg:row-span-2">
      <div className="divide-y">
        {isOrvaneMember ? (
          <EarningsRow
            heading={t('Referral rewards through Orvane')}
            lines={[
              t(
                'As a Orvane member, your referral rewards are paid by Orvane through Tramwick Pay. Halvo Studio pays no separate commission.',
              ),
            ]}
            value={t('In Tramwick Pay')}
          />
        ) : (
          <EarningsRow
            heading={t('Commission')}
            lines={[
              percent > 0
                ? t('{percent}% of every new payment from people you referred, for as long as they pay', {
                    percent,
                  })
                : t('New payments earn you nothing'),
            ]}
            value={formatCentsAsUsd(summary.commissions.lifetime)}
          />
        )}
        {hasEarlierCommission(summary) && (
          <EarningsRow
            heading={t('Earlier commission')}
            lines={[
              t('You earned it before you became an Orvane member.'),
              unrequested > 0 &&
                t('{amount} of it has not been requested yet. You find it under Payouts.', {
                  amount: formatCentsAsUsd(unrequested),
                }),
            ]}
            value={formatCentsAsUsd(summary.commissions.lifetime)}
          />
        )}
        <EarningsRow
          heading={t('Studio Rewards')}
          lines={[
            t(
              'You earn Digital Rewards by using Studio: hosting, inviting and attending. See the Studio Rewards tab',
            ),
            signupRewards > 0 &&
              t('Includes {amount} signup rewards earned this week.', {
                amount: formatRewardAmount(signupRewards),
              }),
          ]}
          value={t('{amount} rewards', { amount: formatRewardAmount(summary.rewards.lifetime) })}
        />
      </div>
      <Button
        variant="outline"
        size="sm"
        className="mt-auto self-start"
        onClick={() => openTab('conversions')}
      >
        {t('See every sale')}
        <ArrowRight aria-hidden />
      </Button>
    </ReferralsSectionCard>
  )
}

/**
 * Shared by the tab, both figure builders and EarningsSources, so a changed field affects all of
 * them.
 */
export interface ReferralsOverviewTabProps {
  summary: ReferralProgramSummary
  isOrvaneMember: boolean
  /**
   * Called here with 'payouts' and 'conversions', which have to match the tab names its owner
   * knows.
   */
  openTab: (tab: string) => void
  /**
   * Should load the summary again. It is called after a rename, so that the new slug also arrives
   * in the affiliate object.
   */
  refresh: () => unknown
}

/** A referrer's main figures, their links, and when they are paid next. */
export function ReferralsOverviewTab(props: ReferralsOverviewTabProps) {
  const { summary, isOrvaneMember, refresh } = props
  const { affiliate, runs, payoutsEnabled } = summary
  const t = useTranslation()
  // Both builders take the same arguments, so the choice of function is the only difference
  // between the two groups.
  const figures = (isOrvaneMember ? rewardFigures : commissionFigures)(t, props)
  // Rewards and commission have separate payout runs. A member sees the studio run as the main
  // date; the referral run then appears as an extra note if earlier commission exists.
  const { payDate } = isOrvaneMember ? runs.studio : runs.referral
  // If staff have ended this person's commission, the card promises no credit.
  const isOff = !isOrvaneMember && affiliate.commissionPercent === 0
  // The sign-up address decides whether the cards speak of closed sign-up. When it is closed, the
  // first card gets a shorter share text that does not ask people to create an account.
  const isClosed = signUpAddress('') === ''
  // Replaces the description of both link cards, and the spread must come after their own
  // description to win. Ended commission goes before closed sign-up: if both hold, the text
  // promises no credit. When neither holds, the value is false, and spreading false adds no props.
  const otherwise = isOff
    ? { description: text('People who open this link come to Halvo.') }
    : isClosed && {
        description: text(
          'Our team sets up new accounts here. Ask people to name you when they write to us, so that you get the credit.',
        ),
      }
  // The two link cards share one affiliate but keep separate state. After a rename the first card
  // shows the new slug at once, while the White Label card changes when refresh has delivered a
  // new summary. That second card has canRename off, since one slug serves both links.
  return (
    <div className="flex flex-col gap-6">
      {isOff && (
        <Alert severity="warning" role="note">
          {t(
            'Your referral commission is switched off: new payments by people you refer earn you nothing. If you think this is a mistake, contact support.',
          )}
        </Alert>
      )}
      <div className="grid grid-cols-2 gap-3 lg:grid-cols-4">
        {figures.map(([label, value, note], index) => (
          <ReferralsStatCard key={label} {...{ label, value, note }} tone={index === 0 ? 'green' : 'plain'} />
        ))}
      </div>
      <section>
        <h3 className="mb-3 text-base font-semibold tracking-tight">{t('Your referral links')}</h3>
        <div className="grid gap-3 lg:grid-cols-2">
          <ReferralLinkCard
            affiliate={affiliate}
            title={text('Your Halvo Studio Referral Link')}
            onRenamed={refresh}
            {...(isClosed && { shareText: 'Check out Halvo Studio:' })}
            {...otherwise}
          />
          <ReferralLinkCard
            affiliate={affiliate}
            title={text('Your White Label Program Referral Link')}
            description={text(
              'Share the Halvo White Label Program with your referral credit included. You get credit for everyone who creates their account through this link.',
            )}
            shareText="Run video meetings, webinars and live streams under your own brand with the Halvo White Label Program:"
            emailSubject="Launch your own branded video platform with Halvo White Label"
            buildLink={buildWhiteLabelReferralLink}
            canRename={false}
            {...otherwise}
          />
        </div>
      </section>
      <div className="grid gap-3 lg:grid-cols-2">
        <LinkActivity summary={summary} />
        <EarningsSources {...props} />
        <ReferralsSectionCard title={t('Next payout run for new requests')} className="gap-1">
          <p className="text-xl font-semibold tracking-tight">
            {t('{date} (UTC)', { date: formatUtcLongDate(payDate) })}
          </p>
          {hasEarlierCommission(summary) && (
            <Note>
              {t('Of your earlier commission: {date}', { date: formatUtcLongDate(runs.referral.payDate) })}
            </Note>
          )}
          {!payoutsEnabled && <Note>{t('Scheduled payout requests are paused.')}</Note>}
        </ReferralsSectionCard>
      </div>
    </div>
  )
}
