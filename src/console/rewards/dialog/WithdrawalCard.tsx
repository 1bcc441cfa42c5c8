/*
 * Lets a user ask for a withdrawal, or explains why that is not possible now. WithdrawalCard loads
 * the user's requests and picks one of three cards: the open request, the form, or the distance to
 * the minimum. Amounts are typed, checked and sent in digital rewards, while the minimum is in
 * dollars, so the terms are needed wherever the two meet. After a successful request the form
 * clears itself and refreshes the user's rewards.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { Clock, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { describeFailure } from '@/components/actions/useAction'
import { useSendOnce } from '@/components/actions/useSendOnce'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { QueryStatusNotice } from '@/components/money/QueryStatusNotice'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { getUiLocale } from '@/lib/language/activeLocale'
import { type Translate, useTranslation } from '@/lib/language/translate'
import { parseDecimal } from '@/lib/money'
import { formatTimeAgo } from '@/lib/time/formatTimeAgo'
import { toast } from '@/lib/toasts/toast'
import { dollarValueOf, formatTokenAmount, formatUsd, formatUsdWhole, reachesMinimum } from '../rewardAmounts'
import { refreshOwnRewards, rewardsApi } from '../rewardsApi'
import type { RewardTerms } from '../rewardsConfig'
import { isOpenWithdrawal, type RewardWithdrawal } from '../rewardsRecords'
import { Hint, ProgressBar, RewardsCard } from './pieces'

interface Funds {
  /**
   * In digital rewards, not dollars.
   */
  available: number
  terms: RewardTerms
}

/** Why a withdrawal cannot be sent as typed; null when it can. */
export function findWithdrawalProblem(
  t: Translate,
  { available, terms }: Funds,
  amount: number,
  wallet: string,
) {
  // Written as a negation so that NaN, for which any comparison is false, is refused too; `amount
  // <= 0` would let it through. The checks run in order and the first problem is the one reported.
  if (!(amount > 0)) return t('Please enter a valid amount')
  // An amount equal to the balance passes, which the MAX button relies on.
  if (amount > available) return t('Insufficient balance')
  // `terms.minimum` is in dollars and must not be compared with `amount` directly.
  if (!reachesMinimum(amount, terms))
    return t('Minimum withdrawal is {amount}', { amount: formatUsdWhole(terms.minimum) })
  // Expects a trimmed address, so that one made of spaces counts as missing.
  return wallet ? null : t('Please enter a wallet address')
}

function WithdrawalForm(funds: Funds) {
  const { available, terms } = funds
  const t = useTranslation()
  const cache = useQueryClient()
  // The text is kept as typed and the number is derived from it on each render, so half-typed
  // input is not rewritten under the user's hands. The wallet address lives in the form instead
  // and is read on submit.
  const [typedAmount, setAmount] = useState('')
  const amount = parseDecimal(typedAmount)
  const send = useSendOnce('withdrawal', rewardsApi.requestWithdrawal, () => refreshOwnRewards(cache))
  const form = useForm()
  const submitWithdrawal = async () => {
    const walletAddress = form.read('wallet').trim()
    const problem = findWithdrawalProblem(t, funds, amount, walletAddress)
    // Stops before anything is sent; what was typed stays in place.
    if (problem) return form.report({ message: problem })
    try {
      // Nothing but the sending stands inside the `try`, so a failure of the later refresh is not
      // reported as a failed withdrawal.
      await send({ amount, walletAddress })
    } catch (cause) {
      // Thrown on to `form.run` with a readable message, the original error kept as its cause. The
      // clearing below is skipped, so the input is still there for another attempt.
      throw new Error(t('Withdrawal request failed: {error}', { error: describeFailure(t, cause) }), {
        cause,
      })
    }
    toast.success(t('Withdrawal request submitted!'))
    setAmount('')
    form.empty('wallet')
    // Awaited, so the submission does not finish before the refresh does.
    await refreshOwnRewards(cache)
  }
  // The dollar help appears just for an amount above 0, so neither empty nor unreadable input
  // shows a value. MAX writes the balance as text, which then takes the same path as typed input;
  // its `type="button"` keeps it from submitting the form.
  return (
    <RewardsCard title={`✅ ${t("You're eligible to withdraw!")}`} className="border-success/30 bg-success/6">
      <Hint>
        {t('Available: {amount} ({value} digital rewards)', {
          amount: formatUsd(dollarValueOf(available, terms)),
          value: formatTokenAmount(available),
        })}
      </Hint>
      <Form form={form} className="gap-3" onSubmit={() => void form.run(submitWithdrawal)}>
        <Field
          label={t('Amount to withdraw (digital rewards)')}
          help={amount > 0 && `≈ ${formatUsd(dollarValueOf(amount, terms))} USD`}
        >
          {(field) => (
            <div className="flex gap-2">
              <Input
                {...field}
                inputMode="decimal"
                placeholder="0.00"
                value={typedAmount}
                onChange={({ target }) => setAmount(target.value)}
              />
              <Button type="button" variant="outline" onClick={() => setAmount(String(available))}>
                {t('MAX')}
              </Button>
            </div>
          )}
        </Field>
        <TextField
          label={t('Wallet address')}
          autoComplete="off"
          spellCheck={false}
          placeholder={t('Enter your wallet address')}
          name="wallet"
        />
        <Button type="submit" disabled={form.isBusy}>
          {form.isBusy ? t('Processing...') : t('Request Withdrawal')}
        </Button>
      </Form>
      <Hint>ℹ️ {t('Our team reviews withdrawals. They are paid once a month, on the 30th.')}</Hint>
    </RewardsCard>
  )
}

/**
 * The dollar value is read from the request, not recomputed with the present terms, so a change of
 * price does not alter it.
 */
function InReview({ tokensRequested, usdValueAtRequest, requestedAt }: RewardWithdrawal) {
  const t = useTranslation()
  const title = (
    <>
      <Clock aria-hidden className="text-warning" />
      {t('Withdrawal in review')}
    </>
  )
  return (
    <RewardsCard title={title} className="gap-2 border-warning/30 bg-warning/6">
      <p>
        {t('{value} digital rewards (~{usd}) submitted {time}.', {
          value: formatTokenAmount(tokensRequested),
          usd: formatUsd(usdValueAtRequest),
          time: formatTimeAgo(requestedAt, getUiLocale()),
        })}
      </p>
      <Hint>{t('Our team reviews withdrawals. They are paid once a month, on the 30th.')}</Hint>
    </RewardsCard>
  )
}

function BelowMinimum({ available, terms }: Funds) {
  const t = useTranslation()
  // In dollars, like the minimum, so the two can be subtracted and divided: a value of 4 against a
  // minimum of 10 leaves 6 to go and fills the bar to 40 percent.
  const value = dollarValueOf(available, terms)
  const heading = t('Minimum Withdrawal: {amount}', { amount: formatUsdWhole(terms.minimum) })
  const title = (
    <>
      <TriangleAlert aria-hidden className="text-warning" />
      {heading}
    </>
  )
  return (
    <RewardsCard title={title}>
      <div className="flex flex-wrap justify-between gap-x-3 gap-y-1 text-xs">
        <p>{t('Your balance: {amount}', { amount: formatUsd(value) })}</p>
        <Hint>{t('You need {amount} more to withdraw', { amount: formatUsd(terms.minimum - value) })}</Hint>
      </div>
      <ProgressBar aria-label={heading} value={(value / terms.minimum) * 100} className="text-success" />
      <Hint>💡 {t('Host events and invite people to reach your withdrawal threshold faster.')}</Hint>
    </RewardsCard>
  )
}

/** The open request, else the form for one, else how far the minimum is away. */
export function WithdrawalCard(funds: Funds) {
  const t = useTranslation()
  const requests = useQuery({
    queryKey: ['rewards-withdrawals-mine'],
    queryFn: rewardsApi.getMyWithdrawals,
    staleTime: 30_000,
  })
  // Until the list is known, after a failed first load too, no form is offered, since an open
  // request could not be ruled out.
  if (!requests.data) {
    return (
      <RewardsCard>
        <QueryStatusNotice
          query={requests}
          loading={t('Loading...')}
          error={t('Couldn’t load withdrawal requests.')}
        />
      </RewardsCard>
    )
  }
  const open = requests.data.find(isOpenWithdrawal)
  // Comes before the look at the balance: an open request hides the form even when the rest would
  // reach the minimum.
  if (open) return <InReview {...open} />
  return reachesMinimum(funds.available, funds.terms) ? (
    <WithdrawalForm {...funds} />
  ) : (
    <BelowMinimum {...funds} />
  )
}
