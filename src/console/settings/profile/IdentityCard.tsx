/*
 * Shows and changes the user's photo, display name and phone. The photo has its own row and is
 * uploaded and stored as soon as a file is chosen, while name and phone wait in a draft until the
 * form is submitted. Both paths check the input first, then call the account API, and end by
 * reading the profile again so that other screens follow. The name and phone draft is settled
 * after that reload.
 */
import { Camera, UserRound } from 'lucide-react'
import { useRef, useState } from 'react'
import { recordOf, textOf } from '@protocol/fields'
import { useAction } from '@/components/actions/useAction'
import { Form } from '@/components/forms/Form'
import { useDraft } from '@/components/forms/useDraft'
import { useForm } from '@/components/forms/useForm'
import { Button } from '@/components/ui/Button'
import { ErrorText } from '@/components/ui/ErrorText'
import { Field } from '@/components/ui/Field'
import { Input } from '@/components/ui/Input'
import { ProfilePhoto } from '@/components/ui/ProfilePhoto'
import { Spinner } from '@/components/ui/Spinner'
import { authApi } from '@/lib/api/authApi'
import { requestJson } from '@/lib/api/requestJson'
import { text, useTranslation } from '@/lib/language/translate'
import type { User } from '@/lib/session/user'
import { userInitials } from '../../frame/sidebar/describeWorkspace'
import { SaveButton, SettingsCard, useSavedMark } from '../SettingsCard'
import { checkPhoto, checkProfile, PHOTO_TYPES } from './profileRules'
import { useReloadProfile } from './useReloadProfile'

/**
 * Sends the file as multipart form data and returns the URL under which it was stored. It changes
 * nothing on the profile; the caller has to save the URL as the user's logo.
 */
async function uploadPhoto(file: File): Promise<string> {
  const body = new FormData()
  body.append('avatar', file)
  const fallbackText = text('Profile photo upload failed.')
  const answer = await requestJson('/upload/avatar', { method: 'POST', body, fallbackText })
  // The URL is accepted at the top level of the answer or inside its data. An answer with neither
  // counts as a failed upload, so an empty logo is not saved.
  const url = textOf(answer.url) || textOf(recordOf(answer.data).url)
  if (!url) throw new Error(text('Profile photo upload did not return a URL.'))
  return url
}

function PhotoRow({ user }: { user: User }) {
  const t = useTranslation()
  const reloadProfile = useReloadProfile()
  const chooser = useRef<HTMLInputElement>(null)
  const [refusal, setRefusal] = useState('')
  const upload = useAction(
    async (file: File) => {
      // The upload has to finish before the profile is touched. If it throws, the update is not
      // sent and the old photo stays.
      await authApi.updateMe({ logo: await uploadPhoto(file) })
      await reloadProfile()
    },
    { done: t('Profile photo updated'), failed: t('Could not update profile photo.') },
  )
  const take = (file: File) => {
    const fault = checkPhoto(file)
    // Set on each choice, also to the empty string, so that an earlier refusal disappears once an
    // acceptable file is taken.
    setRefusal(fault)
    if (!fault) void upload.run(file)
  }
  // A refusal goes before the error of an earlier upload, because it concerns the file chosen
  // last.
  const error = refusal ? t(refusal) : upload.error
  return (
    <div className="flex items-center gap-4">
      <ProfilePhoto
        src={user.logo || user.avatar_url}
        alt={t('Profile photo')}
        fallback={userInitials(user)}
        className="size-18"
        fallbackClassName="bg-brand-gradient text-xl font-semibold text-white"
      />
      <div className="flex min-w-0 flex-col items-start gap-1.5">
        <Button variant="outline" size="sm" disabled={upload.isBusy} onClick={() => chooser.current?.click()}>
          {upload.isBusy ? <Spinner /> : <Camera aria-hidden />}
          {t('Change photo')}
        </Button>
        {error ? (
          <ErrorText role="alert">{error}</ErrorText>
        ) : (
          <p className="text-xs text-muted-foreground">{t('JPG or PNG, up to 3 MB.')}</p>
        )}
      </div>
      <input
        ref={chooser}
        hidden
        type="file"
        accept={PHOTO_TYPES.join()}
        onChange={({ target }) => {
          const file = target.files?.[0]
          if (file) take(file)
          // Browsers fire no change event when the same file is chosen twice in a row. Emptying
          // the input lets the user retry the same photo after a failure.
          target.value = ''
        }}
      />
    </div>
  )
}

/** The user's photo, display name and phone. */
export function IdentityCard({ user }: { user: User }) {
  const t = useTranslation()
  const form = useForm()
  const reloadProfile = useReloadProfile()
  const [isSaved, showSaved] = useSavedMark()
  const { values, changes, isChanged, edit, settle } = useDraft({
    name: user.name ?? '',
    phone: user.phone ?? '',
  })
  const save = useAction(
    async () => {
      // Sends the draft's changes rather than the whole form. A changed name goes out trimmed, so
      // " Ada " is sent as "Ada"; without a changed name the second spread adds nothing.
      await authApi.updateMe({ ...changes, ...(changes.name && { name: changes.name.trim() }) })
      await reloadProfile()
      settle(values)
    },
    { done: t('Profile updated'), failed: t('Could not save profile'), onDone: () => showSaved(true) },
  )
  // A fault is handed to the form, which shows it at its field. Submitting valid but unchanged
  // values sends no request.
  const submit = () => {
    const fault = checkProfile(values)
    if (fault) form.report(fault)
    else if (isChanged) void save.run()
  }
  // Ties an input to one draft value. The name equals the field name in a reported fault, so
  // inputs and errors use the same keys.
  const bind = (name: keyof typeof values) => ({
    name,
    value: values[name],
    onChange: ({ target }: { target: HTMLInputElement }) => edit({ [name]: target.value }),
  })
  return (
    <SettingsCard
      icon={UserRound}
      title={t('Your profile')}
      description={t('You sign in as {email}.', { email: user.email })}
    >
      <PhotoRow user={user} />
      <Form form={form} onSubmit={submit}>
        <div className="grid gap-5 sm:grid-cols-2">
          <Field label={t('Display name')} error={form.errorOf('name')}>
            {(field) => <Input {...field} {...bind('name')} autoComplete="name" />}
          </Field>
          <Field label={t('Phone (Optional)')} error={form.errorOf('phone')}>
            {(field) => (
              <Input
                {...field}
                {...bind('phone')}
                type="tel"
                autoComplete="tel"
                placeholder="+1 555 000 0000"
              />
            )}
          </Field>
        </div>
        <SaveButton
          className="self-end"
          isSaving={save.isBusy}
          isSaved={isSaved && !isChanged}
          disabled={!isChanged}
        >
          {t('Save profile')}
        </SaveButton>
      </Form>
    </SettingsCard>
  )
}
