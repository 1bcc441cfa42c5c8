/*
 * Shows in one card whether the workspace's Stripe account is connected, and opens the dialog that
 * manages it. One query supplies both the card and the dialog, so a refresh asked for in the
 * dialog updates the card as well. When the first read fails there is nothing to manage yet, and
 * the button offers another try instead of opening the dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { CreditCard } from 'lucide-react'
import { useState } from 'react'
import { Badge } from '@/components/ui/Badge'
import { Button } from '@/components/ui/Button'
import { Card } from '@/components/ui/Card'
import type { StripeConnectStatus } from '@/elements/records/selling/commerce'
import { text, useTranslation } from '@/lib/language/translate'
import { consoleQueryRetry } from '../../data/consoleClient'
import { stripeConnectApi } from './stripeConnectApi'
import { StripeConnectDialog } from './StripeConnectDialog'

/**
 * Returns untranslated text, which the card passes through `t`.
 */
function summaryOf(status: StripeConnectStatus | undefined, hasFailed: boolean): string {
  // The status is looked at before the failure: if a later read fails while an earlier answer is
  // still held, the card goes on describing that answer.
  if (!status)
    return hasFailed ? text('Could not check your payment account.') : text('Checking Stripe status...')
  if (status.connected) return text('Your Stripe account is connected and ready to accept payments.')
  // Any status other than "pending" on an unconnected account reads as not yet begun.
  return status.status === 'pending'
    ? text('Stripe onboarding is not finished yet.')
    : text('Connect your Stripe account to accept payments on your Halvo pages.')
}

/** Says whether the workspace can take cards, and opens its payment account. */
export function PaymentAccountCard() {
  const t = useTranslation()
  const [isAsked, setAsked] = useState(false)
  // `isFetching` is true for repeated reads too, not just the first, so the dialog shows its
  // loading state whenever it refreshes.
  const { data, isError, isFetching, refetch } = useQuery({
    queryKey: ['integration', 'stripe_connect'],
    queryFn: stripeConnectApi.getStatus,
    retry: consoleQueryRetry,
  })
  return (
    <Card className="flex flex-wrap items-center gap-x-4 gap-y-3 p-4">
      <span className="grid size-10 shrink-0 place-items-center rounded-xl border bg-muted text-highlight">
        <CreditCard aria-hidden className="size-5" />
      </span>
      <div className="min-w-48 flex-1">
        <p className="flex items-center gap-2 text-sm font-semibold">
          {t('Payment account')}
          {data?.connected && <Badge variant="success">{t('Connected')}</Badge>}
        </p>
        <p className="text-sm text-muted-foreground">{t(summaryOf(data, isError))}</p>
      </div>
      {isError && !data ? (
        <Button variant="outline" onClick={() => void refetch()}>
          {t('Try again')}
        </Button>
      ) : (
        <Button variant="outline" className="max-sm:w-full" disabled={!data} onClick={() => setAsked(true)}>
          {data?.connected === false ? t('Connect Stripe') : t('Manage Stripe')}
        </Button>
      )}
      <StripeConnectDialog
        isOpen={isAsked}
        status={data}
        loading={isFetching}
        onRefresh={() => void refetch()}
        onClose={() => setAsked(false)}
      />
    </Card>
  )
}
