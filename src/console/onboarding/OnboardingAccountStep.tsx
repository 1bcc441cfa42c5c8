/*
 * Edits the workspace's account details inside the tour and saves them with one PUT. The values in
 * view are layered on each render: the loaded account and the signed-in user give the start, and
 * whatever was typed lies on top, so nothing has to be copied into state when the account arrives.
 * The account query has its own key and leaves the cache once the step is gone. Saving runs in a
 * fixed order: check, store, refresh the language, rename the user if needed, move on.
 */
import { useQuery, useQueryClient } from '@tanstack/react-query'
import { ArrowRight } from 'lucide-react'
import { useState } from 'react'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { TimezonePicker } from '@/components/pickers/TimezonePicker'
import { Button } from '@/components/ui/Button'
import { ChoiceSelect } from '@/components/ui/ChoiceSelect'
import { Field } from '@/components/ui/Field'
import { TextField } from '@/components/ui/TextField'
import { authApi } from '@/lib/api/authApi'
import { requestJson } from '@/lib/api/requestJson'
import { refreshInterfaceLocale } from '@/lib/language/refreshInterfaceLocale'
import { text, useTranslation } from '@/lib/language/translate'
import { useAuth } from '@/lib/session/AuthProvider'
import { ACCOUNT_QUERY } from '../data/account'
import { helpForLanguage, SAVED_LOCALE_NAMES } from '../settings/account/accountForm'
import { useReloadProfile } from '../settings/profile/useReloadProfile'
import { findBlankField, ONBOARDING_LOCALES, startingAccountValues, type AccountValues } from './accountForm'

/**
 * The const assertion keeps each name a literal type, so it can index the values and be passed to
 * edit. The hint becomes the placeholder, and what remains of an entry, such as autoComplete or
 * maxLength, is spread onto the input. Timezone and language have controls of their own and are
 * not listed.
 */
const TEXT_FIELDS = [
  {
    name: 'company_name',
    label: text('Organization Name'),
    hint: text('Your company or brand'),
    type: 'text',
    autoComplete: 'organization',
  },
  {
    name: 'owner_name',
    label: text('Your Name'),
    hint: text('Full name'),
    type: 'text',
    autoComplete: 'name',
    maxLength: 50,
  },
  {
    name: 'owner_email',
    label: text('Contact Email'),
    hint: 'you@company.com',
    type: 'email',
    autoComplete: 'email',
  },
  {
    name: 'phone',
    label: text('Phone (optional)'),
    hint: '+1 (555) 000-0000',
    type: 'tel',
    autoComplete: 'tel',
  },
] as const

function LanguageField({ value, onChange }: { value: string; onChange: (locale: string) => void }) {
  const t = useTranslation()
  // A language that was saved in the settings stays a choice.
  const isOffered = ONBOARDING_LOCALES.some((locale) => locale.value === value)
  // Without this extra choice the select would hold a value that none of its options has. A locale
  // with no known name is labelled with its own code.
  const saved = { value, label: SAVED_LOCALE_NAMES.get(value) ?? value }
  const choices = isOffered ? ONBOARDING_LOCALES : [...ONBOARDING_LOCALES, saved]
  return (
    <Field label={t('Language')} help={t(helpForLanguage(value))}>
      {(field) => (
        <ChoiceSelect
          {...field}
          className="sm:h-auto sm:flex-1"
          value={value}
          choices={choices.map((locale) => [locale.value, t(locale.label)])}
          onChange={onChange}
        />
      )}
    </Field>
  )
}

/** The tour's form for the workspace's name and contact. Untouched fields follow the saved account. */
export function OnboardingAccountStep({
  onNext,
  onPrevious,
}: {
  /**
   * Also serves "Skip for now", which appears once the form has an error and moves on without
   * saving.
   */
  onNext: () => void
  onPrevious: () => void
}) {
  const t = useTranslation()
  const cache = useQueryClient()
  const form = useForm({ firstFocus: 'company_name' })
  // Under its own key: the interface takes its language from the cached account, and here the
  // language is not chosen yet.
  const account = useQuery({ ...ACCOUNT_QUERY, queryKey: ['onboarding', 'account'], gcTime: 0 })
  // Holds only the fields that were edited. Each of the others keeps following the account, even
  // when that loads after the first key press.
  const [typed, setTyped] = useState<Partial<AccountValues>>({})
  const { user } = useAuth()
  const reloadProfile = useReloadProfile()
  // The order of the spreads matters: typed entries must come last to win. An emptied field counts
  // as typed, so it stays empty instead of jumping back to the saved value.
  const values = { ...startingAccountValues(account.data, user), ...typed }
  const edit = (name: keyof AccountValues, value: string) => {
    form.clear()
    // Built on the previous state, so that two edits before the next render do not overwrite each
    // other.
    setTyped((before) => ({ ...before, [name]: value }))
  }
  const save = async () => {
    // Checks the merged values, so a field filled from the saved account does not count as blank.
    // A blank one is reported before any request goes out.
    const blank = findBlankField(values)
    if (blank) return form.report(blank)
    await requestJson('/team/account', {
      method: 'PUT',
      body: values,
      fallbackText: text('Failed to save account details'),
    })
    // Not awaited, and a failure is dropped: the account is already stored by now, and the
    // language of the interface should not hold up the tour.
    refreshInterfaceLocale(cache).catch(() => {})
    // "Your Name" also becomes the user's name in the console and for guests.
    const name = typed.owner_name?.trim()
    // Looks at the typed name and not at the merged one. An owner name that merely came from the
    // saved account therefore never renames the user, and neither does one that is blank or
    // unchanged.
    if (name && name !== user?.name) {
      await authApi.updateMe({ name })
      await reloadProfile()
    }
    // Reached only when every awaited request has succeeded. After a rejection the host stays on
    // this step, and pressing "Continue" again repeats the PUT with the full set of values.
    onNext()
  }

  return (
    <div className="mx-auto flex w-full max-w-xl flex-col gap-6">
      <div className="text-center">
        <h1 className="text-2xl font-semibold md:text-3xl">{t('Set Up Your Account')}</h1>
        <p className="mt-2 text-balance text-muted-foreground">
          {t('Tell us about your organization so we can personalize your experience')}
        </p>
      </div>
      <Form
        form={form}
        className="rounded-2xl border bg-card p-5 md:p-6"
        onSubmit={() =>
          void form.run(save, text('Something went wrong. You can skip and update these later in Settings.'))
        }
      >
        <div className="grid gap-5 sm:grid-cols-2">
          {TEXT_FIELDS.map(({ name, label, hint, ...input }) => (
            <TextField
              key={name}
              label={t(label)}
              error={form.errorOf(name)}
              {...input}
              name={name}
              placeholder={t(hint)}
              value={values[name]}
              onChange={(typed) => edit(name, typed)}
            />
          ))}
          <Field label={t('Timezone')}>
            {({ id }) => (
              <TimezonePicker
                id={id}
                label={t('Timezone')}
                value={values.timezone}
                onChange={(zone) => edit('timezone', zone)}
              />
            )}
          </Field>
          <LanguageField value={values.locale} onChange={(locale) => edit('locale', locale)} />
        </div>
        <div className="flex flex-wrap gap-2">
          <Button type="button" variant="ghost" className="mr-auto" onClick={onPrevious}>
            {t('Previous')}
          </Button>
          {form.error && (
            <Button type="button" variant="outline" onClick={onNext}>
              {t('Skip for now')}
            </Button>
          )}
          <Button type="submit" disabled={form.isBusy || account.isLoading}>
            {form.isBusy ? t('Saving...') : t('Continue')}
            <ArrowRight aria-hidden />
          </Button>
        </div>
      </Form>
      <p className="text-center text-xs text-muted-foreground">
        {t('You can update these anytime in Settings → Account')}
      </p>
    </div>
  )
}
