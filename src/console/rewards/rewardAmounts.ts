import { rewardsValueCents } from '@protocol/partners/payouts'
import { getIntlLocale } from '@/lib/language/activeLocale'
import type { RewardTerms } from './rewardsConfig'

type Amount = number | null | undefined

/** With exactly that many decimals, in the interface's number form. */
export const formatTokenAmount = (value: Amount, digits = 2): string =>
  (value || 0).toLocaleString(getIntlLocale('en-US'), {
    minimumFractionDigits: digits,
    maximumFractionDigits: digits,
  })

/** With no more decimals than it has. */
export const formatWholeNumber = (value: Amount): string =>
  (value || 0).toLocaleString(getIntlLocale('en-US'))

export const formatUsdWhole = (value: Amount): string => `$${formatWholeNumber(value)}`

export const formatUsd = (value: Amount): string => `$${formatTokenAmount(value)}`

/** What digital rewards are worth in dollars, to the cent, as every screen and the server count it. */
export const dollarValueOf = (units: number, { price }: RewardTerms): number =>
  rewardsValueCents(units, price) / 100

export const reachesMinimum = (units: number, terms: RewardTerms): boolean =>
  dollarValueOf(units, terms) >= terms.minimum
