/*
 * Collects the recipients, the message, the expiry and the reminder choice for one contract and
 * hands them to `onSend`. `ESignSendDialog` holds the draft in its own state, while the recipient
 * list is a controlled child that answers an edit with a whole new array. Submitting runs `send`
 * through the shared form helper: rows that lack a name or an email are left out, an empty result
 * is reported as a form error, and otherwise the dialog waits for `onSend` and then closes. The
 * draft goes nowhere else, so it is lost once the dialog is unmounted.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { EditorSection, SettingToggleRow } from '@/elements/editors/shared/controls'
import { type ContractElement, providerNameOf } from '@/elements/records/contract'
import { text, useTranslation } from '@/lib/language/translate'
import { isBuildFeatureEnabled } from '@/lib/settings/features'
import { ContractDialog } from '../../core/dialog/ContractDialog'
import type { ESignOptions, ESignRecipient } from './eSignClient'

/**
 * Serves twice: as the number first shown in the field and as the fallback when the field holds no
 * usable number.
 */
const DEFAULT_EXPIRY_DAYS = 7
/**
 * One object shared by all blank rows. That works because an edit spreads the row into a new
 * object; changing a row in place would alter the other blank rows too.
 */
const NOBODY: ESignRecipient = { name: '', email: '', role: 'signer' }

/**
 * Keeps no state of its own. Rows are told apart by their index, so adding appends at the end, and
 * removing row 1 of 3 makes the old row 2 the new row 1. The button for removal appears from two
 * rows on, which keeps at least one row on the screen.
 */
function Recipients({
  recipients,
  onChange,
}: {
  recipients: ESignRecipient[]
  /**
   * Receives the complete next list, not a change to it. The list passed in stays untouched,
   * because the spread, `with` and `toSpliced` all return copies.
   */
  onChange: (recipients: ESignRecipient[]) => void
}) {
  const t = useTranslation()
  return (
    <EditorSection
      title={t('Recipients')}
      action={
        <Button type="button" variant="outline" size="sm" onClick={() => onChange([...recipients, NOBODY])}>
          <Plus aria-hidden />
          {t('Add Recipient')}
        </Button>
      }
    >
      {recipients.map((recipient, index) => (
        // oxlint-disable-next-line react/no-array-index-key -- a recipient is known by its index alone
        <div key={index} className="grid gap-3 rounded-xl border p-3 sm:grid-cols-2">
          <div className="col-span-full flex items-center justify-between text-xs font-medium text-muted-foreground">
            {t('Recipient {number}', { number: index + 1 })}
            {recipients.length > 1 && (
              <Button
                type="button"
                variant="ghost"
                size="sm"
                onClick={() => onChange(recipients.toSpliced(index, 1))}
              >
                {t('Remove')}
              </Button>
            )}
          </div>
          <TextField
            label={t('Full Name')}
            placeholder="Alex Morgan"
            value={recipient.name}
            onChange={(name) => onChange(recipients.with(index, { ...recipient, name }))}
          />
          <TextField
            label={t('Email')}
            type="email"
            placeholder="alex@example.com"
            value={recipient.email}
            onChange={(email) => onChange(recipients.with(index, { ...recipient, email }))}
          />
        </div>
      ))}
    </EditorSection>
  )
}

interface ESignSendDialogProps {
  /**
   * Its name and its provider give the default message, the title and the hints; its text is not
   * read here.
   */
  contract: ContractElement
  /** Never rejects. */
  onSend: (recipients: ESignRecipient[], options: ESignOptions) => Promise<void>
  /**
   * Called on cancel, on dismissal and after `onSend` has resolved. The parent then has to unmount
   * the dialog, as it has no open flag.
   */
  onClose: () => void
}

/** Who gets a contract through its e-signature provider. It is open while it is mounted. */
export function ESignSendDialog({ contract, onSend, onClose }: ESignSendDialogProps) {
  const t = useTranslation()
  const provider = providerNameOf(contract.integration.provider)
  // An empty name falls back to the translated word for a contract, so the title line and the
  // message never show a gap.
  const name = contract.name || t('Contract')
  const [recipients, setRecipients] = useState([NOBODY])
  // The default text is taken at mount. A contract renamed while the dialog is open does not
  // overwrite what the user may have edited.
  const [message, setMessage] = useState(t('Please review and sign: {name}', { name }))
  // Kept as text so that the field can be empty for a moment while the user types a new number.
  const [days, setDays] = useState(String(DEFAULT_EXPIRY_DAYS))
  const [reminderEnabled, setReminderEnabled] = useState(true)
  const form = useForm()
  // Whole days for sending, derived anew on each render: "2.9" gives 2, while "" (not a number)
  // and "0" both give 7. Leaving the field writes this number back into it, so the user sees what
  // will be sent.
  const expiresIn = Number.parseInt(days, 10) || DEFAULT_EXPIRY_DAYS
  // With one filled row and one that has just a name, the filled one is sent and the other is
  // dropped without a message.
  const complete = recipients.filter((recipient) => recipient.name && recipient.email)
  const send = async () => {
    // Returning here leaves the dialog open with the draft intact, so the user can fill in the
    // missing fields and submit again.
    if (complete.length === 0)
      return form.report({ message: text('Please add at least one recipient with name and email') })
    // `onSend` resolves without a result, so the dialog closes after a failed sending as well.
    // Whoever implements it has to tell the user about failures, as `sendToESignProvider` in
    // `ContractDesk` does with toasts.
    await onSend(complete, { message, expiresIn, reminderEnabled, reminderFrequency: 'daily' })
    onClose()
  }
  // Used both as the heading and as the label of the submit button while nothing is being sent.
  const title = t('Send to {provider}', { provider })
  return (
    <ContractDialog
      title={title}
      description={`${t('Contract')}: ${name}`}
      isLocked={form.isBusy}
      onDismiss={onClose}
      onSubmit={() => void form.run(send)}
      footer={
        <>
          {form.error && <ErrorText className="w-full">{form.error}</ErrorText>}
          <Button type="button" variant="outline" disabled={form.isBusy} onClick={onClose}>
            {t('Cancel')}
          </Button>
          <Button disabled={form.isBusy}>{form.isBusy ? t('Sending...') : title}</Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        {!isBuildFeatureEnabled('CONTRACT_ESIGN') && (
          <Alert severity="warning" role="note">
            {t('{provider} backend e-signature provider is not connected yet.', { provider })}
          </Alert>
        )}
        <Recipients recipients={recipients} onChange={setRecipients} />
        <TextAreaField
          label={t('Message to Recipients')}
          placeholder={t('Add a personal message...')}
          value={message}
          onChange={setMessage}
        />
        <Field label={t('Document expires in')} help={t('Set expiration for signing')}>
          {(field) => (
            <div className="flex items-center gap-2">
              <Input
                {...field}
                type="number"
                min={1}
                step="any"
                className="w-24"
                value={days}
                onChange={({ target }) => setDays(target.value)}
                onBlur={() => setDays(String(expiresIn))}
              />
              {expiresIn === 1 ? t('day') : t('days')}
            </div>
          )}
        </Field>
        <SettingToggleRow
          label={t('Send automatic reminders')}
          description={t('Remind recipients to sign')}
          checked={reminderEnabled}
          onCheckedChange={setReminderEnabled}
        />
        <p className="rounded-xl bg-muted px-3.5 py-2.5 text-xs text-muted-foreground">
          <strong className="block font-semibold text-foreground">{t('Before sending')}</strong>
          {t(
            'Make sure all recipient emails are correct. They will receive an email from {provider} with instructions to sign.',
            { provider },
          )}
        </p>
      </div>
    </ContractDialog>
  )
}
