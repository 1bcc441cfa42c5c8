/*
 * Edits how a contract is to be signed, or lists who signed it. The draft's `signatures` value has
 * two forms, and its form decides which view appears: an array holds signatures already collected
 * and is shown read-only, while an object holds settings that can be changed. Edits to the fields
 * travel upwards as a new list, are merged into the settings, and reach the draft through one
 * patch. A warning appears when the settings go beyond what signing on stage covers.
 */
import { CircleCheck, Plus, Trash2 } from 'lucide-react'
import { Alert } from '@/components/ui/Alert'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Input } from '@/components/ui/Input'
import { text, useTranslation } from '@/lib/language/translate'
import type {
  ContractSignature,
  ContractSignatureField,
  ContractSignatureSettings,
} from '../../records/contract'
import { EditorSection, OptionCardGroup, SettingToggleRow } from '../shared/controls'
import { translateLabels } from '../shared/translateLabels'
import type { StepProps } from './contractSteps'

/**
 * The values are stored in the settings as `type`; just the labels and descriptions are
 * translated.
 */
const METHODS = [
  { value: 'both', label: text('Draw or type'), description: text('The signer chooses') },
  { value: 'drawn', label: text('Drawn'), description: text('With mouse or finger') },
  { value: 'typed', label: text('Typed'), description: text('The name as signature') },
] as const

/**
 * The keys are the stored roles, and their order here is the order of choices in the role menu.
 */
const ROLES = { host: text('Host'), guest: text('Guest'), witness: text('Witness') }

/**
 * The id is the current time, or one more than the highest numeric id if that is greater. If a
 * field already has id 1700000000000 and the clock reads the same, the new one gets 1700000000001.
 * An id that is not a number counts as 0 and cannot spoil the maximum.
 */
function withAnotherField(fields: ContractSignatureField[]): ContractSignatureField[] {
  // Two presses in one millisecond must not share an id.
  const id = String(Math.max(Date.now(), ...fields.map((field) => (Number(field.id) || 0) + 1)))
  // The label takes its number from the length of the list, so three fields give "Signature 4".
  return [...fields, { id, label: `Signature ${fields.length + 1}`, role: 'guest', required: true }]
}

/**
 * The set drops repeated roles, so fewer roles than fields means that two fields share one. Host,
 * guest, guest gives 2 roles for 3 fields and returns true; host and guest gives 2 for 2 and
 * returns false. A witness or required initials are enough on their own.
 */
function asksForMoreThanTheStageTakes({ fields, require_initials }: ContractSignatureSettings): boolean {
  const roles = new Set(fields.map(({ role }) => role))
  return require_initials || roles.has('witness') || roles.size < fields.length
}

/**
 * Holds no state of its own: each edit hands a changed copy of the list to the parent, and the
 * list it was given stays untouched. The delete button disappears when one field is left, so the
 * list cannot be emptied here. Rows are keyed by field id, which keeps the focus in an input while
 * its label changes.
 */
function SignatureFields({
  fields,
  onChange,
}: {
  fields: ContractSignatureField[]
  onChange: (fields: ContractSignatureField[]) => void
}) {
  const t = useTranslation()
  return (
    <EditorSection
      title={t('Signature fields')}
      action={
        <Button type="button" variant="outline" size="sm" onClick={() => onChange(withAnotherField(fields))}>
          <Plus aria-hidden />
          {t('Add')}
        </Button>
      }
    >
      {fields.map((field, index) => (
        <div key={field.id} className="-mt-2 flex gap-2">
          <Input
            aria-label={t('Signature label')}
            placeholder={t('Signature label')}
            value={field.label}
            onChange={({ target }) => onChange(fields.with(index, { ...field, label: target.value }))}
          />
          <ChoiceSelect
            aria-label={t('Role')}
            className="w-32 shrink-0"
            value={field.role}
            choices={(Object.keys(ROLES) as (typeof field.role)[]).map((role) => [role, t(ROLES[role])])}
            onChange={(role) => onChange(fields.with(index, { ...field, role }))}
          />
          {fields.length > 1 && (
            <Button
              type="button"
              variant="ghost"
              size="icon"
              aria-label={`${t('Delete')} ${field.label}`}
              onClick={() => onChange(fields.toSpliced(index, 1))}
            >
              <Trash2 aria-hidden />
            </Button>
          )}
        </div>
      ))}
    </EditorSection>
  )
}

/**
 * A party other than the host is labelled as a guest. The party is also the row's key, so the list
 * relies on one signature for each party.
 */
function CollectedSignatures({ signatures }: { signatures: ContractSignature[] }) {
  const t = useTranslation()
  return (
    <EditorSection
      title={t('Signatures')}
      description={t('This contract has been signed. Its signatures stay as they are.')}
    >
      <ul className="divide-y rounded-xl border">
        {signatures.map(({ party, user_name }) => (
          <li key={party} className="flex items-center gap-3 px-3.5 py-3 text-sm">
            <CircleCheck aria-hidden className="size-4 shrink-0 text-success" />
            <span className="flex-1 truncate font-medium">{user_name}</span>
            <span className="text-muted-foreground">{t(party === 'host' ? ROLES.host : ROLES.guest)}</span>
          </li>
        ))}
      </ul>
    </EditorSection>
  )
}

/** The settings for signing; once somebody has signed, who that was. */
export function SignaturesStep({ editor: { draft, patch } }: StepProps) {
  const t = useTranslation()
  const { signatures } = draft
  // This must come before the settings are read: an array has no `enabled` or `fields`, and from
  // here on `signatures` is known to be the settings object.
  if (Array.isArray(signatures)) return <CollectedSignatures signatures={signatures} />
  // The whole settings object is rebuilt around the change. Switching signatures off therefore
  // keeps the fields and the method, and they are back when it is switched on again.
  const change = (changes: Partial<ContractSignatureSettings>) =>
    patch({ signatures: { ...signatures, ...changes } })
  return (
    <>
      <SettingToggleRow
        label={t('Require signatures')}
        description={t('Participants must sign the contract')}
        checked={signatures.enabled}
        onCheckedChange={(enabled) => change({ enabled })}
      />
      {signatures.enabled && (
        <>
          <OptionCardGroup
            label={t('Signature method')}
            columns={3}
            value={signatures.type}
            options={translateLabels(t, METHODS)}
            onChange={(type) => change({ type })}
          />
          <SignatureFields fields={signatures.fields} onChange={(fields) => change({ fields })} />
          <SettingToggleRow
            label={t('Require date')}
            description={t('Each signature shows its date')}
            checked={signatures.require_date}
            onCheckedChange={(require_date) => change({ require_date })}
          />
          <SettingToggleRow
            label={t('Require initials')}
            description={t('Each page needs initials')}
            checked={signatures.require_initials}
            onCheckedChange={(require_initials) => change({ require_initials })}
          />
          {asksForMoreThanTheStageTakes(signatures) && (
            <Alert severity="warning" role="note">
              {t(
                'On stage, the host and one guest each sign once. For more signers or for initials, prepare the contract under Contracts.',
              )}
            </Alert>
          )}
        </>
      )}
    </>
  )
}
