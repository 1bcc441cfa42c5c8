/*
 * Holds the fixed wording and choice lists of the referral program: explanatory cards, payment
 * states, tax forms, tabs and a reward week of zeros. Nothing is computed; card() only pairs a
 * title with its body. The cards and the payment states are both split into direct and partner, so
 * a caller has to use the same key for both.
 */
import { text } from '@/lib/language/translate'

/**
 * Gives the entries of both card lists one shape. It does not mark the strings itself, so they
 * have to be wrapped in text() before they are passed in.
 */
const card = (title: string, body: string) => ({ title, body })

/**
 * The same object closes both lists, so a change of wording reaches both audiences. The $0.40
 * floor is part of the sentence and not read from a constant, as are the $100 minimum and the pay
 * days in the cards below. If the terms change, these sentences must change too, together with the
 * table in PayoutSchedulePanel.
 */
const STUDIO_REWARDS_CARD = card(
  text('You earn Digital Rewards by using Studio'),
  text(
    'Hosting events, inviting people and attending events in Halvo Studio earns digital rewards, shown on the Studio Rewards tab. Each is worth the day’s Rally rate, and never less than $0.40.',
  ),
)

/** The cards of "How the program works": for direct referrers, and for members of the Orvane partner network. */
export const PROGRAMME_CARDS = {
  direct: [
    card(
      text('Earn 10% on every payment'),
      text('You earn 10% of every payment by the customers you referred, renewals included.'),
    ),
    card(
      text('Commissions mature in 30 days, or 60 for annual plans'),
      text(
        'A commission matures once the customer’s billing period has ended without a refund. Studio Rewards do not mature: they add up at once.',
      ),
    ),
    card(
      text('Two separate payouts'),
      text(
        'Your commission is paid on the 15th and the 30th once $100 is available: in US dollars through PayPal, with a tax form and less PayPal’s fee, or in Rally digital rewards. Studio Rewards are paid on the 30th once they reach $100, in Rally digital rewards to your Halvo wallet only. If you choose PayPal, add a wallet for them too.',
      ),
    ),
    STUDIO_REWARDS_CARD,
  ],
  partner: [
    card(
      text('Your referral rewards come from Orvane'),
      text(
        'Orvane pays them through Tramwick Pay. Halvo pays no separate commission, but your referrals still show on the Conversions tab.',
      ),
    ),
    card(
      text('Studio Rewards add up right away'),
      text('They do not mature and add up from week to week. Once they reach $100 you can request a payout.'),
    ),
    card(
      text('Get paid once a month'),
      text(
        'Studio Rewards are paid on the 30th as Rally digital rewards to your Halvo wallet, with no tax form and no fee.',
      ),
    ),
    STUDIO_REWARDS_CARD,
  ],
}

/** The choices of the payments filter. */
export const REFERRAL_PAYMENT_STATUSES = {
  direct: [
    text('Maturing'),
    text('Available'),
    text('Requested'),
    text('Paid'),
    text('Refunded'),
    text('Not earned'),
  ],
  partner: [text('Paid by Orvane'), text('Awaiting Orvane'), text('Refunded')],
}

/** Which tax form a payout needs from whom. */
export const PAYOUT_TAX_FORMS = [
  { id: 'w9', who: text('US person or business'), form: 'W-9' },
  { id: 'w8ben', who: text('Individual outside the US'), form: 'W-8BEN' },
  { id: 'w8bene', who: text('Business outside the US'), form: 'W-8BEN-E' },
] as const

/** The tabs of Referrals & Rewards. */
export const REWARDS_TABS = [
  { id: 'overview', label: text('Overview') },
  { id: 'conversions', label: text('Conversions') },
  { id: 'studio-rewards', label: text('Studio Rewards') },
  { id: 'payouts', label: text('Payouts') },
] as const

/** Stands for a week without a record. */
export const EMPTY_REWARDS_WEEK = {
  hosted: 0,
  invited: 0,
  attended: 0,
  hostRewards: 0,
  inviteRewards: 0,
  attendRewards: 0,
  rewards: 0,
}
