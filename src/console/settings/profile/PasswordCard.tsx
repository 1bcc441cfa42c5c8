/*
 * Changes the password from a form with the current one, the new one and its repetition. A
 * checklist beside the fields is evaluated anew on each render, from the same rules that the
 * submit check uses, so the two cannot disagree. A submit that passes the check goes to the
 * server, together with the id of this device. Afterwards the fields are emptied and the user is
 * read again.
 */
import { Circle, CircleCheck, KeyRound } from 'lucide-react'
import { useState } from 'react'
import { useAction } from '@/components/actions/useAction'
import { Form } from '@/components/forms/Form'
import { useForm } from '@/components/forms/useForm'
import { Alert } from '@/components/ui/Alert'
import { TextField } from '@/components/ui/TextField'
import { statusOf } from '@/lib/api/ApiError'
import { authApi } from '@/lib/api/authApi'
import { text, useTranslation } from '@/lib/language/translate'
import { cn } from '@/lib/look/classNames'
import { useAuth } from '@/lib/session/AuthProvider'
import { getRegistrationDeviceId } from '@/realtime/room/credentials/registration/registrationDevice'
import { SaveButton, SettingsCard } from '../SettingsCard'
import { checkPasswords, EMPTY_PASSWORDS, evaluatePasswordRules } from './profileRules'

/**
 * The names are literal types that serve three times: as keys of the values, as input names and as
 * the field of a reported fault. The autocomplete hints tell password managers which entry is the
 * existing password and which ones are new.
 */
const FIELDS = [
  { name: 'oldPassword', label: text('Current password'), autoComplete: 'current-password' },
  { name: 'newPassword', label: text('New password'), autoComplete: 'new-password' },
  { name: 'confirmPassword', label: text('Confirm new password'), autoComplete: 'new-password' },
] as const

/**
 * Takes the whole form but sends only the old and the new password; the repetition is compared in
 * the browser and goes no further.
 */
async function changePassword({ oldPassword, newPassword }: typeof EMPTY_PASSWORDS) {
  try {
    await authApi.changePassword(oldPassword, newPassword, getRegistrationDeviceId())
  } catch (cause) {
    // Status 429 means too many requests and gets a message that tells the user to wait. Other
    // failures pass through unchanged, and the replaced one is kept as the cause.
    if (statusOf(cause) !== 429) throw cause
    throw new Error(text('Too many password change attempts. Please wait a few minutes and try again.'), {
      cause,
    })
  }
}

export function PasswordCard() {
  const t = useTranslation()
  const form = useForm()
  const { reloadUser } = useAuth()
  const [values, setValues] = useState(EMPTY_PASSWORDS)
  const change = useAction(changePassword, {
    done: t('Password updated'),
    failed: t('Could not change password.'),
    onDone() {
      // Emptying the values also sets the checklist back, since no rule accepts an empty password.
      setValues(EMPTY_PASSWORDS)
      // The sign-in has a new token, and the card of saved signatures works only with the present one.
      void reloadUser()
    },
  })
  const submit = () => {
    // A refused request and a field fault are kept in different places. Both are cleared first, so
    // that a message from the last attempt does not stand beside the new result.
    change.clearError()
    form.clear()
    const fault = checkPasswords(values)
    if (fault) form.report(fault)
    else void change.run(values)
  }
  return (
    <SettingsCard
      icon={KeyRound}
      title={t('Password')}
      description={t('Changing it signs you out on your other devices.')}
    >
      <Form form={form} onSubmit={submit}>
        {change.error && <Alert>{change.error}</Alert>}
        <div className="grid gap-5 sm:grid-cols-2">
          <div className="flex flex-col gap-4">
            {FIELDS.map(({ name, label, autoComplete }) => (
              <TextField
                key={name}
                label={t(label)}
                error={form.errorOf(name)}
                {...{ name, autoComplete }}
                type="password"
                value={values[name]}
                onChange={(typed) => setValues({ ...values, [name]: typed })}
              />
            ))}
          </div>
          <ul className="flex flex-col justify-center gap-2.5 rounded-lg bg-muted/40 p-4 text-sm">
            {evaluatePasswordRules(values.newPassword, values.oldPassword).map(({ id, label, met }) => (
              <li
                key={id}
                className={cn('flex items-center gap-2', met ? 'text-success' : 'text-muted-foreground')}
              >
                {met ? (
                  <CircleCheck role="img" aria-label={t('Done')} className="size-4 shrink-0" />
                ) : (
                  <Circle aria-hidden className="size-4 shrink-0" />
                )}
                {t(label)}
              </li>
            ))}
          </ul>
        </div>
        <SaveButton variant="outline" className="self-end" isSaving={change.isBusy}>
          {t('Change password')}
        </SaveButton>
      </Form>
    </SettingsCard>
  )
}
