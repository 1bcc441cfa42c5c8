/*
 * Collects a legal name and either a drawn or a typed signature, and submits them for one signing
 * link. The form owns the whole state, including the drawing pad, while the two signature parts
 * only display it and pass changes back. Submitting runs the checks first and sends nothing if one
 * fails. After a successful request `onSigned` tells the page to move on.
 */
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Spinner } from '@/components/ui/Spinner'
import { TextField } from '@/components/ui/TextField'
import type { DrawnOrTyped } from '@/elements/records/contract'
import { useTranslation } from '@/lib/language/translate'
import { toast } from '@/lib/toasts/toast'
import { canReadDrawings, DRAWING_IS_HIDDEN } from '../../core/signature/canReadDrawings'
import { getSignatureFontFamily } from '../../core/signature/signatureFonts'
import { wholeName } from '../../core/signature/wholeName'
import { SignaturePad } from '../../stage-element/parts/SignaturePad'
import { type Pad, useSignaturePad } from '../../stage-element/parts/useSignaturePad'
import { type PublicSignContract, submitSignature } from './publicSignContract'

/**
 * The look of the chosen mode hangs on `aria-pressed`, so what is seen and what assistive
 * technology reads can't drift apart.
 */
const MODE_BUTTON = 'flex-1 aria-pressed:border-highlight/70 aria-pressed:bg-primary/20'

/**
 * The pad comes from the form, which needs it at submission to test for strokes and to read the
 * image. Clear has `type="button"` so that it doesn't submit the form around it.
 */
function DrawnSignature({ pad }: { pad: Pad }) {
  const t = useTranslation()
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between text-sm font-medium">
        {t('Draw signature')}
        <Button type="button" variant="ghost" size="sm" onClick={pad.clear}>
          {t('Clear')}
        </Button>
      </div>
      <SignaturePad pad={pad} />
      <p className="text-xs text-muted-foreground">
        {t('Your signature will be attached to this contract and stored with the signing record.')}
      </p>
    </div>
  )
}

/**
 * Holds no text of its own. The script font affects only how the input looks: what gets submitted
 * is the plain trimmed text, not a picture of it.
 */
function TypedSignature({ value, onChange }: { value: string; onChange: (value: string) => void }) {
  const t = useTranslation()
  return (
    <Field
      label={t('Type your signature')}
      help={t('Your typed signature will be attached to this contract and stored with the signing record.')}
    >
      {(field) => (
        <Input
          {...field}
          maxLength={200}
          placeholder={t('Type your full legal name')}
          className="h-20 text-3xl md:text-3xl"
          style={{ fontFamily: getSignatureFontFamily('script') }}
          value={value}
          onChange={({ target }) => onChange(target.value)}
        />
      )}
    </Field>
  )
}

interface RecipientSignatureFormProps {
  token: string
  contract: PublicSignContract
  onSigned: () => void
}

/** The legal name and the signature. After a failure all that was entered stays. */
export function RecipientSignatureForm({ token, contract, onSigned }: RecipientSignatureFormProps) {
  const t = useTranslation()
  const pad = useSignaturePad({ color: '#111827', widthPx: 2.4, fitsBox: true })
  // Starts with the name that the host entered, which the signer may correct.
  const [name, setName] = useState(contract.signerName)
  const [method, setMethod] = useState<DrawnOrTyped>('drawn')
  const [typed, setTyped] = useState('')
  const isTyped = method === 'typed'
  // Sends the digest that came with the loaded contract, which ties the signature to the document
  // on this page. `signatureData` is text for a typed signature and a data URL for a drawn one, so
  // `signatureType` must go with it for the two to be told apart.
  const submitting = useAction(
    () =>
      submitSignature(token, {
        signerName: name.trim(),
        signatureData: isTyped ? typed.trim() : pad.toDataURL(),
        signatureType: method,
        documentDigest: contract.documentDigest,
      }),
    { done: t('Signature complete.'), failed: t('Could not save your signature.'), onDone: onSigned },
  )
  // Stops at the first problem, so one press gives one message. A name of blanks counts as
  // missing, since it is trimmed here as it is for sending. The pad is checked for strokes before
  // the browser is checked for being able to read them, and both checks are skipped for a typed
  // signature.
  const submit = () => {
    if (!name.trim()) toast.error(t('Add your name before signing.'))
    else if (isTyped && !typed.trim()) toast.error(t('Type your signature first.'))
    else if (!isTyped && pad.isEmpty()) toast.error(t('Draw your signature first.'))
    else if (!isTyped && !canReadDrawings()) toast.error(t(DRAWING_IS_HIDDEN))
    else void submitting.run()
  }
  // Typing begins with an empty field, so text from an earlier turn in this mode is not carried
  // along.
  const startTyping = () => {
    setMethod('typed')
    setTyped('')
  }
  return (
    <form
      noValidate
      className="flex flex-col gap-4 rounded-2xl border bg-card p-5"
      onSubmit={(event) => {
        // Without this the browser would submit the form itself and load the page anew, losing
        // what was entered. `noValidate` also turns off its own check of the required name, which
        // leaves the messages to `submit`.
        event.preventDefault()
        submit()
      }}
    >
      <h2 className="text-lg font-semibold">{t('Recipient signature')}</h2>
      <TextField
        label={t('Legal name')}
        help={wholeName(name)}
        required
        autoComplete="name"
        placeholder={t('Type your full name')}
        value={name}
        onChange={setName}
      />
      <div className="flex gap-2">
        <Button
          type="button"
          variant="outline"
          aria-pressed={isTyped}
          className={MODE_BUTTON}
          onClick={startTyping}
        >
          {t('Type Name')}
        </Button>
        <Button
          type="button"
          variant="outline"
          aria-pressed={!isTyped}
          className={MODE_BUTTON}
          onClick={() => setMethod('drawn')}
        >
          {t('Draw Signature')}
        </Button>
      </div>
      {isTyped ? <TypedSignature value={typed} onChange={setTyped} /> : <DrawnSignature pad={pad} />}
      <p className="border-t pt-4 text-xs text-muted-foreground">
        {t('By submitting, you confirm that you reviewed the document and agree to sign electronically.')}
      </p>
      <Button size="lg" disabled={submitting.isBusy || !contract.fileUrl} aria-busy={submitting.isBusy}>
        {submitting.isBusy && <Spinner />}
        {submitting.isBusy ? t('Submitting') : t('Complete signature')}
      </Button>
    </form>
  )
}
