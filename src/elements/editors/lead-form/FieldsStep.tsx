/*
 * Edits the questions of a lead form and its consent settings. The form itself lives in the
 * caller's draft: an edit builds a new field list or a partial consent group and passes it to
 * patchGroup. Local state covers just which card is open and the options text while it is being
 * typed. Changes to the list go through setFields, which applies inListOrder before handing them
 * on.
 */
import { Plus } from 'lucide-react'
import { useState } from 'react'
import { Button } from '@/components/ui/Button'
import { TextField } from '@/components/ui/TextField'
import { text, useTranslation } from '@/lib/language/translate'
import { type FieldEdit, updateLeadCaptureField } from '../../records/lead-form/leadCapture'
import {
  createLeadCaptureField,
  inListOrder,
  type LeadCaptureField,
} from '../../records/lead-form/leadCaptureTemplates'
import { SelectField, SettingToggleRow } from '../shared/controls'
import { EntryCard } from '../shared/EntryCard'
import { translateLabels } from '../shared/translateLabels'
import { AddressField, addressFaults, type LeadStepProps } from './leadFormSteps'

/**
 * Kept by disabling the add button, so another way of calling addField would need its own check.
 * The lower bound is one field, kept by canRemove on the cards.
 */
const MAX_FIELDS = 20

/**
 * The value decides which settings a field shows: 'select' gets the list of options, 'checkbox'
 * gets neither options nor a placeholder, and the other four get a placeholder.
 */
const FIELD_TYPES = [
  { value: 'text', label: text('Text') },
  { value: 'email', label: text('Email') },
  { value: 'phone', label: text('Phone') },
  { value: 'textarea', label: text('Long text') },
  { value: 'select', label: text('Dropdown') },
  { value: 'checkbox', label: text('Checkbox') },
]

/**
 * Mounted only while its card is open, so the options text held here is lost when the card closes.
 * The edits themselves are not, since they are passed on with each change. FieldEdit is spread as
 * arguments, the member's name first and its new value second.
 */
function FieldSettings({ field, onEdit }: { field: LeadCaptureField; onEdit: (...edit: FieldEdit) => void }) {
  const t = useTranslation()
  // The text as typed. Parsing drops a trailing comma, but the person is about to type after it.
  const [typedOptions, setTypedOptions] = useState<string | null>(null)
  return (
    <>
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField
          label={t('Label')}
          maxLength={120}
          value={field.label}
          onChange={(label) => onEdit('label', label)}
        />
        <SelectField
          label={t('Type')}
          options={translateLabels(t, FIELD_TYPES)}
          value={field.type}
          onChange={(type) => onEdit('type', type)}
        />
      </div>
      {field.type === 'select' && (
        <TextField
          label={t('Options, separated by commas')}
          value={typedOptions ?? field.options.join(', ')}
          onBlur={() => setTypedOptions(null)}
          onChange={(typed) => {
            // Both calls are needed. For "Red, Blue," the draft gets the parsed list while the
            // input goes on showing the typed comma. Read straight from field.options, the input
            // would jump back to "Red, Blue" and the comma could never be entered. Leaving the
            // input clears the typed text, and the parsed list is shown again.
            setTypedOptions(typed)
            onEdit('options', typed)
          }}
        />
      )}
      {field.type !== 'select' && field.type !== 'checkbox' && (
        <TextField
          label={t('Placeholder')}
          maxLength={120}
          value={field.placeholder}
          onChange={(hint) => onEdit('placeholder', hint)}
        />
      )}
      <SettingToggleRow
        label={t('Required')}
        checked={field.required}
        onCheckedChange={(isOn) => onEdit('required', isOn)}
      />
    </>
  )
}

/**
 * Switching consent off hides the other settings without clearing them, as the patch holds only
 * the enabled member. The handlers rely on patchGroup merging such a partial group into the
 * existing one. The fault shown for the privacy address is worked out from the draft on each
 * render.
 */
function ConsentSettings({ draft, patchGroup }: LeadStepProps) {
  const t = useTranslation()
  const { consent } = draft
  return (
    <>
      <SettingToggleRow
        label={t('Ask for consent')}
        checked={consent.enabled}
        onCheckedChange={(enabled) => patchGroup('consent', { enabled })}
      />
      {consent.enabled && (
        <>
          <TextField
            label={t('Consent text')}
            maxLength={500}
            value={consent.text}
            onChange={(typed) => patchGroup('consent', { text: typed })}
          />
          <AddressField
            label={t('Privacy Policy')}
            fault={addressFaults(draft).privacy}
            value={consent.privacyPolicyUrl}
            onChange={(privacyPolicyUrl) => patchGroup('consent', { privacyPolicyUrl })}
          />
          <SettingToggleRow
            label={t('Consent is required')}
            checked={consent.required}
            onCheckedChange={(required) => patchGroup('consent', { required })}
          />
        </>
      )}
    </>
  )
}

/** The questions of a form, one open at a time, and its consent box. */
export function FieldsStep(editor: LeadStepProps) {
  const t = useTranslation()
  const { fields } = editor.draft.formConfig
  // Holds an id rather than a position, so the same question stays open when the order changes. A
  // single value also means that opening one card closes the one before.
  const [openId, setOpenId] = useState<string | null>(null)
  // The shared path for added, edited and rearranged fields. The cards receive it as onChange, so
  // their changes to the list pass through inListOrder too.
  const setFields = (changed: LeadCaptureField[]) =>
    editor.patchGroup('formConfig', { fields: inListOrder(changed) })
  function addField() {
    const field = createLeadCaptureField()
    // The old length is the position of the new field in the extended list: with three fields, the
    // new one sits at index 3. The label is set through updateLeadCaptureField, so a new field is
    // handled like one whose label was typed by hand. The next line opens the card by the id
    // created above, so the update must leave that id alone.
    setFields(updateLeadCaptureField([...fields, field], fields.length, 'label', t('New field')))
    setOpenId(field.id)
  }
  return (
    <>
      <div className="flex flex-col gap-2">
        {fields.map((field, index) => (
          <EntryCard
            key={field.id}
            entries={fields}
            index={index}
            title={field.label || field.name}
            canRemove={fields.length > 1}
            onToggle={() => setOpenId(openId === field.id ? null : field.id)}
            onChange={setFields}
          >
            {openId === field.id && (
              <FieldSettings
                field={field}
                onEdit={(...edit) => setFields(updateLeadCaptureField(fields, index, ...edit))}
              />
            )}
          </EntryCard>
        ))}
        <Button variant="outline" disabled={fields.length >= MAX_FIELDS} onClick={addField}>
          <Plus aria-hidden />
          {t('Add field')}
        </Button>
      </div>
      <ConsentSettings {...editor} />
    </>
  )
}
