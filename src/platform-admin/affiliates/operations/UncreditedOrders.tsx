import { type FormEvent, useState } from 'react'
import {
  LONGEST_REASON,
  type ReferralOperations,
  type UncreditedOrder,
} from '@protocol/partners/affiliateAdmin'
import { formatUtcPastDate } from '@protocol/utcDays'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { AdminDisclosure } from '../../kit/controls'
import { AdminEmptyState } from '../../kit/states'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateChange } from '../useAffiliateChange'

function AssignReferrerForm({ id }: { id: string }) {
  const t = useTranslation()
  const [email, setEmail] = useState('')
  const [reason, setReason] = useState('')
  const assign = useAffiliateChange(affiliatesApi.assignAffiliateReferrer)
  function submit(event: FormEvent) {
    event.preventDefault()
    void assign.run(id, email, reason)
  }
  return (
    <div className="w-64 whitespace-normal">
      <AdminDisclosure title={t('Assign referrer')}>
        <form onSubmit={submit} className="flex flex-col gap-3 p-1">
          <TextField label={t('Referrer email')} type="email" required value={email} onChange={setEmail} />
          <TextField
            label={t('Reason')}
            required
            maxLength={LONGEST_REASON}
            value={reason}
            onChange={setReason}
          />
          <Button type="submit" size="sm" disabled={assign.isBusy}>
            {t('Save referrer')}
          </Button>
          {assign.error && <ErrorText role="alert">{assign.error}</ErrorText>}
        </form>
      </AdminDisclosure>
    </div>
  )
}

const REFERRER_COLUMN: Column<UncreditedOrder> = {
  heading: text('Referrer'),
  cell: ({ _id }) => <AssignReferrerForm id={_id} />,
}

/** The payments that earn nobody a commission. */
export function UncreditedOrders({ operations }: { operations: ReferralOperations }) {
  const t = useTranslation()
  const { uncredited, payments, orders, canAssign } = operations
  const columns: Column<UncreditedOrder>[] = [
    {
      heading: text('Customer'),
      namesRow: true,
      cell: ({ userId }) => userId?.name || userId?.email || t('Customer'),
    },
    {
      heading: text('Product'),
      cell: ({ program }) => (program === 'whitelabel' ? 'Halvo White Label' : 'Halvo Studio'),
    },
    { heading: text('Paid'), isFigure: true, cell: ({ amountCents }) => formatCentsAsUsd(amountCents) },
    { heading: text('Payment date'), cell: ({ paidAt }) => formatUtcPastDate(paidAt) },
    ...(canAssign ? [REFERRER_COLUMN] : []),
  ]
  return (
    <ReferralsSectionCard title={t('Uncredited orders')}>
      <p className="-mt-3 text-sm text-muted-foreground">
        {t('Payments received without a confirmed referrer appear here.')}
      </p>
      {uncredited.length > 0 ? (
        <ScrollingTable
          label={t('Uncredited orders')}
          columns={columns}
          rows={uncredited}
          keyOf={({ _id }) => _id}
        />
      ) : (
        <AdminEmptyState compact label={t('No uncredited orders to show.')} />
      )}
      <p className="text-sm text-muted-foreground">
        {t('Without a referrer: {payments}. Waiting for Orvane: {orders}.', {
          payments: payments === 1 ? t('1 payment') : t('{count} payments', { count: payments }),
          orders: orders === 1 ? t('1 Orvane order') : t('{count} Orvane orders', { count: orders }),
        })}
      </p>
    </ReferralsSectionCard>
  )
}
