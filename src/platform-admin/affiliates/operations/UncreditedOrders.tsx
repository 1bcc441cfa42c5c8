/*
 * Lists the payments that have no confirmed referrer and lets permitted staff name one. The rows,
 * the two totals and the permission come from the same `operations` object. With the permission, a
 * last column is added whose cells each hold a small form, and that form sends the payment's id
 * with the typed email and reason.
 */
import {
  LONGEST_REASON,
  type ReferralOperations,
  type UncreditedOrder,
} from '@protocol/partners/affiliateAdmin'
import { formatUtcPastDate } from '@protocol/utcDays'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { formatCentsAsUsd } from '@/components/money/moneyTexts'
import { ReferralsSectionCard } from '@/components/money/ReferralsCards'
import { type Column, ScrollingTable } from '@/components/money/ScrollingTable'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { AdminDisclosure } from '../../kit/controls'
import { AdminEmptyState } from '../../kit/states'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateRequest } from '../useAffiliateChange'

/**
 * Every row mounts its own form, so input, busy state and disclosure of one payment don't touch
 * another.
 */
function AssignReferrerForm({ id }: { id: string }) {
  const t = useTranslation()
  const form = useForm()
  const assign = useAffiliateRequest(affiliatesApi.assignAffiliateReferrer)
  // Reads the fields by name at the moment of saving, so these names must match the `name` of the
  // text fields below. The order of the arguments is the one the request expects: payment, email,
  // reason.
  const save = () => assign(id, form.read('email'), form.read('reason'))
  // `noValidate` is switched off explicitly, so that the browser itself checks the required fields
  // and the form of the email address before the submission goes through.
  return (
    <div className="w-64 whitespace-normal">
      <AdminDisclosure title={t('Assign referrer')}>
        <Form form={form} noValidate={false} className="gap-3 p-1" onSubmit={() => void form.run(save)}>
          <TextField label={t('Referrer email')} name="email" type="email" required />
          <TextField
            label={t('Reason')}
            help={t('The referrer reads your reason.')}
            name="reason"
            required
            maxLength={LONGEST_REASON}
          />
          <Button type="submit" size="sm" disabled={form.isBusy}>
            {t('Save referrer')}
          </Button>
        </Form>
      </AdminDisclosure>
    </div>
  )
}

/**
 * Can live outside the component because the cell needs only the row's id.
 */
const REFERRER_COLUMN: Column<UncreditedOrder> = {
  heading: text('Referrer'),
  cell: ({ _id }) => <AssignReferrerForm id={_id} />,
}

/** The payments that earn nobody a commission. */
export function UncreditedOrders({ operations }: { operations: ReferralOperations }) {
  const t = useTranslation()
  // `payments` and `orders` are totals of their own, not counted from `uncredited`, so the line at
  // the bottom need not match the number of rows.
  const { uncredited, payments, orders, canAssign } = operations
  const columns: Column<UncreditedOrder>[] = [
    {
      heading: text('Customer'),
      namesRow: true,
      // The customer may be missing, and an empty name counts as none: the email comes next, then
      // the plain word.
      cell: ({ userId }) => userId?.name || userId?.email || t('Customer'),
    },
    {
      heading: text('Product'),
      // Every program other than `whitelabel` is shown as Studio.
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
