/*
 * Explains the earnings rules in a dialog made of short cards. The texts are constants at module
 * level, grouped into one list for direct referrers and one for members of the partner program.
 * The component picks a list from its props, adds the cards that depend on commission, and
 * translates them while rendering. It fetches nothing: membership, percentage and preview state
 * come from the caller.
 */
import { CircleHelp } from 'lucide-react'
import { Button } from '@/components/ui/Button'
import {
  Dialog,
  DialogContent,
  DialogDescription,
  DialogHeader,
  DialogTitle,
  DialogTrigger,
} from '@/components/ui/Dialog'
import { text, useTranslation } from '@/lib/language/translate'

/**
 * Part of both lists, so a change here reaches direct referrers and partner members alike.
 */
const STUDIO_REWARDS_CARD = {
  title: text('You earn Digital Rewards by using Studio'),
  body: text(
    'Host events, invite people and attend events in Halvo Studio to earn Digital Rewards, shown on your Studio Rewards tab. Each reward is worth today’s Rally rate, never less than $0.40.',
  ),
}

/**
 * {percent} stays in the text until render: with percent 20 the title reads "Earn 20% on every
 * payment". Translations must keep the placeholder.
 */
const COMMISSION_CARD = {
  title: text('Earn {percent}% on every payment'),
  body: text(
    'When someone you refer buys an Halvo Studio subscription or a White Label plan, you earn {percent}% of every payment they make, renewals included.',
  ),
}

/**
 * The days and the $100 are part of the sentence, not filled in from any setting, so this text has
 * to be edited along with the payout rules.
 */
const PAYOUTS_CARD = {
  title: text('Two separate payouts'),
  body: text(
    'Referral payout: your commission, in USD via PayPal (tax form needed, PayPal’s fee comes out of the payout) or in Rally Digital Rewards, paid on the 15th and 30th once you have $100 available. Studio Rewards payout: paid only in Rally Digital Rewards to your Halvo wallet, once a month on the 30th, once you reach $100. If you choose PayPal, add your wallet too so you can receive Studio Rewards.',
  ),
}

/** Also for people who earn no new commission: what they still have is paid without a minimum. */
const COMMON_CARDS = [
  STUDIO_REWARDS_CARD,
  {
    title: text('Commissions mature in 30 days, or 60 for annual plans'),
    body: text(
      'A refund before it is paid out to you cancels the commission. Studio Rewards don’t mature; they add up right away.',
    ),
  },
]

/**
 * Replaces the direct list instead of extending it, since the maturing and commission rules there
 * don't apply to these members' new referrals. No text here uses {percent}.
 */
const ORVANE_CARDS = [
  {
    title: text('Your referral rewards come from Orvane'),
    body: text(
      'As a Orvane member, the people you refer earn you referral rewards through Orvane, paid through Tramwick Pay. Halvo Studio doesn’t pay a separate commission, but your referrals still show on your Conversions tab.',
    ),
  },
  STUDIO_REWARDS_CARD,
  {
    title: text('Studio Rewards add up right away'),
    body: text(
      'They don’t mature. They add up from week to week, and once they reach $100 you can request a payout.',
    ),
  },
  {
    title: text('Get paid once a month'),
    body: text(
      'Studio Rewards are paid on the 30th, as Rally Digital Rewards to your Halvo wallet. There’s no tax form and no fee.',
    ),
  },
]

/**
 * Kept out of the member list above because it only concerns members who earned commission before
 * joining; the others would read about money they don't have.
 */
const EARLIER_COMMISSION_CARD = {
  title: text('Earlier commission'),
  body: text(
    'What you earned before you became an Orvane member is paid by Halvo Studio, on the 15th and 30th: in USD via PayPal (tax form needed, PayPal’s fee comes out of the payout) or in Rally Digital Rewards.',
  ),
}

/** "How the program works": the button and its dialog. */
export function ReferralProgramExplainer({
  isOrvaneMember,
  hadCommission,
  percent,
  preview,
}: {
  /**
   * Decides which of the two lists is shown.
   */
  isOrvaneMember: boolean
  /** An Orvane member who has earned commission before. */
  hadCommission: boolean
  /**
   * Given in whole percent points, not as a fraction, because it is printed right before the %
   * sign. Zero means that no new commission is earned.
   */
  percent: number
  /**
   * True while the new payout rules are off; the dialog then says so visibly.
   */
  preview: boolean
}) {
  const t = useTranslation()
  // With a percentage above 0 there are four cards, commission first and payouts last. At 0 only
  // the two common ones remain, so nobody is promised a commission or told of its minimum.
  const directCards = percent > 0 ? [COMMISSION_CARD, ...COMMON_CARDS, PAYOUTS_CARD] : COMMON_CARDS
  // Matters only for members; for a direct referrer this list is built but not shown, whatever
  // hadCommission says.
  const orvaneCards = hadCommission ? [...ORVANE_CARDS, EARLIER_COMMISSION_CARD] : ORVANE_CARDS
  // The description is present in both cases: outside the preview it is hidden from sight but
  // still describes the dialog to screen readers. Cards are keyed by title, so titles within one
  // list must differ.
  return (
    <Dialog>
      <DialogTrigger asChild>
        <Button variant="ghost" size="sm">
          <CircleHelp aria-hidden />
          {t('How the program works')}
        </Button>
      </DialogTrigger>
      <DialogContent className="max-w-2xl">
        <DialogHeader>
          <DialogTitle>{t('How the program works')}</DialogTitle>
          <DialogDescription className={preview ? undefined : 'sr-only'}>
            {preview
              ? t('Preview of the upcoming program. The new referral and payout rules are still off.')
              : t('Referral earnings, Studio Rewards and payout schedules.')}
          </DialogDescription>
        </DialogHeader>
        <div className="flex flex-col gap-3">
          {(isOrvaneMember ? orvaneCards : directCards).map(({ title, body }) => (
            <section key={title} className="rounded-xl border bg-foreground/3 p-4 text-sm">
              <h3 className="mb-1 font-semibold">{t(title, { percent })}</h3>
              <p className="text-pretty text-muted-foreground">{t(body, { percent })}</p>
            </section>
          ))}
        </div>
      </DialogContent>
    </Dialog>
  )
}
