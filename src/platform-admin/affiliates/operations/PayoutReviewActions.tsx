import { LONGEST_REASON, type PayoutReviewRow, type ReviewAction } from '@protocol/partners/affiliateAdmin'
import type { PayoutProgram } from '@protocol/partners/payouts'
import { useId, useState } from 'react'
import { Button } from '@/components/ui/Button'
import { Checkbox } from '@/components/ui/Checkbox'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Label } from '@/components/ui/Label'
import { useTranslation } from '@/lib/language/translate'
import { safeLink } from '@/lib/safety/safeLink'
import { AdminDisclosure } from '../../kit/controls'
import { affiliatesApi } from '../affiliatesApi'
import { useAffiliateChange } from '../useAffiliateChange'

/** What the controls of one request share: it does one thing at a time. */
interface ControlProps {
  row: PayoutReviewRow
  isBusy: boolean
  send: (request: () => Promise<unknown>) => void
  review: (action: ReviewAction, details?: { confirmedUnsent?: boolean; reason?: string }) => void
}

function Carry({ isBusy, review }: ControlProps) {
  const t = useTranslation()
  const id = useId()
  const [confirmedUnsent, setConfirmedUnsent] = useState(false)
  return (
    <>
      <div className="flex grow items-center gap-2">
        <Checkbox
          id={id}
          checked={confirmedUnsent}
          onCheckedChange={(state) => setConfirmedUnsent(state === true)}
        />
        <Label htmlFor={id}>{t('I confirmed this was never sent')}</Label>
      </div>
      <Button
        variant="outline"
        size="sm"
        disabled={!confirmedUnsent || isBusy}
        onClick={() => review('carry', { confirmedUnsent })}
      >
        {t('Add to upcoming run')}
      </Button>
    </>
  )
}

function TaxCheck({ row: { _id, taxFormUploadedAt }, isBusy, send }: ControlProps) {
  const t = useTranslation()
  const [form, setForm] = useState<{ url: string; uploadedAt: string }>()
  // A form that its member has replaced meanwhile has to be opened anew.
  if (!form || form.uploadedAt < (taxFormUploadedAt ?? '')) {
    const open = () => send(() => affiliatesApi.openPayoutTaxForm(_id).then(setForm))
    return (
      <Button variant="outline" size="sm" disabled={isBusy || !taxFormUploadedAt} onClick={open}>
        {t('Open tax form')}
      </Button>
    )
  }
  const link = safeLink(form.url)
  const check = () => send(() => affiliatesApi.markPayoutTaxFormChecked(_id, form.uploadedAt))
  return (
    <>
      {link && (
        <Button asChild variant="outline" size="sm">
          <a href={link} target="_blank" rel="noreferrer">
            {t('Download signed form')}
          </a>
        </Button>
      )}
      <Button variant="outline" size="sm" disabled={isBusy} onClick={check}>
        {t('Mark checked')}
      </Button>
    </>
  )
}

function Reject({ isBusy, review }: ControlProps) {
  const t = useTranslation()
  const [reason, setReason] = useState('')
  return (
    <div className="w-full">
      <AdminDisclosure title={t('Reject payout')}>
        <div className="flex flex-wrap items-end gap-2">
          <Field label={t('Reason')} className="grow">
            {(field) => (
              <Input
                {...field}
                maxLength={LONGEST_REASON}
                value={reason}
                onChange={({ target }) => setReason(target.value)}
              />
            )}
          </Field>
          <Button
            variant="destructive"
            disabled={isBusy || !reason.trim()}
            onClick={() => review('reject', { reason })}
          >
            {t('Reject payout')}
          </Button>
        </div>
      </AdminDisclosure>
    </div>
  )
}

function Decide(props: ControlProps) {
  const t = useTranslation()
  const { row, isBusy, review } = props
  const isTaxCheckDue = row.method === 'paypal' && !row.taxFormCheckedAt
  return (
    <>
      {isTaxCheckDue && <TaxCheck {...props} />}
      {row.reviewHold === 'commission_refunded' ? (
        <ErrorText severity="warning">
          {t('A refund changed this payout. Reject it so the member can request the correct amount.')}
        </ErrorText>
      ) : (
        <Button
          size="sm"
          variant={row.approvedAt ? 'outline' : 'default'}
          disabled={isBusy || isTaxCheckDue}
          // The button changes its meaning under the pointer: the second half of a double click must not undo the first.
          onClick={({ detail: clicks }) => clicks < 2 && review(row.approvedAt ? 'undo' : 'approve')}
        >
          {row.approvedAt ? t('Undo approval') : t('Approve')}
        </Button>
      )}
      <Reject {...props} />
    </>
  )
}

/** What staff can do with a request; nothing once it is on its way. */
export function PayoutReviewActions({ row, program }: { row: PayoutReviewRow; program: PayoutProgram }) {
  const change = useAffiliateChange((request: () => Promise<unknown>) => request())
  const send: ControlProps['send'] = (request) => void change.run(request)
  const review: ControlProps['review'] = (action, { confirmedUnsent = false, reason = '' } = {}) =>
    send(() => affiliatesApi.reviewPayoutRequest(program, row._id, action, { confirmedUnsent, reason }))
  const props = { row, isBusy: change.isBusy, send, review }
  const isUndecided = !row.submittedAt && !row.inReport
  const isByRally = program === 'studio' || row.method === 'rally'
  return (
    <div className="flex min-w-56 flex-wrap items-center gap-2 text-left empty:hidden">
      {isUndecided && (row.runDate ? <Decide {...props} /> : isByRally && <Carry {...props} />)}
      {change.error && (
        <ErrorText role="alert" className="w-full">
          {change.error}
        </ErrorText>
      )}
    </div>
  )
}
