/*
 * Edits what buyers are asked and how the checkout is branded. The form step lists the fields as
 * cards and keeps only the id of the open one as its own state; everything else lives in the
 * editor's draft. Changes to a field replace the `formFields` list, while branding values are
 * written one key at a time into the `branding` group. Typed choices are stored raw here and
 * tidied later by `buildCheckoutPayload`.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { TextAreaField } from '@/components/ui/TextAreaField'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import type { CheckoutBranding, CheckoutFormField } from '../../records/selling/checkout'
import { ColorInputField, SelectField, SettingToggleRow } from '../shared/controls'
import { EntryCard } from '../shared/EntryCard'
import { PictureField } from '../shared/files/PictureField'
import { translateLabels } from '../shared/translateLabels'
import { patchEntry, type StepProps } from './checkoutDraft'

/**
 * The labels are wrapped in `text` because a hook such as `useTranslation` can't run at module
 * level; `translateLabels` translates them during render.
 */
const FIELD_TYPES = [
  { value: 'text', label: text('Text') },
  { value: 'email', label: text('Email') },
  { value: 'tel', label: text('Phone') },
  { value: 'textarea', label: text('Long text') },
  { value: 'select', label: text('List of choices') },
  { value: 'checkbox', label: text('Checkbox') },
]

/** Orders and receipts are addressed by these two. */
const isBuiltIn = ({ name }: CheckoutFormField) => name === 'email' || name === 'name'

/**
 * Settings of the open field. The choices are split at line breaks without trimming, so that a new
 * line can be typed at all: "S" plus Enter gives ['S', ''], which joins back to the same text.
 * Dropping the empty entry here would remove the line break at once. A built-in field keeps its
 * type, but its label can be changed.
 */
function FieldSettings({
  field,
  set,
}: {
  field: CheckoutFormField
  set: (fields: Partial<CheckoutFormField>) => void
}) {
  const t = useTranslation()
  // The defaults give the text inputs a string to show when a field has no placeholder or choices.
  // A checkbox uses `placeholder` for the text beside its box.
  const { label, type, required, placeholder = '', options = [] } = field
  return (
    <>
      <div className="grid grid-cols-2 gap-4">
        <TextField label={t('Label')} value={label} onChange={(typed) => set({ label: typed })} />
        <SelectField
          label={t('Type')}
          disabled={isBuiltIn(field)}
          options={translateLabels(t, FIELD_TYPES)}
          value={type}
          onChange={(chosen) => set({ type: chosen })}
        />
      </div>
      {type === 'select' ? (
        <TextAreaField
          label={t('Choices, one per line')}
          value={options.join('\n')}
          onChange={(typed) => set({ options: typed.split('\n') })}
        />
      ) : (
        <TextField
          label={type === 'checkbox' ? t('Text beside the box') : t('Placeholder')}
          value={placeholder}
          onChange={(typed) => set({ placeholder: typed })}
        />
      )}
      <SettingToggleRow
        label={t('Required')}
        checked={required}
        onCheckedChange={(isOn) => set({ required: isOn })}
      />
    </>
  )
}

/** What buyers are asked. */
export function FormStep({ editor: { draft, patch } }: StepProps) {
  const t = useTranslation()
  const { formFields: fields } = draft
  // Holds an id and not a position, so the same field stays open when the list is reordered. Null
  // means that all cards are closed, and one id means that at most one is open.
  const [openId, setOpenId] = useState<string | null>(null)
  // The generated id also serves as `name`. It can never be 'email' or 'name', so `isBuiltIn`
  // leaves an added field removable. The label starts empty, and `findCheckoutFault` refuses the
  // form until it has one.
  function add() {
    const id = `field${Date.now()}`
    patch({
      formFields: [
        ...fields,
        { id, name: id, label: '', type: 'text', required: false, displayOrder: fields.length },
      ],
    })
    // Opens the new card straight away, which is why the id is made before the patch.
    setOpenId(id)
  }
  return (
    <div className="flex flex-col gap-3">
      {fields.map((field, index) => (
        <EntryCard
          key={field.id}
          entries={fields}
          index={index}
          title={`${t(field.label || 'New field')}${field.required ? ' *' : ''}`}
          canRemove={!isBuiltIn(field)}
          onToggle={() => setOpenId(field.id === openId ? null : field.id)}
          onChange={(formFields) => patch({ formFields })}
        >
          {field.id === openId && (
            <FieldSettings
              field={field}
              set={(changes) => patch({ formFields: patchEntry(fields, index, changes) })}
            />
          )}
        </EntryCard>
      ))}
      <Button variant="outline" className="self-start" onClick={add}>
        <Plus aria-hidden /> {t('Add field')}
      </Button>
    </div>
  )
}

/** Whose checkout it is. */
export function BrandingStep({ editor: { draft, patchGroup } }: StepProps) {
  const t = useTranslation()
  // Gives a field its value and a change handler for one branding key, ready to be spread into the
  // component. The computed `[name]` makes sure that the key written is the one that was read.
  const bind = (name: keyof CheckoutBranding) => ({
    value: draft.branding[name],
    onChange: (value: string) => patchGroup('branding', { [name]: value }),
  })
  return (
    <div className="grid gap-4 sm:grid-cols-2">
      <ColorInputField label={t('Primary color')} {...bind('primaryColor')} />
      <ColorInputField label={t('Background color')} {...bind('backgroundColor')} />
      <div className="col-span-full">
        <PictureField label={t('Logo')} {...bind('logo')} />
      </div>
      <TextField label={t('Company name')} {...bind('companyName')} />
      <TextField type="email" label={t('Support email')} {...bind('supportEmail')} />
      <TextField inputMode="url" label={t('Terms URL')} placeholder="https://..." {...bind('termsUrl')} />
      <TextField inputMode="url" label={t('Privacy URL')} placeholder="https://..." {...bind('privacyUrl')} />
    </div>
  )
}
