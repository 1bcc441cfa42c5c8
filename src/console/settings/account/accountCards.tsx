/*
 * Draws the organization and regional cards of the account form. Both are controlled by the draft
 * they are given: fields show `values`, and typing or choosing calls `edit`. Nothing is saved
 * here, as the surrounding form does the submitting. The regional card also gets the saved values,
 * because its texts and some of its choices depend on what is stored.
 */
import { Building2, Globe } from 'lucide-react'
import { useId, type ComponentProps } from 'react'
import type { Draft } from '@/components/forms/useDraft'
import { TimezonePicker } from '@/components/pickers/TimezonePicker'
import { Checkbox } from '@/components/ui/Checkbox'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { Select, SelectContent, SelectItem, SelectTrigger, SelectValue } from '@/components/ui/Select'
import { TextField } from '@/components/ui/TextField'
import { useTranslation } from '@/lib/language/translate'
import { INTERFACE_LOCALES_ENABLED } from '@/lib/settings/buildEnv'
import { SettingsCard } from '../SettingsCard'
import {
  ACCOUNT_FIELD_LIMITS,
  type AccountFormValues,
  helpForLanguage,
  isOfferedLocale,
  isValidPhone,
  limitTyping,
  SAVED_LOCALE_NAMES,
  SUPPORTED_INTERFACE_LOCALES,
} from './accountForm'

interface CardProps {
  /**
   * One draft is shared by both cards, so a single save covers the edits made in either.
   */
  draft: Draft<AccountFormValues>
  canEdit: boolean
}

export function OrganizationCard({
  draft: { values, changes, edit },
  canEdit,
  signInAddress,
  note,
}: CardProps & { signInAddress?: string; note?: string }) {
  const t = useTranslation()
  // Looks at the change, not the value, as the form does when it decides whether a save is
  // possible. A saved number that nobody touched shows no error. Typing "12345" does, having 5
  // digits where 7 are needed.
  const phoneError =
    !isValidPhone(changes.phone) &&
    t('Enter a valid phone number (7-15 digits; + ( ) - . and spaces allowed).')
  // Builds a text field for a name listed in `ACCOUNT_FIELD_LIMITS`, with a counter such as
  // "12/100" for those who can edit. Typed text passes through `limitTyping` before it enters the
  // draft, so "555-1234x" in the phone field is kept as "555-1234". `input` is spread before
  // `disabled`, `value` and `onChange`, so a caller cannot override these by accident.
  const limited = (
    name: keyof typeof ACCOUNT_FIELD_LIMITS,
    label: string,
    input: ComponentProps<typeof Input>,
  ) => (
    <TextField
      label={label}
      help={canEdit && `${values[name].length}/${ACCOUNT_FIELD_LIMITS[name]}`}
      error={name === 'phone' && phoneError}
      {...input}
      disabled={!canEdit}
      value={values[name]}
      onChange={(typed) => edit({ [name]: limitTyping(name, typed) })}
    />
  )
  // The contact email is written out separately because it has no entry in the limits and its help
  // names the sign-in address, which may differ from the contact address.
  return (
    <SettingsCard icon={Building2} title={t('Organization Details')} description={note}>
      <div className="grid items-start gap-5 sm:grid-cols-2">
        {limited('company_name', t('Company / Organization Name'), { placeholder: t('Enter company name') })}
        {limited('owner_name', t('Owner / Admin Name'), { placeholder: t('Enter name') })}
        <TextField
          label={t('Contact Email')}
          help={signInAddress && t('The owner signs in with {email}.', { email: signInAddress })}
          type="email"
          required
          disabled={!canEdit}
          placeholder="you@company.com"
          value={values.owner_email}
          onChange={(typed) => edit({ owner_email: typed })}
        />
        {limited('phone', t('Phone (Optional)'), { type: 'tel', placeholder: '+1 (555) 000-0000' })}
      </div>
    </SettingsCard>
  )
}

export function RegionalCard({
  draft: { values, edit },
  canEdit,
  saved,
}: CardProps & { saved: AccountFormValues }) {
  const t = useTranslation()
  const shareId = useId()
  // Chosen by the saved setting, not the draft: ticking the box below does not change this text
  // until the save has gone through.
  const zoneHelp = saved.timezoneShared
    ? t(
        'Every new session starts in this workspace timezone. Already scheduled sessions keep their saved zone.',
      )
    : t(
        'New sessions still use each host’s previous default: Profile, then workspace, then browser. The workspace owner can choose one shared timezone here.',
      )
  // The sharing box appears only while sharing is not saved, and it needs a chosen timezone, since
  // `toAccountChanges` sends the zone along with it even if the zone itself was not changed. A
  // saved language outside the offered ones, such as "fr-FR", is added as a disabled item so that
  // the select can show its name; once another language is saved, it drops out of the list. A
  // locale without a known name is shown by its code.
  return (
    <SettingsCard icon={Globe} title={t('Regional Settings')} description={zoneHelp}>
      <Field label={t('Timezone')}>
        {({ id }) => (
          <TimezonePicker
            id={id}
            label={t('Timezone')}
            disabled={!canEdit}
            value={values.timezone}
            onChange={(timezone) => edit({ timezone })}
          />
        )}
      </Field>
      {canEdit && !saved.timezoneShared && (
        <div className="flex items-start gap-2.5 text-sm">
          <Checkbox
            id={shareId}
            className="mt-0.5"
            disabled={!values.timezone}
            checked={values.timezoneShared}
            onCheckedChange={(checked) => edit({ timezoneShared: checked === true })}
          />
          <label htmlFor={shareId}>
            {t(
              'Use this timezone for everyone’s new sessions. Already scheduled sessions keep their saved zone.',
            )}
          </label>
        </div>
      )}
      <Field label={t('Interface language')} help={t(helpForLanguage(saved.locale))}>
        {(field) => (
          <Select
            disabled={!canEdit || !INTERFACE_LOCALES_ENABLED}
            value={values.locale}
            onValueChange={(locale) => locale && edit({ locale })}
          >
            <SelectTrigger {...field}>
              <SelectValue />
            </SelectTrigger>
            <SelectContent>
              {SUPPORTED_INTERFACE_LOCALES.map(({ value, label }) => (
                <SelectItem key={value} value={value}>
                  {t(label)}
                </SelectItem>
              ))}
              {!isOfferedLocale(saved.locale) && (
                <SelectItem disabled value={saved.locale}>
                  {t(SAVED_LOCALE_NAMES.get(saved.locale) ?? saved.locale)}
                </SelectItem>
              )}
            </SelectContent>
          </Select>
        )}
      </Field>
    </SettingsCard>
  )
}
