/*
 * Collects what a signer must enter, sends it through `onSign`, and closes through `onCancel` once
 * that succeeds. The component holds one `SigningForm`, gives it to the inputs and merges the
 * partial changes they hand back, while `findGap` judges the form anew at each render. A submit
 * either moves the focus towards what is missing or hands the form to `useSigningAttempts`, which
 * builds the request with `prepareDetails` and tracks the outcome in `phase`. That phase decides
 * the button's words, the failure notice and whether the inputs are frozen.
 */
import { useEffect, useRef, useState } from 'react'
import type { ContractViewField, SignatureMethod } from '@protocol/contracts/records'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { useUiLocale } from '@/lib/language/LocaleScope'
import { text, useTranslation } from '@/lib/language/translate'
import { formatLongDay } from '@/lib/time/formats'
import { serverNow } from '@/lib/time/serverNow'
import { getBrowserTimeZone } from '@/lib/time/timeZones'
import { isRetryableContractError } from '../../core/client/retry'
import { ContractDialog } from '../../core/dialog/ContractDialog'
import { ContractConsentText } from '../../core/signature/ContractConsentText'
import { SignatureInput } from '../../core/signature/SignatureInput'
import { localizedRecipientText } from '../messages'
import { NoticeLine } from '../page/NoticeLine'
import type { SigningDetails } from '../session/readSigningDetails'
import { CheckRow, FormSection, OwnField, SignerDetails } from './SigningFields'
import { findGap, kindsOf, prepareDetails, type SigningForm, startForm } from './signingForm'

const NOTES = {
  typed: text('Make it yours. Type your signature below.'),
  drawn: text('Make it yours. Draw your signature below.'),
  either: text('Make it yours. Type or draw your signature below.'),
}
/**
 * Keyed by what `findGap` returns, which names one gap at a time.
 */
const GAPS = {
  signature: text('Add your signature above before signing.'),
  initials: text('Add your initials above before signing.'),
  details: text('Complete your name, email and required fields before signing.'),
}
/**
 * The keys are also the type of `phase`, so a new phase needs its button text here.
 */
const BUTTON = {
  editing: text('Sign'),
  refused: text('Sign'),
  saving: text('Saving signature…'),
  unconfirmed: text('Retry saving signature'),
}

export interface SigningDialogProps {
  /** The signer's own. */
  fields: readonly ContractViewField[]
  /** Fills the form at first. */
  recipient?: { name?: string; email?: string | null; timeZone?: string }
  signatureMethod?: SignatureMethod
  consentText?: string
  contractName?: string
  emailLocked?: boolean
  /** What the signer had entered before, and who keeps it for the next time. */
  entered?: SigningForm | null
  onEnter?: (form: SigningForm) => void
  /**
   * Must reject when signing fails: the kind of error decides whether the form opens again.
   */
  onSign: (details: SigningDetails, options: { signal: AbortSignal }) => Promise<unknown>
  /**
   * Also called after a successful signature, so it has to close the dialog in both cases.
   */
  onCancel: () => void
}

/** One attempt at a time. After one whose outcome is unknown, the form is frozen and only the same request can be sent. */
function useSigningAttempts({ fields, onSign, onCancel }: SigningDialogProps, timeZone: string) {
  const [phase, setPhase] = useState<keyof typeof BUTTON>('editing')
  const lastDetails = useRef<SigningDetails>(null)
  const running = useRef<AbortController>(null)
  // Unmounting aborts the running request; its late result must not reach the parent through
  // `onCancel`.
  useEffect(() => () => running.current?.abort(), [])

  const send = async (form: SigningForm) => {
    // The submit button is never natively disabled, so a press while saving still gets here. The
    // ref is set at once, whereas `phase` changes with the next render, so a quick second press is
    // caught too.
    if (running.current) return
    running.current = new AbortController()
    const { signal } = running.current
    // Kept before sending, so that the next attempt is compared with this one even if it fails. An
    // unchanged form gets the same object back with its request key; after an edit, say to the
    // name, the key is a new one.
    lastDetails.current = prepareDetails(fields, form, timeZone, lastDetails.current)
    setPhase('saving')
    try {
      await onSign(lastDetails.current, { signal })
      // The phase stays at 'saving' here, which keeps the form locked until the parent has closed
      // the dialog.
      if (!signal.aborted) onCancel()
    } catch (error) {
      // A retryable error leaves open whether the signature was saved, so the form stays frozen.
      // Any other error lets the signer edit and send again.
      setPhase(isRetryableContractError(error) ? 'unconfirmed' : 'refused')
    }
    running.current = null
  }
  return { phase, send }
}

/** The step that turns a review into a signature. It is open while it is mounted; a new `key` starts it afresh. */
export function SigningDialog(props: SigningDialogProps) {
  const { fields, recipient, signatureMethod = 'either', onCancel } = props
  const t = useTranslation()
  const locale = useUiLocale()
  // Read once, so the date shown does not change while the dialog is open. It is for display and
  // is not part of what is sent.
  const [today] = useState(serverNow)
  // An empty time zone falls back to the browser's as well, hence `||` and not `??`.
  const timeZone = recipient?.timeZone || getBrowserTimeZone()
  const { phase, send } = useSigningAttempts(props, timeZone)
  // Kept as the very object the form starts with: the effect below compares by identity, so merely
  // opening the dialog reports nothing to `onEnter`.
  const [untouched] = useState(() => startForm({ ...props, signatureMethod }))
  const [form, setForm] = useState(untouched)
  const { onEnter } = props
  useEffect(() => {
    if (form !== untouched) onEnter?.(form)
  }, [form, untouched, onEnter])
  // Merges the top level only. A change to `entries` must bring the whole record, or the other
  // entries are lost.
  const change = (members: Partial<SigningForm>) => setForm((before) => ({ ...before, ...members }))
  const [wasTried, setWasTried] = useState(false)
  const inputs = useRef<HTMLFieldSetElement>(null)
  const submitButton = useRef<HTMLButtonElement>(null)

  const gap = findGap(fields, form)
  const isSaving = phase === 'saving'
  // Cancel and dismissal are blocked only while saving, so a signer can still leave an unconfirmed
  // attempt.
  const isFrozen = isSaving || phase === 'unconfirmed'
  const submit = () => {
    // While this is set, the notice follows the current gap: once a missing signature is added but
    // consent is still open, it moves on to the 'details' text without another press.
    setWasTried(gap !== null)
    // For 'details' this finds the first input of the fieldset; for a mark it looks inside the
    // block whose `data-kind` is that kind.
    const toFill = gap === 'details' ? 'input' : `[data-kind="${gap}"] [data-signature-entry]`
    if (gap) return inputs.current?.querySelector<HTMLElement>(toFill)?.focus()
    // The inputs are about to be disabled, and the focus would be lost with them.
    submitButton.current?.focus()
    return void send(form)
  }
  // A gap is named before the outcome of the last attempt, because nothing can be sent until it is
  // closed.
  const failure =
    (wasTried && gap && GAPS[gap]) ||
    (phase === 'unconfirmed' && localizedRecipientText('signing_unconfirmed', locale)) ||
    (phase === 'refused' && localizedRecipientText('signing_save_failed', locale))

  const footer = (
    <>
      {failure && <NoticeLine notice={{ message: failure, isAlert: true }} className="w-full" />}
      <Button type="button" variant="outline" size="lg" disabled={isSaving} onClick={onCancel}>
        {t('Cancel')}
      </Button>
      {/* Only dimmed while it is not ready: a press then says what is missing. */}
      <Button
        ref={submitButton}
        type="submit"
        size="lg"
        className="pointer-events-auto! min-w-32 max-sm:flex-1"
        aria-disabled={isSaving || gap !== null}
      >
        {isSaving && <Spinner />}
        {t(BUTTON[phase])}
      </Button>
    </>
  )
  // Inputs are grouped by kind where one answer serves several fields: a signer with three
  // signature fields and two dates sees one signature input and one read-only date, but a separate
  // input for each text, email or checkbox field.
  return (
    <ContractDialog
      title={t('Sign contract')}
      description={props.contractName}
      className="max-w-155"
      isLocked={isSaving}
      onDismiss={onCancel}
      onSubmit={submit}
      footer={footer}
    >
      <fieldset ref={inputs} disabled={isFrozen} className="grid min-w-0 gap-5">
        <p className="text-muted-foreground">{t(NOTES[signatureMethod])}</p>
        <SignerDetails form={form} onChange={change} emailLocked={props.emailLocked} />
        {kindsOf(fields).map((kind) => (
          <div key={kind} data-kind={kind} className="min-w-0">
            <FormSection title={kind === 'signature' ? t('Signature') : t('Initials')}>
              <SignatureInput
                kind={kind}
                method={signatureMethod}
                value={form.marks[kind]}
                onChange={(mark) =>
                  setForm((before) => ({ ...before, marks: { ...before.marks, [kind]: mark } }))
                }
                disabled={isFrozen}
                invalid={wasTried && gap === kind}
              />
            </FormSection>
          </div>
        ))}
        {fields
          .filter(({ type }) => type === 'text' || type === 'email' || type === 'checkbox')
          .map((field) => (
            <OwnField key={field.id} field={field} form={form} onChange={change} />
          ))}
        {fields.some(({ type }) => type === 'date') && (
          <Field label={t('Date')}>
            {(attributes) => (
              <Input
                {...attributes}
                readOnly
                className="bg-muted"
                value={formatLongDay(today, { timeZone })}
              />
            )}
          </Field>
        )}
        <div className="rounded-xl border bg-muted px-4 py-3">
          <CheckRow
            required
            checked={form.consent}
            onChange={(event) => change({ consent: event.target.checked })}
          >
            <ContractConsentText text={props.consentText} />
          </CheckRow>
        </div>
      </fieldset>
    </ContractDialog>
  )
}
