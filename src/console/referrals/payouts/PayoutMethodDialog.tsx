/*
 * Lets a referrer choose PayPal or Rally, enter the address that goes with it and add a tax form
 * where PayPal is involved. The main dialog keeps the entries in a draft that starts from the
 * account, and derives from the chosen method which fields show and whether a tax form is needed.
 * Saving runs in a fixed order: first the settings, then the file, then the caller's onSaved, and
 * at last the dialog closes. A failure on the way leaves it open.
 */
import { useState } from 'react'
import { type PayoutMethod, WALLET_PATTERN } from '@protocol/partners/payouts'
import type { ReferralAccount, ScheduledPayoutChange } from '@protocol/partners/referrals'
import { formatUtcShortDate } from '@protocol/utcDays'
import { Form } from '@/components/forms/Form'
import { useDraft } from '@/components/forms/useDraft'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { DialogFooter } from '@/components/ui/Dialog'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextField } from '@/components/ui/TextField'
import { TitledDialog } from '@/components/ui/TitledDialog'
import { useTranslation } from '@/lib/language/translate'
import { ChoiceCards, Note } from '../controls'
import { saveReferralPayoutSettings, uploadReferralTaxForm } from '../referralsApi'
import { isBadTaxFile, type TaxFormChoice, TaxFormPicker } from './TaxFormPicker'

interface MethodChoiceProps {
  method: PayoutMethod
  onChoose: (method: PayoutMethod) => void
  scheduled?: ScheduledPayoutChange
}

/**
 * Shows the two methods and, if a change is already scheduled, what saving the current choice
 * means for it. With 'rally' scheduled, choosing 'rally' names the run from which it applies,
 * while choosing 'paypal' warns that saving cancels the change.
 */
function MethodChoice({ method, onChoose, scheduled }: MethodChoiceProps) {
  const t = useTranslation()
  const question = t('1. How do you want to be paid?')
  // The const assertion keeps the ids as the literals 'paypal' and 'rally'. As plain strings they
  // would not fit onChoose, which takes a PayoutMethod.
  const choices = [
    { id: 'paypal', content: t('USD via PayPal') },
    { id: 'rally', content: t('Rally Digital Rewards') },
  ] as const
  return (
    <section className="flex flex-col gap-3">
      <h3 className="text-sm font-semibold">{question}</h3>
      <ChoiceCards label={question} choices={choices} chosen={method} onChoose={onChoose} />
      {scheduled && (
        <output className="text-sm text-warning">
          {scheduled.method === method
            ? t('This method applies starting with the {date} payout run.', {
                date: formatUtcShortDate(scheduled.effectiveRun),
              })
            : t('Saving this method cancels your scheduled change.')}
        </output>
      )}
    </section>
  )
}

/**
 * The wallet can stay empty with PayPal and is required otherwise. The pattern does not get in the
 * way of that, because browsers skip it for an empty value. Spaces around a pasted address are
 * removed as it is entered, before the pattern is checked.
 */
function WalletField({
  byPaypal,
  value,
  onChange,
}: {
  byPaypal: boolean
  value: string
  onChange: (wallet: string) => void
}) {
  const t = useTranslation()
  return (
    <Field
      label={
        byPaypal
          ? t('Your native Rally wallet address, for Studio Rewards')
          : t('Your native Rally wallet address')
      }
      help={
        byPaypal
          ? t(
              'Your commission goes to PayPal. Studio Rewards are paid only as Rally Digital Rewards, so they need a wallet.',
            )
          : t('Check it carefully. Rewards sent to a wrong address can’t be recovered.')
      }
    >
      {(field) => (
        <Input
          {...field}
          required={!byPaypal}
          pattern={WALLET_PATTERN}
          title={t('Enter a valid Rally wallet address.')}
          placeholder="0x…"
          autoComplete="off"
          spellCheck={false}
          className="font-mono"
          value={value}
          onChange={({ target }) => onChange(target.value.trim())}
        />
      )}
    </Field>
  )
}

export interface PayoutMethodDialogProps {
  /** May change while the dialog is open: fields that nobody touched follow it. */
  affiliate: ReferralAccount
  isOrvaneMember: boolean
  /**
   * When false, the dialog is a preview: fields can be edited, but nothing is saved.
   */
  enabled: boolean
  onClose: () => void
  /** Runs whenever the method was saved, also when the tax form then fails. */
  onSaved: () => Promise<unknown>
}

/** Where somebody is paid, and the tax form that PayPal payouts need. Mounted only while it is open. */
export function PayoutMethodDialog({
  affiliate,
  isOrvaneMember,
  enabled,
  onClose,
  onSaved,
}: PayoutMethodDialogProps) {
  const t = useTranslation()
  const { pendingPayout, tax } = affiliate
  // A scheduled change goes before the saved account, so the dialog opens with what was last
  // chosen: saved 'paypal' with 'rally' scheduled starts on 'rally'. With neither it starts on
  // 'paypal'. Members start on 'rally' and get no choice of method.
  const draft = useDraft({
    method: isOrvaneMember ? 'rally' : (pendingPayout?.method ?? affiliate.method ?? 'paypal'),
    paypalEmail: pendingPayout?.paypalEmail ?? affiliate.paypalEmail ?? '',
    wallet: affiliate.wallet ?? '',
  })
  const { method, paypalEmail, wallet } = draft.values
  // Kept outside the draft, so a later change of the account does not alter this choice. The type
  // on record is preselected, or 'w9' if there is none.
  const [taxForm, setTaxForm] = useState<TaxFormChoice>({ form: tax?.type ?? 'w9' })
  const byPaypal = method === 'paypal'
  // The saved method counts as well as the chosen one. Somebody moving from 'paypal' to 'rally'
  // still sees the tax form, with a note explaining why.
  const needsTaxForm = !isOrvaneMember && (byPaypal || affiliate.method === 'paypal')
  // Ignores a picked file once no tax form is needed. Otherwise a file chosen under PayPal could
  // block saving, or be uploaded, after a change back to Rally.
  const file = needsTaxForm ? taxForm.file : undefined
  // Having no file is not an error, so the method can be saved without a tax form.
  const hasBadFile = file !== undefined && isBadTaxFile(file)

  const form = useForm()
  async function save() {
    // Comes before the try block: if this fails, no file is sent and onSaved does not run. The
    // PayPal email is sent just when PayPal is chosen, the wallet with either method.
    await saveReferralPayoutSettings({ method, ...(byPaypal && { paypalEmail }), wallet })
    try {
      if (file) await uploadReferralTaxForm(taxForm.form, file)
    } finally {
      // Runs before the dialog closes. An upload error is thrown on after it, so onClose is
      // skipped and the form can show the error.
      await onSaved()
    }
    onClose()
  }
  // Guards both the button and the submit handler.
  const canSave = enabled && !form.isBusy && !hasBadFile

  // The required, email and pattern rules of the fields rely on the browser's validation, which is
  // why noValidate is false. Closing is ignored during a save.
  return (
    <TitledDialog
      title={t('Set up payouts')}
      description={
        enabled
          ? t('Choose where you receive your payouts.')
          : t('Payout setup preview. Saving is paused until scheduled payouts are enabled.')
      }
      onClose={() => form.isBusy || onClose()}
      className="max-w-xl"
    >
      <Form form={form} noValidate={false} onSubmit={() => canSave && void form.run(save)}>
        {!isOrvaneMember && (
          <MethodChoice
            method={method}
            onChoose={(chosen) => draft.edit({ method: chosen })}
            scheduled={pendingPayout}
          />
        )}
        {byPaypal && (
          <TextField
            label={t('PayPal email')}
            required
            type="email"
            value={paypalEmail}
            onChange={(typed) => draft.edit({ paypalEmail: typed })}
          />
        )}
        <WalletField byPaypal={byPaypal} value={wallet} onChange={(typed) => draft.edit({ wallet: typed })} />
        {needsTaxForm && !byPaypal && (
          <Note>{t('PayPal payouts still need a tax form until your switch to Rally takes effect.')}</Note>
        )}
        {needsTaxForm && <TaxFormPicker choice={taxForm} onChange={setTaxForm} tax={tax} />}
        {hasBadFile && (
          <ErrorText role="alert">{t('Choose a signed PDF, JPG or PNG under 10 MB.')}</ErrorText>
        )}
        <DialogFooter>
          <Button type="submit" disabled={!canSave}>
            {form.isBusy ? t('Saving…') : t('Save payout details')}
          </Button>
        </DialogFooter>
      </Form>
    </TitledDialog>
  )
}
