/*
 * Edits the settings of one selected contract field. Each control turns its change into a partial
 * field, which a local helper sends to the owner together with the field's id; no copy of the
 * field is kept here. The recipient list also decides what else is shown, because a text field
 * gets the host profile link only when its role is a host. Position and size are stored as
 * fractions of the page but shown and typed as percentages.
 */
import { Copy, Trash2 } from 'lucide-react'
import { type ContractTemplateRole, HOST_DETAILS, type HostDetail } from '@protocol/contracts/records'
import { choiceOf } from '@protocol/fields'
import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/Field'
import { text, useTranslation } from '@/lib/language/translate'
import { NativeSelectField } from '../../controls/labeledFields'
import type { ContractField } from '../../core/document/contractDraft'
import { CheckRow } from '../../signing/dialog/SigningFields'
import { CommitInput } from '../CommitInput'
import { EditorPanel } from '../EditorPanel'

/**
 * Keyed by every HostDetail, so a detail without a label here does not compile. The labels are
 * translated where they are shown.
 */
const DETAIL_NAMES: Record<HostDetail, string> = {
  legalName: text('Legal name'),
  email: text('Email'),
  phone: text('Phone'),
  company: text('Company'),
  timeZone: text('Time zone'),
}

/**
 * The minimums are percentages as typed, not the stored fractions: 2.5 for the width stands for
 * 0.025. The const assertion keeps the keys literal, so `field[key]` is known to be a measure and
 * not just any property.
 */
const MEASURES = [
  { key: 'x', letter: 'X', min: 0 },
  { key: 'y', letter: 'Y', min: 0 },
  { key: 'width', letter: '↔', min: 2.5 },
  { key: 'height', letter: '↕', min: 1.5 },
] as const

interface FieldPartProps {
  field: ContractField
  /**
   * Already bound to the field's id, so the parts pass only the properties that change.
   */
  edit: (patch: Partial<ContractField>) => void
}

/**
 * Settings that only text fields have. An empty string stands for "no link" in the select, and a
 * field without a hostDetail is shown that way. The chosen value is a plain string, so choiceOf
 * checks it against HOST_DETAILS, with the empty string as the fallback.
 */
function TextDetails({ field, edit, isHosts }: FieldPartProps & { isHosts: boolean }) {
  const t = useTranslation()
  return (
    <>
      <Field label={t('Placeholder')}>
        {(attributes) => (
          <CommitInput
            {...attributes}
            maxLength={200}
            value={field.placeholder}
            onCommit={(placeholder) => edit({ placeholder })}
          />
        )}
      </Field>
      {isHosts && (
        <NativeSelectField
          label={t('Fill from Host profile')}
          help={t('Linked details are resolved when sending, and stay editable for that copy.')}
          value={field.hostDetail ?? ''}
          onChange={(detail) => edit({ hostDetail: choiceOf(detail, HOST_DETAILS, '') })}
        >
          <option value="">{t('No link')}</option>
          {HOST_DETAILS.map((detail) => (
            <option key={detail} value={detail}>
              {t(DETAIL_NAMES[detail])}
            </option>
          ))}
        </NativeSelectField>
      )}
    </>
  )
}

/**
 * Converts between stored fractions and percentages with at most two decimals. A stored 0.12346
 * becomes 1234.6, rounds to 1235 and is shown as 12.35; committing 12.35 stores 0.1235. The
 * rounding affects only what is shown until a value is committed. Each input patches its own
 * measure and leaves the other three alone.
 */
function Geometry({ field, edit }: FieldPartProps) {
  const t = useTranslation()
  return (
    <fieldset className="grid min-w-0 grid-cols-2 gap-2">
      <legend className="mb-2 font-medium">{t('Position and size (% of page)')}</legend>
      {MEASURES.map(({ key, letter, min }) => (
        <div key={key} className="relative">
          <span
            aria-hidden
            className="pointer-events-none absolute inset-y-0 left-3 flex items-center text-xs text-muted-foreground [font-variant-emoji:text]"
          >
            {letter}
          </span>
          <CommitInput
            type="number"
            inputMode="decimal"
            aria-label={t('Field {key} percent', { key })}
            className="pr-1 pl-8 tabular-nums"
            min={min}
            max={100}
            step={0.5}
            value={Math.round(field[key] * 10_000) / 100}
            onCommit={(percent) => edit({ [key]: Number(percent) / 100 })}
          />
        </div>
      ))}
    </fieldset>
  )
}

interface ContractFieldInspectorProps {
  field: ContractField
  recipients: readonly ContractTemplateRole[]
  onEdit: (fieldId: string, patch: Partial<ContractField>) => void
  onDuplicate: () => void
  onDelete: () => void
  disabled: boolean
  /** Hides the placeholder and the link to the host's profile. */
  metadataLocked?: boolean
}

/** The settings of the selected field. */
export function ContractFieldInspector(props: ContractFieldInspectorProps) {
  const { field, recipients } = props
  const t = useTranslation()
  // Adds the id here, so neither the controls below nor the parts need to know which field is
  // selected.
  const edit = (patch: Partial<ContractField>) => props.onEdit(field.id, patch)
  // Undefined when the field's roleId matches no recipient. The select then falls back to the
  // disabled "Choose recipient" entry, and the field is not treated as the host's, so the profile
  // link stays hidden.
  const role = recipients.find(({ roleId }) => roleId === field.roleId)
  return (
    <EditorPanel
      aria-label={t('Selected field settings')}
      title={t('Field settings')}
      disabled={props.disabled}
    >
      <Field label={t('Label')}>
        {(attributes) => (
          <CommitInput
            {...attributes}
            maxLength={200}
            value={field.label}
            onCommit={(label) => edit({ label })}
          />
        )}
      </Field>
      <NativeSelectField
        label={t('Recipient')}
        value={role?.roleId ?? ''}
        onChange={(roleId) => edit({ roleId })}
      >
        <option value="" disabled>
          {t('Choose recipient')}
        </option>
        {recipients.map(({ roleId, name }) => (
          <option key={roleId} value={roleId}>
            {name}
          </option>
        ))}
      </NativeSelectField>
      <CheckRow checked={field.required} onChange={(event) => edit({ required: event.target.checked })}>
        {t('Required')}
      </CheckRow>
      {field.type === 'text' && !props.metadataLocked && (
        <TextDetails field={field} edit={edit} isHosts={role?.kind === 'host'} />
      )}
      <Geometry field={field} edit={edit} />
      <div className="flex flex-wrap gap-2 *:grow">
        <Button type="button" variant="outline" size="sm" onClick={props.onDuplicate}>
          <Copy aria-hidden />
          {t('Duplicate')}
        </Button>
        <Button
          type="button"
          variant="outline"
          size="sm"
          className="text-destructive"
          onClick={props.onDelete}
        >
          <Trash2 aria-hidden />
          {t('Delete field')}
        </Button>
      </div>
    </EditorPanel>
  )
}
