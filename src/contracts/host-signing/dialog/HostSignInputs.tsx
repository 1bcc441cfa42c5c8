/*
 * Renders the host's form from the fields of the copy and writes each change straight into the
 * state of HostSigning, which the document preview reads as well. The inputs keep no copy of their
 * own here. Which marks are asked for follows from the kinds among the host's fields, while
 * details, time zone and consent are always shown.
 */
import type { ContractHostSignView } from '@protocol/contracts/records'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { useLive } from '@/lib/live/useLive'
import { ContractConsentText } from '../../core/signature/ContractConsentText'
import { SignatureInput, type SignatureKind } from '../../core/signature/SignatureInput'
import { CheckRow, FormSection, OwnField, SignerDetails } from '../../signing/dialog/SigningFields'
import { kindsOf } from '../../signing/dialog/signingForm'
import type { HostSigning } from '../HostSigning'
import { hostFieldsOf } from '../prefill'

/**
 * Keyed by the kind of mark, and translated only when Mark renders.
 */
const WORDS = {
  signature: { title: text('Signature'), keep: text('Save as my default signature') },
  initials: { title: text('Initials'), keep: text('Save as my default initials') },
}

interface HostSignInputsProps {
  signing: HostSigning
  view: ContractHostSignView
  disabled: boolean
}

/**
 * A change replaces the whole marks object, so the other kind has to be spread in. It is read from
 * the state at that moment and not from the last render, so that a mark entered in between is not
 * lost.
 */
function Mark({ signing, view, disabled, kind }: HostSignInputsProps & { kind: SignatureKind }) {
  const t = useTranslation()
  const { form, kindsToKeep } = useLive(signing.state)
  // Only notes the wish. The defaults are saved by sign() after the signatures, and just for kinds
  // that the copy has a field for.
  const keep = (isKept: boolean) =>
    signing.state.patch({
      kindsToKeep: isKept ? [...kindsToKeep, kind] : kindsToKeep.filter((one) => one !== kind),
    })
  return (
    <FormSection title={t(WORDS[kind].title)}>
      <SignatureInput
        kind={kind}
        method={view.signatureMethod}
        value={form.marks[kind]}
        disabled={disabled}
        onChange={(mark) => signing.change({ marks: { ...signing.state.get().form.marks, [kind]: mark } })}
      />
      <CheckRow checked={kindsToKeep.includes(kind)} onChange={(event) => keep(event.target.checked)}>
        {t(WORDS[kind].keep)}
      </CheckRow>
    </FormSection>
  )
}

/** All that the host enters: who they are, their marks, their fields and their consent. */
export function HostSignInputs(props: HostSignInputsProps) {
  const { signing, view } = props
  const t = useTranslation()
  const { form } = useLive(signing.state)
  // Signature and initials fields are grouped into one input for each kind, so two signature
  // fields share one mark. Text, email and checkbox fields get an input each. A date field gets
  // none, as its day comes from the time zone.
  const fields = hostFieldsOf(view)
  return (
    <fieldset disabled={props.disabled} className="grid min-w-0 gap-5">
      <SignerDetails form={form} onChange={signing.change} />
      <TextField
        required
        label={t('Time zone')}
        help={t('Date fields get the day on which you sign in this zone.')}
        maxLength={100}
        value={form.timeZone}
        onChange={(timeZone) => signing.change({ timeZone })}
      />
      {kindsOf(fields).map((kind) => (
        <Mark {...props} key={kind} kind={kind} />
      ))}
      {fields
        .filter(({ type }) => type === 'text' || type === 'email' || type === 'checkbox')
        .map((field) => (
          <OwnField key={field.id} field={field} form={form} onChange={signing.change} />
        ))}
      <div className="rounded-xl border bg-muted px-4 py-3">
        <CheckRow
          required
          checked={form.consent}
          onChange={(event) => signing.change({ consent: event.target.checked })}
        >
          <ContractConsentText text={view.consentText} />
        </CheckRow>
      </div>
    </fieldset>
  )
}
